/** The records boards, as seen by two trainees of one coach, a trainee of another, and a coach. */
import type { Page } from '@playwright/test'
import { currentDay } from '../domain/calendar.ts'
import { expect, notice, test } from './road.ts'

const BENCH = 'לחיצת חזה בשכיבה עם מוט'
const [uri, rotem, yarden] = ['uri@example.test', 'rotem@example.test', 'yarden@example.test']

test.beforeEach(async ({ sql }) => {
  // The example's own workouts would otherwise take places on the boards.
  await sql`delete from workout_logs`
  // The estimates expected below fit weight × (1 + reps / 30): 100 × 5 gives 116.7, 105 × 5 gives
  // 122.5 and 110 × 5 gives 128.3. Rotem's best set is logged under a shorter name than `BENCH`,
  // yet must count on its board.
  const logs: [string, string, string, string][] = [
    [uri, BENCH, '100', '5'],
    [rotem, 'bench press', '87,5', '9'], // typed with a comma, and read as 87
    [rotem, 'לחיצת חזה', '105', '5'],
    [yarden, BENCH, '110', '5'],
  ]
  for (const [client_email, name, weight, reps] of logs) {
    const exercises = sql.json([{ name, sets: [{ weight, reps, completed: true, set_type: 'working' }] }])
    await sql`insert into workout_logs ${sql({ client_email, log_date: '2026-03-02', day_name: 'א', exercises })}`
  }
})

const podium = (page: Page) => page.locator('.podium li')
const mine = (page: Page) => page.locator('.own-record')

/**
 * Waiting for the exercise also makes sure that the board has chosen one before a test reads the
 * podium.
 */
async function openBoard(page: Page): Promise<void> {
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'טבלת שיאים' }).click()
  await expect(page.getByRole('combobox', { name: 'תרגיל' })).toHaveValue(BENCH)
}
const everybody = (page: Page) => page.getByRole('tab', { name: 'שיאים כלליים' }).click()

test('each trainee sees the podium of their team and of the whole platform, and their rank on both', async ({
  pageOf,
  panel,
}) => {
  test.slow() // four people, each in a browser of their own
  // In this order they are Uri, Rotem and Yarden, as the records expected below show.
  const [first, second, stranger] = [
    await pageOf('trainee'),
    await pageOf('deload'),
    await pageOf('coach-pending'),
  ]
  await openBoard(first)
  // A list of patterns also fixes the number of rows and their order, so Rotem may appear only
  // once despite two logs. The `s` flag lets a pattern run across line breaks.
  await expect(podium(first)).toContainText([
    /🥇.*רותם אזולאי.*105 ק"ג × 5 חזרות · 2\.3\.2026.*122\.5/s,
    /🥈.*אורי כהן.*116\.7/s,
  ])
  await expect(mine(first)).toContainText('100 ק"ג × 5 חזרות — 1RM: 116.7 ק"ג · מקום #2 בנבחרת שלנו')
  await everybody(first)
  // Yarden's 128.3 leads here but is absent from the team's podium above, and pushes Uri from
  // second place to third.
  await expect(podium(first)).toContainText([/ירדן אזרד.*\(noa\).*128\.3/s, /רותם/, /אורי/])
  await expect(mine(first)).toContainText('מקום #3 בשיאים הכלליים')

  await openBoard(second)
  await expect(mine(second)).toContainText('מקום #1 בנבחרת שלנו')
  await openBoard(stranger)
  await expect(podium(stranger)).toHaveCount(1)
  await everybody(stranger)
  await expect(mine(stranger)).toContainText('מקום #1 בשיאים הכלליים')

  await panel.getByRole('button', { name: 'שיאים' }).click()
  await panel.getByRole('combobox', { name: 'תרגיל' }).selectOption('לחיצת חזה במוט חופשי')
  // Exactly one row is expected. Uri, who is on the `BENCH` podium, is missing, which shows that
  // the choice changed the exercise.
  await expect(podium(panel)).toContainText([/רותם אזולאי/])
  await panel.getByRole('button', { name: 'ליגת החודש' }).click()
  await expect(panel.getByRole('dialog', { name: 'ליגת הקבוצה' }).getByRole('listitem')).not.toHaveCount(0)
})

test('a board that failed to load is loaded again at the next opening, and new steps replace the old ones', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await page.route('**/rpc/record_holders', (route) => route.abort())
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'טבלת שיאים' }).click()
  await expect(page.getByText('השיאים לא נטענו')).toBeVisible()
  // Only the next request can succeed now. Leaving for the history and coming back is what has to
  // cause it.
  await page.unrouteAll()
  const bar = page.getByRole('navigation', { name: 'ניווט' })
  await bar.getByRole('button', { name: 'היסטוריה' }).click()
  await bar.getByRole('button', { name: 'שיאים' }).click()
  await expect(podium(page)).toHaveCount(2)

  await page.getByRole('tab', { name: 'צעדים יומיים' }).click()
  // Written once with a comma and once without; the board shows both with one. Waiting for each
  // result keeps the second save from overtaking the first.
  for (const steps of ['9,000', '41000']) {
    await page.getByLabel('הצעדים שלי היום').fill(steps)
    await page.getByRole('button', { name: 'שמור' }).click()
    await expect(mine(page)).toContainText(steps === '41000' ? '41,000' : steps)
  }
  await expect(podium(page).first()).toContainText('אורי כהן')
  const stored = await sql`select steps from steps_logs where client_email = ${uri}`
  // One row with the last number: the steps were neither added up to 50,000 nor stored a second
  // time.
  expect([...stored]).toEqual([{ steps: 41_000 }])
})

test('a panel that stays open reloads the board at each opening', async ({ panel, sql }) => {
  // Without this, steps from the example could keep the empty message from showing.
  await sql`delete from steps_logs`
  const open = () => panel.getByRole('button', { name: 'שיאים' }).click()
  await open()
  await panel.getByRole('tab', { name: 'צעדים יומיים' }).click()
  await expect(panel.getByText('אף מתאמן לא רשם צעדים היום עדיין')).toBeVisible()
  await panel.keyboard.press('Escape')
  // Written straight to the database, so the page did not make this change itself. The date must
  // be today, because the tab shows today's steps.
  await sql`insert into steps_logs ${sql({ client_email: uri, log_date: currentDay(), steps: 7000 })}`
  await open()
  await expect(podium(panel)).toContainText([/אורי כהן.*7,000/s])
})

test('a workout that beats the team’s best is announced in the group once, and the board shows it', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await openBoard(page)
  await page.getByRole('navigation', { name: 'ניווט' }).getByRole('button', { name: 'אימונים' }).click()
  await page.getByRole('button', { name: '▶ החל אימון' }).first().click()
  // 120 × (1 + 5 / 30) is 140, which beats the 122.5 that Rotem holds.
  await page.getByLabel('ק"ג, סט 1').first().fill('120')
  await page.getByLabel('חזרות, סט 1').first().fill('5')
  await page.getByRole('button', { name: '✓ סיים ושלח' }).click()
  // Asks anew at each call. The message carries Uri's address but the board's name, and the
  // one-minute limit leaves out older messages.
  const told = () => sql`select content from group_messages where sender_email = ${uri}
    and sender_name = 'טבלת השיאים' and created_at > now() - interval '1 minute'`
  await expect
    .poll(async () => (await told()).map(({ content }) => content))
    .toEqual([
      `🏆 @אורי כהן הוא האלוף החדש ב${BENCH}!\nשבר את השיא הקודם שהחזיק @רותם אזולאי\n120 ק"ג × 5 חזרות • 1RM: 140 ק"ג 💪`,
    ])
  await notice(page, '🏆 הודעת שיא נשלחה לקבוצה!')
})

test('a log that could not be deleted stays and the reason is shown, and deleting one keeps the others', async ({
  pageOf,
  sql,
}) => {
  // Copies Uri's only log to a week later, which gives him two that differ in date and day.
  await sql`insert into workout_logs (client_email, log_date, day_name, exercises)
    select client_email, '2026-03-09', 'ב', exercises from workout_logs where client_email = ${uri}`
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'היסטוריה' }).click()
  const logs = page.locator('.workout-journal .fold')
  await expect(logs).toHaveCount(2)
  await expect(logs.getByRole('button', { name: 'מחק' })).toHaveCount(0) // the button shows only in an open log
  await logs.first().getByRole('button').click()
  // Needs the first log to be open. Waits for the dialog to close, which it does whether or not
  // the deletion succeeds.
  const remove = async () => {
    await logs.first().getByRole('button', { name: 'מחק' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'מחק' }).click()
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  await page.route('**/workout_logs/delete', (route) =>
    route.fulfill({ status: 500, json: { code: '57014', message: 'canceling statement' } }),
  )
  await remove()
  await notice(page, 'השרת לא ענה')
  await expect(logs).toHaveCount(2)
  await page.unrouteAll()
  // With reading cut off, the list cannot be fetched again after the deletion, so the other log
  // must stay from what the page already has.
  await page.route('**/workout_logs/select', (route) => route.abort())
  // Presses the button without opening the log again, so the failed attempt must have left it
  // open.
  await remove()
  await expect(logs).toHaveCount(1)
  // The newer log came first and is gone; the original of 2 March remains.
  await expect(logs).toContainText('2.3.2026')
})
