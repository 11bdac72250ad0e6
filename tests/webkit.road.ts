/** Dialogs and notices in Safari's engine, which computes their heights differently from Chromium. */
import { hasWebKit } from '../commands/system.ts'
import { test as base, expect, screens, signedIn } from './road.ts'
import { ENTER, inWebKit, type WebKitPage } from './webkit.ts'

interface Safari {
  page: WebKitPage
  /** Opens a page as the first person with this role, already signed in. */
  open(role: string, path: string): Promise<WebKitPage>
}

base.skip(!hasWebKit(), 'WebKit is not installed')

/**
 * The tests below take this fixture instead of Playwright's own page, which would run in the
 * browser of the project's configuration.
 */
const test = base.extend<{ safari: Safari }>({
  safari: ({ viewport, town }, use, info) =>
    inWebKit(viewport!, async (page) => {
      // The test runs inside this call. What follows happens after it, but while the page is still
      // open, so a screenshot can be taken.
      await use({
        page,
        async open(role, path) {
          // Local storage belongs to an origin, so a page of the town has to be loaded before the
          // sign-in can be put there. The page opened next then finds it.
          await page.goto(`${town.url}/health`)
          await page.evaluate((kept) => void Object.assign(localStorage, kept), await signedIn(town, role))
          await page.goto(town.url + path)
          return page
        },
      })
      // Attach a picture when the outcome is not the expected one.
      if (info.status !== info.expectedStatus)
        await info.attach('webkit', { body: await page.screenshot(), contentType: 'image/png' })
    }),
})

/** Waits for the element and returns its height in pixels. */
async function heightOf(page: WebKitPage, what: string) {
  // A missing element gives undefined and one without a layout gives 0. Both are falsy, so the
  // polling goes on until there is a real height.
  const height = () => page.evaluate((selector) => document.querySelector(selector)?.clientHeight, what)
  await expect.poll(height, what).toBeTruthy()
  return height()
}

test.describe('on an iPhone', () => {
  test.use(screens.phone)

  test('a trainee signs in, and marks a meal in its sheet', async ({ safari: { page }, town, sql }) => {
    const { email, password } = town.account('trainee')
    await page.goto(`${town.url}/login/`)
    await page.type('כתובת אימייל', email)
    await page.type('סיסמה', password + ENTER)
    for (const name of ['תפריט', 'תפריט מוצע', 'צהריים', 'אופציה 1', '✓ אכלתי את זה']) await page.press(name)
    // The empty select returns rows without columns, which is enough to count them. The hour keeps
    // out older meals from the example.
    const eaten = () => sql`select from food_logs where client_email = ${email} and meal_type = 'plan__צהריים'
      and created_at > now() - interval '1 hour'`
    await expect.poll(eaten).toHaveLength(4)
  })

  test('a trainee ticks a set, and is asked before leaving the workout', async ({ safari }) => {
    const page = await safari.open('trainee', '/dashboard/')
    for (const name of ['תוכנית האימונים שלי', '▶ החל אימון', 'סט 1 בוצע']) await page.press(name)
    const finishing = () => page.evaluate(() => document.querySelector('.dock > .button')!.clientWidth)
    expect(await finishing(), 'the width of the button that ends the workout').toBeGreaterThan(340)
    await page.press('יציאה מהאימון')
    // Apart from the upper limit, this waits until the dialog is shown, before its button is
    // pressed.
    expect(await heightOf(page, 'dialog.ask')).toBeLessThan(400)
    await page.press('יציאה')
    // Leaving must not end the workout: it is offered for continuing.
    await page.press('המשך ▶')
  })

  test('the list of sets stays where it is when one at its end is ticked off', async ({ safari }) => {
    const page = await safari.open('trainee', '/dashboard/')
    for (const name of ['תוכנית האימונים שלי', '▶ החל אימון']) await page.press(name)
    const atEnd = () =>
      page.evaluate(() => {
        const list = document.querySelector('.live-workout .exercises')!
        // The browser limits this to the furthest possible position, so reading it back gives the
        // true end of the list.
        list.scrollTop = list.scrollHeight
        return list.scrollTop
      })
    // All exercises have rendered once the list no longer grows.
    await expect(async () => {
      // If the list grew during the pause, the second position is larger and toPass starts over
      // with a new end.
      const end = await atEnd()
      await new Promise((later) => setTimeout(later, 500)) // on a busy machine, the browser renders the rest late
      expect(await atEnd()).toBe(end)
    }).toPass()
    const moved = await page.evaluate(async () => {
      // The last but one, so the ticked set sits near the end, where a list that gets shorter
      // could shift.
      const button = [...document.querySelectorAll<HTMLElement>('.live-workout .tick-off')].at(-2)!
      const before = button.getBoundingClientRect().top
      // Safari sometimes computes the layout while the page is being changed. This makes it do so every time.
      const { remove } = Element.prototype
      // It has to be a function with its own `this`, the element being removed. Reading
      // offsetHeight forces the layout right after the removal.
      Element.prototype.remove = function () {
        remove.call(this)
        void document.body.offsetHeight
      }
      button.click()
      // The callback of the first frame runs before that frame is painted. The second one comes
      // after it, when the change has its final place.
      await new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted)))
      return button.getBoundingClientRect().top - before
    })
    expect(moved).toBe(0)
  })

  test('a weight is saved, and the notice of it leaves the page in view', async ({ safari, sql }) => {
    // On some weekdays, the example already has today's weight.
    await sql`delete from progress_entries where client_email = 'ido@example.test'`
    const page = await safari.open('on-cycle', '/dashboard/')
    await page.press('שקילה יומית')
    await page.type('משקל היום', `94.7${ENTER}`)
    // The selector waits for a notice of success, so this also shows that the weight was accepted.
    expect(await heightOf(page, '.toasts:has(.ok)')).toBeLessThan(100)
  })
})

test.describe('on a Mac', () => {
  test.use(screens.desk)

  test('a coach adds a trainee', async ({ safari }) => {
    const page = await safari.open('senior', '/coach/')
    await page.press('+ הוסף')
    await page.type('שם מלא', 'נועה ברק')
    await page.type('אימייל', 'noa.barak@example.test')
    await page.press('הוסף מתאמן')
    // The button leads to the new trainee's card and follows a successful entry, so pressing it is
    // the check.
    await page.press('פתח כרטיס')
  })
})
