/** Visitors read about the platform, even in browsers without scripts. */
import { expect, test } from './road.ts'

test('without scripts the four pages can be read and unfolded, and all their links lead somewhere', async ({
  browser,
  town,
}) => {
  const context = await browser.newContext({ javaScriptEnabled: false, baseURL: town.url })
  const page = await context.newPage()
  // Addresses outside the town are judged by their form alone and never requested: wa.me with
  // digits, or tel: with a plus and digits. Any other foreign address, a mailto: link too, ends up
  // in the list below.
  const outside = /^(https:\/\/wa\.me\/\d+|tel:\+\d+)$/
  // Gathers every dead link with the name of its page, so that one failure shows them all instead
  // of stopping at the first.
  const nowhere: string[] = []
  for (const [name, words] of [
    ['coach-guide', 'שבוע הקלה שחוזר לבד'],
    ['guide', 'מערכת הטוקנים — AI'],
    ['coaches', 'הפלטפורמה למאמנים'],
    ['coaching-terms', 'תקנון אימון אונליין'],
  ] as const) {
    await page.goto(`/${name}/`)
    await expect(page.getByRole('heading', { name: words })).toBeVisible()
    for (const link of await page.locator('a').all()) {
      const href = (await link.getAttribute('href')) ?? ''
      // A missing or empty href would resolve to the page itself and pass as a working link. As
      // "nowhere:" its origin isn't the town's, so it is reported.
      const target = new URL(href || 'nowhere:', page.url())
      const isThere = href.startsWith('#')
        ? (await page.locator(`[id="${href.slice(1)}"]`).count()) === 1
        : outside.test(href) || (target.origin === town.url && (await page.request.get(href)).ok())
      if (!isThere) nowhere.push(`${name}: ${href}`)
    }
  }
  expect(nowhere).toEqual([])

  const terms = page.locator('details[name=terms]')
  // Details elements that share a name close each other in the browser itself, so opening the
  // third must fold the first even without scripts.
  await terms.nth(0).locator('summary').click()
  await terms.nth(2).locator('summary').click()
  await expect(terms.nth(2).locator('p').first()).toBeVisible()
  await expect(terms.nth(0).locator('p').first()).toBeHidden()
  await context.close()
})

test('the guide’s sidebar marks the section that is being read', async ({ browser, town }) => {
  const context = await browser.newContext({ baseURL: town.url, reducedMotion: 'reduce' })
  const page = await context.newPage()
  await page.goto('/coach-guide/')
  const lit = page.locator('.drawer [aria-current]')
  await expect(lit).toHaveText('📋 סקירה כללית')
  // "What's new" is third in the sidebar, but comes after the branding on the page. The deload has no entry of its
  // own, so the entry of the section before it is marked.
  for (const [section, way] of [
    ['whatsnew', '🆕 מה חדש'],
    ['deload', '⚖️ שקילות שבועיות'],
    ['faq', '❓ שאלות נפוצות'],
  ] as const) {
    // Scrolls without touching the sidebar, so the mark has to follow the reading position and not
    // a click.
    await page.locator(`#${section}`).evaluate((element) => element.scrollIntoView())
    await expect(lit).toHaveText(way)
  }
  await context.close()
})
