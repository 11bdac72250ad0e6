/**
 * Body data over time: what a trainee weighs at home and what their coach records are the same numbers on both sides.
 */
import type { Page } from '@playwright/test'
import { addDays, currentDay } from '../domain/calendar.ts'
import { expect, hang, loseAnswer, notice, openTrainee, retry, secondTab, test, unfold } from './road.ts'

const ido = 'עידו שפירא'

test('a weight from the home screen shows on both sides, even after the coach adds an older one', async ({
  pageOf,
  panelOf,
  sql,
}) => {
  // The personal records are older than the newest 90 weigh-ins.
  await sql`insert into progress_entries (client_email, coach_email, date, weight, body_fat_pct, measurements)
    select 'ido@example.test', '', date '2020-01-01' + n, case n when 0 then 130 when 1 then 41 end, 10, '{"waist": 111}'::jsonb
    from generate_series(0, 1) n
    union all select 'ido@example.test', '', date '2020-02-01' + n, 90, null, null from generate_series(0, 100) n`
  // The rows above put 130 on 1 January 2020 and 41 on the day after, then 101 daily rows of 90
  // from 1 February. A reader that takes just the newest 90 rows would meet neither extreme.
  const page = await pageOf('on-cycle')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: /נשקלת היום|שקילה יומית/ }).click()
  // No field is clicked first, so the typing works only if the button has put the cursor in the
  // weight field. 501 must be refused before a valid weight is tried.
  await page.keyboard.type('501')
  await page.keyboard.press('Enter')
  await notice(page, 'משקל לא תקין')
  await page.getByRole('textbox', { name: 'משקל היום' }).fill('94,7')
  await page.keyboard.press('Enter')
  await notice(page, 'נשמר ✓ 94.7 ק"ג')
  await page.getByRole('button', { name: 'מדידות' }).click()
  const chart = page.getByRole('slider', { name: 'משקל' })
  await expect(chart).toHaveAttribute('aria-valuetext', /94\.7/)
  // The pattern accepts either record, whichever comes first. Today's 94.7 lies between 41 and
  // 130, so it must not displace them.
  await expect(page.locator('#progress-section .key-figures .rest p').first()).toHaveText(
    /130\s*שיא|41\s*שפל/,
  )
  await page.getByRole('button', { name: 'מדידת היקפים' }).click()
  // Only the two rows of January 2020 carry a waist. The 101 later rows have null there, so the
  // 111 has to be found behind them.
  await expect(page.locator('.girths')).toContainText('111')

  const panel = await panelOf('senior')
  await openTrainee(panel, ido)
  await unfold(panel, 'מעקב התקדמות')
  const progress = panel.locator('#progress')
  // Runs before and after the coach's older entry. The row index counts from zero, so 1 is the
  // second row, and the profile must agree with the progress section both times.
  const isSame = async () => {
    await expect(progress.locator('.key-figures')).toContainText('94.7')
    await expect(progress.getByRole('row').nth(1)).toContainText('94.7')
    await expect(panel.locator('#profile')).toContainText('94.7 ק״ג')
  }
  await isSame()
  await expect(progress.locator('.key-figures')).toContainText('117')
  await progress.getByRole('button', { name: 'הוסף רשומה' }).click()
  // The date comes as year-month-day and the field takes day.month.year: 2024-03-05 would be typed
  // as 05.03.2024. A week back makes the 99 older than the trainee's 94.7.
  const [year, month, day] = addDays(currentDay(), -7).split('-')
  await progress.getByRole('textbox', { name: 'תאריך' }).fill(`${day}.${month}.${year}`)
  await progress.getByRole('textbox', { name: 'משקל (ק"ג)' }).fill('99')
  await progress.getByRole('button', { name: 'שמור רשומה' }).click()
  await notice(panel, 'שקילה נשמרה ✓')
  await expect(progress.getByRole('row').filter({ hasText: '99 ק"ג' })).toHaveCount(1)
  await isSame()

  await progress.getByRole('button', { name: /דוח שקילות/ }).click()
  // The wait for the popup starts before the click that opens it; a window that opened sooner
  // would be missed.
  const opened = panel.waitForEvent('popup')
  await panel.getByRole('button', { name: /הפק דוח/ }).click()
  const report = await opened
  await expect(report.locator('.tiles')).toContainText('94.7 ק״ג')
})

test('a coach records a meeting with measurements and ends a cycle, which the trainee then finds in the history', async ({
  panel,
  pageOf,
}) => {
  await openTrainee(panel, ido)
  await unfold(panel, 'מעקב התקדמות')
  const progress = panel.locator('#progress')
  await progress.getByRole('button', { name: 'הוסף רשומה' }).click()
  await progress.getByRole('textbox', { name: 'משקל (ק"ג)' }).fill('95')
  await progress.getByRole('radio', { name: /פגישה/ }).click()
  await progress.getByRole('textbox', { name: '% שומן' }).fill('15,2')
  await progress.getByRole('textbox', { name: 'מותן' }).fill('87')
  await progress.getByRole('button', { name: 'שמור רשומה' }).click()
  // The notice counts one girth, the waist. The fat percentage was typed into the same form but
  // isn't counted as a girth.
  await notice(panel, 'פגישה נשמרה ✓ · היקף אחד')
  await expect(panel.locator('#measurements')).toContainText('3 מדידות')

  await unfold(panel, 'הסייקל שלי')
  const cycle = panel.locator('#cycle')
  await cycle.getByRole('combobox', { name: 'סטטוס' }).selectOption('בלאסט')
  await cycle.getByRole('button', { name: 'שמור סייקל' }).click()
  await notice(panel, 'סייקל נשמר ✓')
  // The function that loseAnswer returns isn't kept here, so nothing in the test restores the
  // answers. The success notice must still appear after the cycle is ended.
  await loseAnswer(panel, 'rest/v1/transaction', 1)
  await cycle.getByRole('button', { name: /להיסטוריה/ }).click()
  await panel.getByRole('button', { name: 'סיים', exact: true }).click()
  await notice(panel, 'סייקל הועבר להיסטוריה ✓')

  const page = await pageOf('on-cycle')
  await page.goto('/dashboard/')
  await page.getByRole('tab', { name: 'אימון' }).click()
  await page.getByRole('button', { name: 'הסייקל שלי' }).last().click()
  await expect(page.getByText('הסייקל שלי — נעול')).toBeVisible()
  const past = page.locator('#cycle-history-section').getByRole('listitem')
  await expect(past.first()).toContainText('בלאסט')
  // The exact count matters as much as the text above: a cycle moved twice because its first
  // answer got lost would add another item.
  await expect(past).toHaveCount(5)
})

test('a meeting that is delayed on its way replaces nothing of a newer one', async ({ panel, sql }) => {
  const other = await secondTab(panel)
  // Stops after pressing save and doesn't wait for a notice, because the first meeting is held up
  // and gets its notice only after the second has been stored.
  const record = async (page: Page, weight: string, waist: string) => {
    await openTrainee(page, ido)
    await unfold(page, 'מעקב התקדמות')
    const progress = page.locator('#progress')
    await progress.getByRole('button', { name: 'הוסף רשומה' }).click()
    await progress.getByRole('textbox', { name: 'משקל (ק"ג)' }).fill(weight)
    await progress.getByRole('radio', { name: /פגישה/ }).click()
    await progress.getByRole('textbox', { name: 'מותן' }).fill(waist)
    await progress.getByRole('button', { name: 'שמור רשומה' }).click()
  }
  // Must be set before the first meeting is sent, and on this tab alone. The order is then fixed:
  // 95 leaves first, 96 is stored, and 95 arrives last.
  const arrive = await hang(panel, 'rest/v1/transaction')
  await record(panel, '95', '87')
  await record(other, '96', '88')
  await notice(other, 'פגישה נשמרה ✓')
  arrive()
  await notice(panel, 'בינתיים נשמרה כאן גרסה חדשה יותר')
  const [stored] = await sql`
    select weight, waist from progress_entries join body_measurements using (client_email, date) order by date desc limit 1`
  // Both columns come back as text, the weight with two decimals. Checking the weight and the
  // waist together shows that the late meeting replaced neither half of the newer one.
  expect(stored).toEqual({ weight: '96.00', waist: '88' })
})

test('data that failed to load is not shown as empty, and nothing is saved over it', async ({
  panelOf,
  pageOf,
}) => {
  const failing = { status: 500, json: { code: '57014', message: 'canceling statement' } }
  const panel = await panelOf('senior')
  // Fails just the reads of these three tables, so the rest of the card can still open. It has to
  // be in place before the card asks for its data.
  await panel.route(/\/(cycles|progress_entries|body_measurements)\/select/, (route) =>
    route.fulfill(failing),
  )
  await openTrainee(panel, ido)
  for (const [title, id, save] of [
    ['הסייקל שלי', 'cycle', 'שמור סייקל'],
    ['מעקב התקדמות', 'progress', 'הוסף רשומה'],
    ['מדידות היקפים', 'measurements', '+ הוסף מדידה'],
  ] as const) {
    await unfold(panel, title)
    const section = panel.locator(`#${id}`)
    await expect(section.getByRole('alert')).toContainText('לא נטע')
    // The button must be absent, not merely disabled. This check comes after the alert is seen,
    // since a section that is still loading would have no button either.
    await expect(section.getByRole('button', { name: save })).toHaveCount(0)
  }
  await retry(panel.locator('#cycle'), () => panel.unrouteAll())
  // A stored status proves that the retry brought the real cycle back and didn't just open a blank
  // form.
  await expect(panel.locator('#cycle').getByRole('combobox', { name: 'סטטוס' })).toHaveValue('trt')

  const page = await pageOf('on-cycle')
  // The trainee's page is separate from the coach's, so the routes set and removed there have no
  // effect here.
  await page.route('**/progress_entries/select', (route) => route.fulfill(failing))
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'מדידות' }).click()
  await expect(page.locator('#progress-section').getByRole('alert')).toContainText('המדידות לא נטענו')
  await expect(page.getByRole('button', { name: 'שמור מדידות' })).toHaveCount(0)
})
