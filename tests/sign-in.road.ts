/** Signing in, from the first tap to the page where a person belongs. */
import type { Browser, BrowserContext, Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { connect } from '../backend/client/client.ts'
import type { ExampleAccount } from '../example/example.ts'
import { expect, newestLink, settled, test } from './road.ts'

/** Everybody whom the routing tells apart: people of the example, some with changed rows. */
const people: { who: string; role: string; place: string; change?: (sql: Sql) => PromiseLike<unknown> }[] = [
  { who: 'the owner, who has a coach row too', role: 'owner', place: '/admin/' },
  { who: 'a senior', role: 'senior', place: '/coach/' },
  { who: 'a deputy', role: 'deputy', place: '/coach/' },
  {
    who: 'a deputy who trains with another coach',
    role: 'deputy',
    place: '/coach/',
    // This gives the deputy a trainee's row with a coaching period that spans the test, and the
    // expected place is still the panel. Compare the coach who trains with another coach further
    // down, who lands in the app.
    change: (sql) => sql`insert into clients (email, coach_email, coaching_start, coaching_end)
      values ('yael@example.test', 'galit@example.test', '2026-01-01', '2099-01-01')`,
  },
  {
    who: 'a deputy without a coach row',
    role: 'deputy',
    place: '/dashboard/',
    // Without this row the deputy is treated like a trainee, so the role alone doesn't open the
    // panel.
    change: (sql) => sql`delete from coaches where email = 'yael@example.test'`,
  },
  { who: 'a coach who trains with another coach', role: 'coach-trainee', place: '/dashboard/' },
  { who: 'a trainee', role: 'trainee', place: '/dashboard/' },
  {
    who: 'a person without rows',
    role: 'trainee',
    place: '/dashboard/',
    // An account with no row in clients can still sign in. It ends at the dashboard like a
    // trainee, and not in an error.
    change: (sql) => sql`delete from clients where email = 'uri@example.test'`,
  },
]

/** Opens the sign-in page in a new browser. */
async function arrive(browser: Browser, prepare?: (context: BrowserContext) => unknown): Promise<Page> {
  // The preparation runs before the first navigation, because routes and init scripts only affect
  // what is loaded after they are set.
  const context = await browser.newContext()
  await prepare?.(context)
  const page = await context.newPage()
  await page.goto('/login/')
  return page
}

/**
 * Returns right after the key press, without waiting for an outcome. Each caller then waits for
 * the address or the message that it expects.
 */
async function signIn(page: Page, { email, password }: ExampleAccount) {
  await page.getByLabel('כתובת אימייל').fill(email)
  await page.getByLabel('סיסמה', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

for (const { who, role, place, change } of people) {
  test(`${who} gets to ${place}, by password and by link`, async ({ browser, town, sql }) => {
    // The rows change before a browser opens, so the lookups that choose the page already read the
    // new state.
    await change?.(sql)
    const account = town.account(role)
    const page = await arrive(browser)
    await signIn(page, account)
    await page.waitForURL(place)

    // A second context has storage of its own. In the first one, the session from the password
    // would lead to the same place even if the link did nothing.
    const other = await arrive(browser)
    await other.getByRole('tab', { name: 'קישור למייל' }).click()
    // The spaces around the address are deliberate: the link must still reach the plain address
    // that is looked up below.
    await other.getByLabel('כתובת אימייל').fill(`  ${account.email} `)
    await other.getByRole('button', { name: 'שלח קישור כניסה' }).click()
    await expect(other.getByText('✓ קישור נשלח! בדוק את תיבת הדואר שלך.')).toBeVisible()
    // Going to an address that differs from the open one only after the # doesn't load the
    // document again. The blank page in between forces a full load, as if the link were opened
    // from a mail.
    await other.goto('about:blank')
    await other.goto(await newestLink(town, account.email))
    await other.waitForURL(place)
  })
}

test('a trainee whom another coach appoints stays in the app, and gets into the panel by a link of their own', async ({
  browser,
  town,
  sql,
}) => {
  const account = town.account('trainee')
  // The trainee's coach has set the password.
  await sql`update identity.accounts set lender = 'roni@example.test' where email = ${account.email}`
  const { email, password } = town.account('studio-owner')
  // This client works over HTTP beside the browser, so the appointment happens without a page of
  // the studio's owner.
  const senior = connect({ url: town.url, key: town.settings.publishableKey })
  await senior.auth.signIn(email, password)
  const appointed = { senior_email: email, deputy_email: account.email }
  expect((await senior.from('coach_deputies').insert(appointed)).error).toBeNull()
  // The answer is 'waiting' because somebody else set this account's password. Until the trainee
  // proves that the mailbox is theirs, a password leads only to the dashboard, and the panel asks
  // for one more step.
  expect((await senior.rpc('activate_deputy_coach', { p_email: account.email })).data).toBe('waiting')

  const page = await arrive(browser)
  await signIn(page, account)
  await page.waitForURL('/dashboard/')
  await page.goto('/coach/')
  await expect(page.getByText('עוד צעד אחד לפאנל המאמן')).toBeVisible()
  await page.getByRole('button', { name: 'שלח קישור כניסה' }).click()
  await expect(page.getByText('✓ קישור נשלח!')).toBeVisible()
  // Asking for the link must not create the coach row yet; only opening it may.
  expect(await sql`select from coaches where email = ${account.email}`).toHaveLength(0)

  await page.goto('about:blank')
  await page.goto(await newestLink(town, account.email))
  // Wait until the app has dealt with the link. Leaving earlier could cut off the request that
  // activates the deputy.
  await expect(page.locator('#loader')).toBeHidden()
  // The sign-in page sends a signed-in person onwards by itself, so waiting for its full load
  // could collide with that redirect.
  await page.goto('/login/', { waitUntil: 'commit' })
  await page.waitForURL('/coach/')
})

test('a link into somebody else’s account asks first, whatever page it opens', async ({ pageOf, town }) => {
  const stranger = town.account('senior').email
  const { auth } = connect({ url: town.url, key: town.settings.publishableKey })
  const page = await pageOf('trainee')
  // Each call sends a new link, so the second question doesn't depend on what became of the first
  // link. The link opens the dashboard and not the sign-in page, because the question has to
  // appear there too.
  const open = async () => {
    await auth.sendLink(stranger, `${town.url}/dashboard/`)
    await page.goto('about:blank')
    await page.goto(await newestLink(town, stranger))
    return page.getByRole('dialog', { name: 'להחליף חשבון במכשיר הזה?' })
  }
  // Reads whose session the device holds. The screen alone could still show the earlier person
  // after a switch.
  const me = () => page.evaluate(() => JSON.parse(localStorage.getItem('sb-session')!).email)

  let question = await open()
  await expect(question).toContainText(stranger)
  await page.keyboard.press('Enter') // answers nothing, because the question opened by itself
  await question.getByRole('button', { name: 'הישאר' }).click()
  await expect(page.getByText('שלום, אורי')).toBeVisible()
  expect(await me()).toBe(town.account('trainee').email)

  question = await open()
  await question.getByRole('button', { name: 'החלף חשבון' }).click()
  // Polled, because the session is replaced some time after the press and not within it.
  await expect.poll(me).toBe(stranger)
})

test('slow and failed lookups lead where the last visit did, at the latest after 4 seconds', async ({
  browser,
  town,
}) => {
  const slow = async (route: string | null) => {
    const page = await arrive(browser, async (context) => {
      // The handler neither answers nor aborts, so this lookup stays open for as long as the page
      // lives.
      await context.route('**/rest/v1/clients/select', () => {})
      if (route) await context.addInitScript((value) => localStorage.setItem('zv_route', value), route)
    })
    await signIn(page, town.account('senior'))
    await expect(page.getByText('נכנסים...')).toBeVisible()
    // The clock starts when the waiting text is seen, which is a little after the wait began. That
    // is why the lower bound below is 3000 ms although the page waits for up to 4 seconds.
    const since = Date.now()
    await page.waitForURL((address) => address.pathname !== '/login/', { waitUntil: 'commit' })
    expect(Date.now() - since).toBeGreaterThan(3000)
    return new URL(page.url()).pathname
  }
  // The three browsers wait side by side, so the test takes one delay and not three. A remembered
  // '/coach/' is followed; with nothing remembered, or with an address of another site, the
  // dashboard is the fallback.
  expect(await Promise.all([slow('/coach/'), slow(null), slow('https://elsewhere.test/')])).toEqual([
    '/coach/',
    '/dashboard/',
    '/dashboard/',
  ])

  const page = await arrive(browser, async (context) => {
    // Here the lookup fails at once instead of hanging. The remembered page is used in this case
    // too, so a coach isn't sent to the dashboard by a short outage.
    await context.route('**/rest/v1/coaches/select', (route) => route.fulfill({ status: 503, json: {} }))
    await context.addInitScript(() => localStorage.setItem('zv_route', '/coach/'))
  })
  await signIn(page, town.account('senior'))
  await page.waitForURL('/coach/')
})

test('the coach’s branding shows before any module has run', async ({ browser, town }) => {
  const brand = {
    icon: `${town.url}/storage/v1/public/branding/icon.png`,
    frame: null,
    full: true,
    color: '#facc15',
    name: 'FitLab',
  }
  const page = await arrive(browser, async (context) => {
    // With these scripts aborted, the name, the icon and the colour can only come from what the
    // document does by itself with the cached text.
    await context.route('**/assets/*.js', (route) => route.abort())
    // The icon is answered from a local file, because an image that fails to load could be
    // replaced and hide the address that is checked below.
    await context.route(brand.icon, (route) => route.fulfill({ path: 'public/icons/icon-192.png' }))
    await context.addInitScript((text) => localStorage.setItem('zv_brand_cache', text), JSON.stringify(brand))
  })
  await expect(page.getByRole('heading')).toHaveText('FitLab · אזור אישי')
  await expect(page.locator('#tile img')).toHaveAttribute('src', brand.icon)
  expect(await page.evaluate(() => document.documentElement.style.getPropertyValue('--accent'))).toBe(
    '#facc15',
  )

  // This cached text breaks off in the middle, so parsing it throws. The page has to fall back to
  // its own picture instead of stopping or using half of the value.
  const odd = await arrive(browser, (context) =>
    context.addInitScript(() =>
      localStorage.setItem('zv_brand_cache', '{"icon":"javascript:alert(1)","name":'),
    ),
  )
  await expect(odd.getByRole('img', { name: 'ZV' })).toBeVisible()
})

test('an expired session leads nowhere: the user signs in again, and the panel is not forgotten', async ({
  browser,
}) => {
  // An expires_at of 0 lies in 1970, so the session has ended whatever the clock of the machine
  // says.
  const ended = { email: 'roni@example.test', access_token: 'a', renewal_token: 'b', expires_at: 0 }
  const page = await arrive(browser, async (context) => {
    await context.addInitScript((session) => {
      // An init script runs again in each document that loads. The missing route marks the first
      // load, so the session is planted once, and a session that the page has removed stays
      // removed. The check must come before the next line, which sets the route.
      if (!localStorage.getItem('zv_route')) localStorage.setItem('sb-session', session)
      localStorage.setItem('zv_route', '/coach/')
    }, JSON.stringify(ended))
  })
  // Listening starts after the page has opened, so the list holds only navigations that the page
  // makes afterwards. It has to stay empty.
  const left: string[] = []
  page.on('framenavigated', (frame) => left.push(frame.url()))
  await expect(page.getByLabel('כתובת אימייל')).toBeFocused()
  await settled(page)
  expect(left).toEqual([])
  expect(await page.evaluate(() => localStorage.getItem('zv_route'))).toBe('/coach/')
})

test('a browser that blocks storage stays on the sign-in page, which says why', async ({ browser, town }) => {
  const page = await arrive(browser, (context) =>
    context.addInitScript(() => {
      for (const name of ['localStorage', 'sessionStorage'])
        Object.defineProperty(window, name, {
          // Merely reading the property throws, as it does in a browser that blocks storage. Code
          // that guards only getItem and setItem would still fail here.
          get() {
            throw new DOMException('Access is denied', 'SecurityError')
          },
        })
    }),
  )
  const reason = page.getByRole('alert').filter({ hasText: 'הדפדפן חוסם שמירת נתונים' })
  await expect(reason).toBeVisible()
  await signIn(page, town.account('senior'))
  await settled(page)
  // The reason must outlast an attempt to sign in, since no session could be kept even with the
  // right password.
  await expect(reason).toBeVisible()
  await expect(page).toHaveURL(/login/)
})

test('a page whose scripts don’t load offers to reload', async ({ browser }) => {
  for (const path of ['/login/', '/coach/', '/dashboard/']) {
    // A page opened straight from the browser gets a context of its own, so no path inherits
    // storage from the one before.
    const page = await browser.newPage()
    // The clock must be replaced before the page loads, or the page's timers would run on real
    // time. Running it for 14 seconds then fires them without waiting.
    await page.clock.install()
    await page.route('**/assets/*.js', (route) => route.abort())
    await page.goto(path)
    await page.clock.runFor(14_000)
    await expect(page.getByText('הטעינה נכשלה — בדוק חיבור לאינטרנט')).toBeVisible()
    await expect(page.getByRole('button', { name: 'רענן' })).toBeVisible()
  }
})

test('a refusal is shown, and repeated presses send one request', async ({ page, town }) => {
  let asked = 0
  await page.route('**/auth/v1/*', async (route) => {
    asked += 1
    // The delay keeps the first request open while the second and third press arrive. With a quick
    // answer, those presses could count as new attempts.
    await new Promise((done) => setTimeout(done, 300))
    await route.continue()
  })
  await page.goto('/login/')
  await expect(page.getByLabel('כתובת אימייל')).toBeFocused()
  // The empty form is refused on the page itself. No request goes out, and the count of 1 further
  // down depends on that.
  await page.keyboard.press('Enter')
  await expect(page.getByText('יש למלא אימייל וסיסמה')).toBeVisible()
  await page.getByLabel('כתובת אימייל').fill('uri@example.test')
  await page.getByLabel('סיסמה', { exact: true }).fill('wrong')
  for (let press = 0; press < 3; press++) await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: 'נכנס...' })).toBeDisabled()
  await expect(page.getByText('אימייל או סיסמה שגויים')).toBeVisible()
  // The empty press adds 0 and the three presses with a wrong password add 1 together.
  expect(asked).toBe(1)

  await page.context().setOffline(true)
  await page.keyboard.press('Enter')
  await expect(page.getByText('אין חיבור לאינטרנט')).toBeVisible()
  await page.context().setOffline(false)

  asked = 0
  await page.getByRole('tab', { name: 'קישור למייל' }).click()
  // A message that belongs to the password form must not stay when the other form opens.
  await expect(page.getByText('אין חיבור לאינטרנט')).toBeHidden()
  // The address isn't typed again: what was entered for the password carries over to this form.
  await page.getByRole('button', { name: 'שלח קישור כניסה' }).click()
  await expect(page.getByText('✓ קישור נשלח!')).toBeVisible()
  // After the link is sent, Enter is pressed once where the focus was left and once after a click
  // on the heading. Neither may send another link.
  await page.keyboard.press('Enter')
  await page.locator('h1').click()
  await page.keyboard.press('Enter')
  await settled(page)
  expect(asked).toBe(1)

  const link = await newestLink(town, 'uri@example.test')
  await page.context().clearCookies()
  await page.goto('about:blank')
  // Swaps the last character for 'A', or for 'B' if it is an 'A' already. The link always differs
  // from the real one and keeps its length.
  await page.goto(link.replace(/.$/, (last) => (last === 'A' ? 'B' : 'A')))
  await expect(page.getByText('הקישור כבר נוצל או שפג תוקפו')).toBeVisible()
})

test.describe('with motion', () => {
  test.use({ contextOptions: { reducedMotion: 'no-preference' } }) // with reduced motion, the splash is shorter

  test('the entry page and the splash move on by themselves, and Back skips them', async ({ page }) => {
    // This page is only there so that Back has somewhere to return to.
    await page.goto('/privacy/')
    const started = Date.now()
    await page.goto('/', { waitUntil: 'commit' })
    await page.waitForURL('/splash/')
    await expect(page.locator('.shard')).toHaveCount(9)
    await page.waitForURL('/login/')
    expect(Date.now() - started).toBeGreaterThan(2400)
    // One step back from the sign-in page passes both the splash and the entry page, so these two
    // may not leave entries in the history. Otherwise Back would lead to a page that moves forward
    // again.
    await page.goBack()
    expect(new URL(page.url()).pathname).toBe('/privacy/')
  })
})
