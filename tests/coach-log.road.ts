/** How a coach uses the trainees' workouts: merging parts, deload weeks, missing videos, and a progress report. */
import { currentDay } from '../domain/calendar.ts'
import { expect, loseAnswer, notice, openPlan, openTrainee, retry, test, unfold } from './road.ts'

/**
 * The tests use this address in their queries, and open the same trainee in the panel by the name
 * shown there.
 */
const lior = 'lior@example.test'

test('two parts of a workout are merged into one, and a deload makes the next workout lighter', async ({
  panel,
  pageOf,
  sql,
}) => {
  test.slow() // two people work in turn
  // Read before and after the merge. The volume must stay the same while the number of workouts
  // falls by one, so that no set gets lost or counted twice.
  const total = () =>
    sql`select sum(total_volume) as volume, count(*)::int as count from workout_logs where client_email = ${lior}`
  const [before] = await total()
  const log = panel.locator('#workouts')
  await openTrainee(panel, 'ליאור דהן')
  await unfold(panel, 'יומן אימונים')
  await log.getByRole('checkbox').nth(0).check()
  // A single marked workout offers nothing to merge, so the bar with the button appears only after
  // the second mark.
  await expect(log.getByText('אימונים מסומנים')).toHaveCount(0)
  await log.getByRole('checkbox').nth(1).check()
  await log.getByRole('button', { name: '🔗 מזג לאימון אחד' }).click()
  await expect(panel.getByRole('dialog')).toContainText('2 תרגילים · 23 דקות')
  // The match is exact because the button that opened this dialog has the same word in its longer
  // name.
  await panel.getByRole('button', { name: 'מזג', exact: true }).click()
  await notice(panel, '2 אימונים מוזגו לאחד')
  await expect(log.getByText('אימונים מסומנים')).toHaveCount(0)
  expect((await total())[0]).toEqual({ volume: before!.volume, count: before!.count - 1 })

  // Her app is opened before the coach acts and stays open, so the hint is first seen and then has
  // to go away without a reload.
  const app = await pageOf('tired')
  await app.goto('/dashboard/')
  await app.getByRole('tab', { name: 'אימון' }).click()
  const hint = app.getByRole('heading', { name: 'אולי הגיע הזמן לשבוע הקלה' })
  await expect(hint).toBeVisible()

  await openTrainee(panel, 'עדי שלום')
  await log.getByRole('button', { name: '🌙 הפעל שבוע דילאוד' }).click()
  await panel.getByRole('button', { name: 'הפעל', exact: true }).click()
  await notice(panel, 'תרגילים צולמו')
  await expect(log).toContainText('🌙 דילאוד פעיל — שבוע התאוששות')

  // When she returns to her app, the hint is gone, because the coach has started the deload.
  await app.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(hint).toHaveCount(0)
  await app.getByRole('button', { name: '▶ החל אימון' }).first().click()
  await expect(app.getByText('🌙 שבוע התאוששות')).toBeVisible()
})

test('missing videos are repaired, but not while an editor is open that would bring them back', async ({
  panel,
  sql,
}) => {
  // Collects the video ids above 9000 and below 10000 from the exercises of the active plan. It
  // returns an empty list once none are left, and needs the trainee to have a plan.
  const links = async () => {
    const [row] = await sql`
      select jsonb_path_query_array(plan, '$.active[*].exercises[*].demo_ex_id ? (@ > 9000 && @ < 10000)') as lost
      from training_plans where client_email = ${lior}`
    return row!.lost
  }
  // If part of the library failed to load, every exercise would look removed.
  await panel.route('**/rest/v1/coach_exercises/select', (route) => route.abort())
  // The reload comes after the route is blocked, so that the panel can't go on using a library
  // that it loaded before.
  await panel.reload()
  await openTrainee(panel, 'ליאור דהן')
  const plan = await openPlan(panel)
  // The new day is never saved. It leaves the editor with an open change, which is why applying
  // the repair asks a question first.
  await plan.getByRole('button', { name: '+ הוסף יום' }).click()
  await unfold(panel, 'יומן אימונים')
  await panel.getByRole('button', { name: '🔧 תקן סרטונים בתוכניות' }).click()
  const fixer = panel.getByRole('dialog', { name: '🔧 תיקון סרטונים בתוכניות' })
  await expect(fixer).toContainText('מאגר התרגילים לא נטענו')
  await retry(fixer, () => panel.unroute('**/rest/v1/coach_exercises/select'))
  await fixer.getByLabel('תרגיל במקום סקוואט חופשי עם מוט').selectOption({ index: 1 })
  await fixer.getByRole('button', { name: '💾 החל' }).click()
  // Going back to the editor must write nothing, so both lost ids are still in the database
  // afterwards.
  await panel.getByRole('button', { name: 'חזור לעריכה' }).click()
  expect(await links()).toEqual([9107, 9212])

  // The dialog has stayed open with the replacement already chosen, so it can be applied again at
  // once.
  await fixer.getByRole('button', { name: '💾 החל' }).click()
  await panel.getByRole('button', { name: 'תקן בלי לשמור' }).click()
  await notice(panel, '4 הפניות תוקנו ✓')
  // The editor has dropped the unsaved day. If it had kept its old copy of the plan, a later save
  // would bring the lost ids back.
  await expect(plan.getByText('יש שינויים שלא נשמרו')).toHaveCount(0)
  expect(await links()).toEqual([])
})

test('a report is sent once, even if the answer got lost, and a failed report is never sent', async ({
  panel,
  sql,
}) => {
  // Finds the reports of the last hour by the emoji they start with. The second column tells
  // whether an asterisk is left in the text.
  const sent = () =>
    sql`select sender_email, content like '%*%' as has_marks from messages
      where client_email = ${lior} and content like '📊%' and created_at > now() - interval '1 hour'`
  await openTrainee(panel, 'ליאור דהן')
  await expect(panel.getByText('מומלץ דוח שבועי')).toBeVisible()
  await panel.route('**/functions/v1/ai', (route) =>
    route.fulfill({ status: 500, json: { error: { message: 'Overloaded' } } }),
  )
  await panel.getByRole('button', { name: '📊 דוח AI' }).click()
  const report = panel.getByRole('dialog')
  const send = report.getByRole('button', { name: '📩 אשר ושלח ללקוח' })
  await expect(report).toContainText('שגיאה ביצירת הדוח — נסה שוב')
  // A failed report has no button for sending, so the error text can't reach the trainee as a
  // message.
  await expect(send).toHaveCount(0)
  await panel.unroute('**/functions/v1/ai')
  await report.getByRole('button', { name: 'נסה שוב' }).click()

  // The panel reports a failure on the first try, and the coach presses again. The query at the
  // end must still find a single message.
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await send.click()
  await notice(panel, 'הדוח לא נשלח')
  mend()
  await send.click()
  await notice(panel, 'הדוח נשלח ללקוח ✓')
  await expect(panel.getByText('📊 דוח נשלח היום ✓')).toBeVisible()
  expect([...(await sent())]).toEqual([{ sender_email: 'roni@example.test', has_marks: false }])
})

test('a coach reads what a trainee ate meal by meal, without the water', async ({ panel, sql }) => {
  const client_email = 'ben@example.test'
  // Earlier entries are removed, because the day's total below has to come from these three rows
  // alone.
  await sql`delete from food_logs where client_email = ${client_email}`
  const row = { client_email, log_date: currentDay(), protein: 10, carbs: 20, fat: 5 }
  await sql`insert into food_logs ${sql([
    { ...row, meal_type: 'plan__ארוחת בוקר', food_name: 'ביצה', grams: 120, calories: 172 },
    { ...row, meal_type: 'ערב', food_name: 'קוטג׳', grams: 100, calories: 95 },
    { ...row, meal_type: 'מים', food_name: 'מים', grams: 500, calories: 0 },
  ])}`
  await openTrainee(panel, 'בן רביבו')
  const eaten = panel.locator('#eaten')
  // 172 for the egg and 95 for the cottage cheese make 267. The water adds 0.
  await expect(eaten).toContainText('היום 267 קל׳')
  await eaten.getByRole('button', { name: 'מה נאכל' }).click()
  // The evening meal is expected before breakfast, and breakfast without the prefix that its
  // stored meal type has. In the pattern, \s also accepts a no-break space.
  await expect(eaten.locator('dl')).toHaveText(/ערב 95\s*קוטג׳ 100\sג׳\s*ארוחת בוקר 172\s*ביצה 120\sג׳/)
})
