/** The road from the first tap to the panel where somebody belongs. */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Browser, type BrowserContext, expect, type Page, test } from '@playwright/test'
import { createAccount } from '../backend/identity/accounts.ts'
import { startTown, type Town } from './town.ts'

const password = 'gym-2024'
let town: Town

/** Everybody whom the routing tells apart. */
const people = [
  { who: 'the owner, who has a coach row too', email: 'owner@example.test', place: '/admin/' },
  { who: 'a senior', email: 'boss@road.test', place: '/coach/' },
  { who: 'a deputy', email: 'deputy@road.test', place: '/coach/' },
  { who: 'a deputy who trains with another coach', email: 'busy@road.test', place: '/coach/' },
  { who: 'a deputy without a coach row', email: 'new@road.test', place: '/dashboard/' },
  { who: 'a coach who trains with another coach', email: 'both@road.test', place: '/dashboard/' },
  { who: 'a trainee', email: 'trainee@road.test', place: '/dashboard/' },
  { who: 'a person without rows', email: 'nobody@road.test', place: '/dashboard/' },
]

test.beforeAll(async () => {
  town = await startTown()
  const { sql } = town.backend
  const coach = (email: string, role = 'regular') => ({ email, role, name: email })
  const trainee = (email: string) => ({
    email,
    coach_email: 'roni@example.test',
    coaching_start: '2026-01-01',
    coaching_end: '2099-01-01',
  })
  const deputy = (deputy_email: string) => ({ senior_email: 'boss@road.test', deputy_email, active: true })
  await sql`insert into coaches ${sql([
    coach('owner@example.test', 'senior'),
    coach('boss@road.test', 'senior'),
    coach('deputy@road.test'),
    coach('busy@road.test'),
    coach('both@road.test', 'senior'),
  ])} on conflict (email) do nothing`
  await sql`insert into clients ${sql(['busy@road.test', 'both@road.test', 'trainee@road.test'].map(trainee))}`
  await sql`insert into coach_deputies ${sql(['deputy@road.test', 'busy@road.test', 'new@road.test'].map(deputy))}`
  const others = people.filter(({ email }) => email !== town.account('owner').email)
  await Promise.all(others.map(({ email }) => createAccount(sql, email, password)))
})
test.afterAll(() => town?.stop())

const passwordOf = (email: string) =>
  town.accounts.find((account) => account.email === email)?.password ?? password

/** Somebody's own browser, on the sign-in page. */
async function arrive(browser: Browser, prepare?: (context: BrowserContext) => unknown): Promise<Page> {
  const context = await browser.newContext()
  await prepare?.(context)
  const page = await context.newPage()
  await page.goto(`${town.url}/login/`)
  return page
}

async function signIn(page: Page, email: string) {
  await page.getByLabel('כתובת אימייל').fill(email)
  await page.getByLabel('סיסמה', { exact: true }).fill(passwordOf(email))
  await page.keyboard.press('Enter')
}

async function newestLink(email: string): Promise<string> {
  const outbox = join(town.settings.dataDir, 'outbox')
  const mail = (await readdir(outbox)).filter((name) => name.includes(email)).sort()
  return (await readFile(join(outbox, mail.at(-1)!), 'utf8')).match(/href="([^"]+)"/)![1]!
}

for (const { who, email, place } of people) {
  test(`${who} comes to ${place}, by password and by link`, async ({ browser }) => {
    const page = await arrive(browser)
    await signIn(page, email)
    await page.waitForURL(`${town.url}${place}`)

    const other = await arrive(browser)
    await other.getByRole('tab', { name: 'קישור למייל' }).click()
    await other.getByLabel('כתובת אימייל').fill(`  ${email} `)
    await other.getByRole('button', { name: 'שלח קישור כניסה' }).click()
    await expect(other.getByText('✓ קישור נשלח! בדוק את תיבת הדואר שלך.')).toBeVisible()
    const link = await newestLink(email)
    await other.goto('about:blank')
    await other.goto(link)
    await other.waitForURL(`${town.url}${place}`)
  })
}

test('slow look-ups end after 4 s, where the last visit led', async ({ browser }) => {
  const slow = async (route: string | null) => {
    const page = await arrive(browser, async (context) => {
      await context.route('**/rest/v1/clients/select', () => {})
      if (route) await context.addInitScript((value) => localStorage.setItem('zv_route', value), route)
    })
    await signIn(page, 'boss@road.test')
    await expect(page.getByText('נכנסים...')).toBeVisible()
    const since = Date.now()
    await page.waitForURL((address) => address.pathname !== '/login/', { waitUntil: 'commit' })
    expect(Date.now() - since).toBeGreaterThan(3000)
    return new URL(page.url()).pathname
  }
  expect(await Promise.all([slow('/coach/'), slow(null), slow('https://elsewhere.test/')])).toEqual([
    '/coach/',
    '/dashboard/',
    '/dashboard/',
  ])
})

test('the coach’s branding stands before any module has run', async ({ browser }) => {
  const brand = {
    icon: `${town.url}/icons/icon-192.png`,
    frame: null,
    full: true,
    color: '#facc15',
    name: 'FitLab',
  }
  const page = await arrive(browser, async (context) => {
    await context.route('**/assets/*.js', (route) => route.abort())
    await context.addInitScript((text) => localStorage.setItem('zv_brand_cache', text), JSON.stringify(brand))
  })
  await expect(page.getByRole('heading')).toHaveText('FitLab · אזור אישי')
  await expect(page.locator('#tile img')).toHaveAttribute('src', brand.icon)
  expect(await page.evaluate(() => document.documentElement.style.getPropertyValue('--accent'))).toBe(
    '#facc15',
  )

  const odd = await arrive(browser, (context) =>
    context.addInitScript(() =>
      localStorage.setItem('zv_brand_cache', '{"icon":"javascript:alert(1)","name":'),
    ),
  )
  await expect(odd.getByRole('img', { name: 'ZV' })).toBeVisible()
})

test('a session that is over leads nowhere: one signs in again, and the panel is not forgotten', async ({
  browser,
}) => {
  const ended = { email: 'boss@road.test', access_token: 'a', renewal_token: 'b', expires_at: 0 }
  const page = await arrive(browser, async (context) => {
    await context.addInitScript((session) => {
      if (!localStorage.getItem('zv_route')) localStorage.setItem('sb-session', session)
      localStorage.setItem('zv_route', '/coach/')
    }, JSON.stringify(ended))
  })
  const left: string[] = []
  page.on('framenavigated', (frame) => left.push(frame.url()))
  await expect(page.getByLabel('כתובת אימייל')).toBeFocused()
  await page.waitForTimeout(800)
  expect(left).toEqual([])
  expect(await page.evaluate(() => localStorage.getItem('zv_route'))).toBe('/coach/')
})

test('where no script comes, the page offers to load again', async ({ browser }) => {
  for (const path of ['/login/', '/coach/', '/dashboard/']) {
    const page = await browser.newPage()
    await page.clock.install()
    await page.route('**/assets/*.js', (route) => route.abort())
    await page.goto(town.url + path)
    await page.clock.runFor(14_000)
    await expect(page.getByText('הטעינה נכשלה — בדוק חיבור לאינטרנט')).toBeVisible()
    await expect(page.getByRole('button', { name: 'רענן' })).toBeVisible()
  }
})

test('a refusal is told, and however often one presses, one request goes out', async ({ page }) => {
  let asked = 0
  await page.route('**/auth/v1/*', async (route) => {
    asked += 1
    await new Promise((done) => setTimeout(done, 300))
    await route.continue()
  })
  await page.goto(`${town.url}/login/`)
  await expect(page.getByLabel('כתובת אימייל')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.getByText('יש למלא אימייל וסיסמה')).toBeVisible()
  await page.getByLabel('כתובת אימייל').fill('trainee@road.test')
  await page.getByLabel('סיסמה', { exact: true }).fill('wrong')
  for (let press = 0; press < 3; press++) await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: 'נכנס...' })).toBeDisabled()
  await expect(page.getByText('אימייל או סיסמה שגויים')).toBeVisible()
  expect(asked).toBe(1)

  await page.getByRole('tab', { name: 'קישור למייל' }).click()
  await expect(page.getByText('אימייל או סיסמה שגויים')).toBeHidden()
  await page.getByRole('button', { name: 'שלח קישור כניסה' }).click()
  await expect(page.getByText('✓ קישור נשלח!')).toBeVisible()
  await page.keyboard.press('Enter')
  await page.locator('h1').click()
  await page.keyboard.press('Enter')
  await page.waitForTimeout(400)
  expect(asked).toBe(2)

  const link = await newestLink('trainee@road.test')
  await page.context().clearCookies()
  await page.goto('about:blank')
  await page.goto(link.replace(/.$/, (last) => (last === 'A' ? 'B' : 'A')))
  await expect(page.getByText('הקישור כבר נוצל או שפג תוקפו')).toBeVisible()
})

test('entry and splash lead on by themselves, and Back never ends on them', async ({ page }) => {
  await page.goto(`${town.url}/privacy/`)
  const started = Date.now()
  await page.goto(`${town.url}/`, { waitUntil: 'commit' })
  await page.waitForURL(`${town.url}/splash/`)
  await expect(page.locator('.shard')).toHaveCount(9)
  await page.waitForURL(`${town.url}/login/`)
  expect(Date.now() - started).toBeGreaterThan(2400)
  await page.goBack()
  expect(new URL(page.url()).pathname).toBe('/privacy/')
})
