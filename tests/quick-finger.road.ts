/** Presses that are quicker than the page: a double click where one was enough does no harm, and none is lost. */
import type { Locator, Request } from '@playwright/test'
import { addDays, currentDay } from '../domain/calendar.ts'
import { date } from '../public/ui/dates.ts'
import { expect, hang, notice, openPlan, openTrainee, screens, settled, test, unfold } from './road.ts'

// Needed here: the trap is what slides under the pointer.
test.use({ contextOptions: { reducedMotion: 'no-preference' } })

test('a double click opens a question without answering it', async ({ panel, sql }) => {
  await openTrainee(panel, 'ליאת ממן')
  // The coach works on the card behind this button. The delete button is then double-clicked, so
  // its second click arrives when the question may already be open.
  await panel.getByRole('button', { name: 'כרטיס קשר' }).click()
  await panel.getByRole('button', { name: 'מחק לקוח' }).dblclick()
  const question = panel.locator('dialog.ask[open]')
  await expect(question).toContainText('למחוק את ליאת ממן?')
  // The first click moves from the first question to the final one, in the same dialog. The second
  // click of the pair lands on the final question, and must not count as its answer.
  await question.getByRole('button', { name: 'מחק' }).dblclick()
  await expect(question).toContainText('אישור סופי')
  await settled(panel) // a click that got through would have deleted her by now
  await expect(question).toContainText('אישור סופי')
  // The dialog alone would not show a deletion made behind it, so the table is asked. A select
  // without columns still returns one empty row per match.
  expect(await sql`select from clients where name = 'ליאת ממן'`).toHaveLength(1)
})

test('a question that a slow line delays belongs to the press before it, unless something was touched since', async ({
  pageOf,
}) => {
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await page.getByRole('button', { name: 'מאמנים שממתינים לאישור' }).click()
  // A locator is looked up again at each use, so this one serves every question that opens during
  // the test.
  const question = page.locator('dialog.ask[open]')
  // Holds back the answers first, then presses, so the question cannot open before `answer()`.
  // Whatever `meanwhile` does falls between the press and the question. Routes left by earlier
  // calls are already released and let requests pass.
  const reject = async (meanwhile?: () => Promise<void>) => {
    const answer = await hang(page, '/rest/')
    await page.getByRole('button', { name: '✕ דחה' }).first().click()
    await meanwhile?.()
    // Long enough that the question cannot pass for part of the press. With `meanwhile`, these 1.2
    // seconds start after the touch.
    await page.waitForTimeout(1200)
    answer()
    await question.waitFor()
  }
  await reject()
  const keep = question.getByRole('button', { name: 'השאר' })
  // Nothing was touched since the press, so the focus goes straight to the button that keeps the
  // coach. After a touch, the loop below expects it on the heading, where a key press answers
  // nothing.
  await expect(keep).toBeFocused()
  await keep.click()
  // A busy button pressed again is a touch too: the next one may come just as the question opens.
  const again = page.getByRole('button', { name: '✕ דחה' }).first()
  // One touch hits plain text, the other the waiting button itself. In both cases the question
  // opens about 1.8 seconds after the first press and 1.2 after the touch.
  for (const touched of [page.getByRole('heading', { name: 'ממתינים לאישור' }), again]) {
    await reject(async () => {
      await page.waitForTimeout(600) // no double click
      await touched.click()
    })
    await expect(question.getByRole('heading')).toBeFocused()
    await keep.click()
  }
  // The press on another button has a question of its own.
  const answer = await hang(page, '/rest/')
  await again.click()
  await page.getByRole('button', { name: '✓ אשר' }).first().click()
  // This second question opens and is answered while the first is still held back, so the two must
  // not be mixed up.
  await question.getByRole('button', { name: 'מאמן רגיל' }).click()
  answer()
  // The anchored name tells the delayed question from the one just answered. The presses in
  // between count as touches, hence the focus on the heading.
  await expect(question.getByRole('heading', { name: /^למחוק/ })).toBeFocused()
})

test('a double click removes one set, and not also the next one, which slides under the pointer', async ({
  panel,
}) => {
  await openTrainee(panel, 'נועם פרץ')
  const exercise = (await openPlan(panel)).getByRole('article').first()
  await exercise.locator('.line').click()
  const removal = exercise.getByRole('button', { name: /^הסר סט/ })
  const before = await removal.count()
  await removal.first().dblclick()
  // With 4 sets, 3 must remain; 2 would mean that the second click also removed the set that moved
  // up.
  await expect(removal).toHaveCount(before - 1)
  // A separate press afterwards must work again, so ignoring the second click may not block the
  // button for good.
  await removal.first().click()
  await expect(removal).toHaveCount(before - 2)
})

test('a press counts, although it also leaves a field whose new value replaces the pressed button', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'ליאת ממן')
  await unfold(panel, 'פרופיל ומנוי')
  const [trainee] = await sql`select coaching_start::text as start from clients where name = 'ליאת ממן'`
  // One day before whatever is stored, so the field is certain to change: 2026-03-01 becomes
  // 2026-02-28.
  const start = addDays(trainee!.start, -1)
  await panel.getByLabel('תחילת מנוי').fill(date(start))
  // Pressing down takes the focus from the field, and the button is replaced during the 150 ms
  // before the release. The browser then sends no ordinary click to the old button, yet the
  // details must be saved.
  await panel.getByRole('button', { name: 'שמור פרטים' }).click({ delay: 150 })
  await notice(panel, 'פרטים נשמרו ✓')
  const [stored] = await sql`select coaching_start::text as start from clients where name = 'ליאת ממן'`
  expect(stored).toEqual({ start })
})

test('an invalid amount or date is refused, and the value before it is not sent instead', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'קבלות')
  await panel.getByRole('button', { name: '+ הנפק קבלה' }).click()
  const window = panel.getByRole('dialog')
  await window.getByLabel('תיאור השירות').fill('ליווי')
  const amount = window.getByLabel('סכום')
  await amount.fill('500')
  // The letter o makes this no number. The valid 500 typed before it is the value that could
  // wrongly be sent.
  await amount.fill('3o0')
  await window.getByRole('button', { name: 'הנפק והדפס' }).click()
  await notice(panel, 'זה לא סכום: 3o0')
  // February 2026 has 28 days. A lenient date parser would turn this into 3 March.
  await window.getByLabel('תאריך').fill('31.2.2026')
  await window.getByRole('button', { name: 'הנפק והדפס' }).click()
  await notice(panel, 'אי אפשר לבחור את התאריך הזה: 31.2.2026')
  await window.getByRole('radio', { name: 'משהו חדש, שלא חויב' }).click()
  // This one is a well-formed number, so it gets past the check that refused 3o0 and must fail on
  // its size. Enter submits the form here instead of the button.
  await amount.fill('3000000000000')
  await panel.keyboard.press('Enter')
  await expect(window.getByText('המספר גדול מדי')).toBeVisible()
  // All three attempts share this description, so one query covers them.
  expect(await sql`select from receipts where description = 'ליווי'`).toHaveLength(0)
})

test('an amount with a comma, a short date, and a time without a colon are stored as meant', async ({
  panel,
  sql,
}) => {
  const write = async (field: Locator, text: string) => {
    await field.click()
    await field.press('ControlOrMeta+a')
    await field.pressSequentially(text) // key by key, because the form renders after each
  }
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הוסף חיוב' }).click()
  await write(panel.getByRole('dialog').getByLabel('סכום'), '1,500')
  await panel.getByRole('dialog').getByRole('button', { name: 'משהו אחר' }).click()
  await panel.getByRole('dialog').getByRole('button', { name: 'שמור' }).click()
  await notice(panel, '✓ חיוב נוסף')
  const [charge] = await sql`select amount::int from client_debt_transactions order by id desc limit 1`
  expect(charge).toEqual({ amount: 1500 })

  await unfold(panel, 'פגישות')
  const meetings = panel.locator('#meetings')
  await meetings.getByRole('button', { name: 'קבע פגישה' }).click()
  const day = addDays(currentDay(), 3)
  // Within this test, `date` now means the day of the month and hides the imported function.
  const [year, month, date] = day.split('-')
  // For 2026-03-05 this types 05.03.26, with a year of two digits.
  await write(meetings.getByLabel('תאריך'), `${date}.${month}.${year!.slice(2)}`)
  await write(meetings.getByLabel('שעה'), '930')
  await meetings.getByLabel('מטרת הפגישה').fill('שיחה קצרה')
  await meetings.getByRole('button', { name: 'קבע פגישה' }).click()
  await notice(panel, 'הפגישה נקבעה ✓')
  // Converts to the local time that was typed, so the result does not depend on the time zone of
  // the database session.
  const [meeting] = await sql`
    select to_char(starts_at at time zone 'Asia/Jerusalem', 'YYYY-MM-DD HH24:MI') as start
    from coach_meetings where topic = 'שיחה קצרה'`
  expect(meeting).toEqual({ start: `${day} 09:30` })
})

test.describe('on a phone with a slow connection', () => {
  test.use({ ...screens.phone, viewport: { width: 390, height: 4200 } }) // tall enough never to scroll

  // biome-ignore format: words
  const LINES = [
    'injuries', 'freeze', 'notes', 'profile', 'payments', 'package', 'debts', 'receipts', 'training', 'menu', 'eaten',
    'workouts', 'cardio', 'cycle', 'progress', 'measurements', 'album', 'chat', 'checkins', 'meetings',
  ]
  // One has a payment that waits for approval, the other no plan yet.
  const TRAINEES = ['נוגה פלד', 'בן רביבו']

  test('a tap on a card that is still loading hits the line it was aimed at', async ({ panel }) => {
    await panel.locator('#page-head').waitFor()
    const waiting = new Set<Request>()
    await panel.route(/\/rest\//, async (route) => {
      waiting.add(route.request())
      // Each answer comes at least 300 ms late, which leaves time to measure the lines while the
      // card is loading.
      await new Promise((done) => setTimeout(done, 300))
      await route.fallback()
    })
    panel.on('requestfinished', (request) => waiting.delete(request))
    const half = LINES.length / 2
    // Pairs each line of the first half with one from the second: injuries with eaten, freeze with
    // workouts, and finally menu with meetings. This needs an even number of lines, listed from
    // top to bottom.
    for (const [index, upper] of LINES.slice(0, half).entries()) {
      // An open line would push the others far down.
      await panel.evaluate(() => localStorage.removeItem('zv_open_lines/coach/'))
      await openTrainee(panel, TRAINEES[index % 2]!)
      // Measures the line now and returns a tap for later at that same point. If loading moves the
      // lines, the tap hits another one and `aria-expanded` of this one stays as it was.
      const aimAt = async (id: string) => {
        const line = panel.locator(`#${id} > header button`).first()
        const { x, y, width, height } = (await line.boundingBox())!
        const wasOpen = await line.getAttribute('aria-expanded')
        return async () => {
          await panel.touchscreen.tap(x + width / 2, y + height / 2)
          await expect(line, id).not.toHaveAttribute('aria-expanded', wasOpen!)
        }
      }
      const taps = [await aimAt(LINES[half + index]!), await aimAt(upper)]
      // The taps come only after all delayed answers are in, when any shift has had its chance to
      // happen.
      await expect.poll(() => waiting.size).toBe(0)
      // The lower line first: when it opens, the lines above it stay in place.
      for (const tap of taps) await tap()
    }
  })
})
