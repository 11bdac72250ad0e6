/*
 * Checks the manifests of the trainees' app and the coach's panel. Most cases override a few
 * fields of a coach without branding, which shows the order of the fallbacks for names and icons.
 * The page URLs carry a query, which must not get into `start_url`.
 */
import { expect, test } from 'vitest'
import { type CoachApp, manifestOf, panelManifestOf } from './manifest.ts'

const bare: CoachApp = {
  app_name: null,
  tagline: null,
  name: 'גלית אדלר',
  app_icon_url: null,
  logo_url: null,
  brand_color: null,
}
const of = (coach: Partial<CoachApp>) =>
  manifestOf({ ...bare, ...coach }, 'https://coaching.example/dashboard/?go=checkin')

test('an app without branding has the coach’s name, and absolute URLs', () =>
  expect(of({})).toMatchObject({
    name: 'גלית אדלר',
    start_url: 'https://coaching.example/dashboard/',
    scope: 'https://coaching.example/',
    theme_color: '#FF6B00',
    icons: [{ src: 'https://coaching.example/icons/icon-512.png', type: 'image/png' }, {}, {}],
  }))

// A blank app name counts as missing, so the tagline is next. The short name is the first 12
// characters: "Galit Studio Fit" becomes "Galit Studio".
test.each([
  [{ app_name: ' ', tagline: 'זזות ביחד' }, 'זזות ביחד', 'זזות ביחד'],
  [{ app_name: 'Galit Studio Fit', tagline: 'זזות ביחד' }, 'Galit Studio Fit', 'Galit Studio'],
  [{ name: null }, 'Zorvane', 'Zorvane'],
])('%j installs as %s, in short %s', (coach, name, short_name) =>
  expect(of(coach)).toMatchObject({ name, short_name }),
)

// The type comes from the ending, without the query and in lower case. Unlisted endings, or none,
// give PNG. In the second case the icon's address isn't an uploaded file, so the logo takes its
// place.
test.each([
  [
    {
      app_icon_url: 'https://a.example/storage/v1/public/icon.PNG?v=2',
      logo_url: 'https://a.example/storage/v1/public/logo.svg',
    },
    'image/png',
  ],
  [
    { app_icon_url: 'javascript:alert(1)', logo_url: 'https://a.example/storage/v1/public/logo.svg' },
    'image/svg+xml',
  ],
  [{ logo_url: 'https://a.example/storage/v1/public/17' }, 'image/png'],
])('the icon of %j is %s', (coach, type) => {
  const [icon] = of(coach).icons
  expect([icon!.type, icon!.src.startsWith('https://a.example/')]).toEqual([type, true])
})

// The scope is the panel's own folder, not the whole site. The short name is cut from the name
// before the suffix is added.
test("a coach's panel installs beside the trainees' app, under the same name", () =>
  expect(
    panelManifestOf({ ...bare, app_name: 'Galit Studio Fitness' }, 'https://coaching.example/coach/?x=1'),
  ).toMatchObject({
    name: 'Galit Studio Fitness — מאמן',
    short_name: 'Galit Studio',
    start_url: 'https://coaching.example/coach/',
    scope: 'https://coaching.example/coach/',
  }))
