/** Trainees are asked to lift what they can lift, whatever the coach does with their plans. */
import type { Page } from '@playwright/test'
import { addDays, currentDay } from '../domain/calendar.ts'
import { repsSet } from '../domain/training/sets.ts'
import { expect, notice, openPlan, openTrainee, screens, test } from './road.ts'

const URI = 'uri@example.test'
const NOAM = 'noam@example.test'
const BENCH = 'לחיצת חזה'
const SQUAT = 'סקוואט'

/**
 * Both sets get the same recommended weight and a range of 8 to 12 reps. A weight of 0 leaves the
 * plan without a recommendation, so that whatever a test then sees must come from the log.
 */
const heavy = (name: string, recommended_kg: number) => ({
  name,
  sets: [repsSet(8, 12), repsSet(8, 12)].map((set) => ({ ...set, recommended_kg })),
})
const plan = (...exercises: object[]) => ({ active: [{ day: 'דחיפה', exercises }], archive: [] })

/**
 * Rows are counted through the whole workout, not per exercise. With two sets per exercise, rows 0
 * and 1 belong to the first one, and row 2 is the first set of the second.
 */
const rows = (page: Page) => page.locator('.exercise .set:not([aria-hidden])')

async function startWorkout(page: Page): Promise<void> {
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await page.getByRole('button', { name: '▶ החל אימון' }).first().click()
}

test.use(screens.phone)

test('after pain, a renamed day doesn’t return to the weights in the plan', async ({
  pageOf,
  panel,
  sql,
}) => {
  // Without any log, the first workout can only suggest the 60 kg of the plan.
  await sql`delete from workout_logs where client_email = ${URI}`
  await sql`update training_plans set plan = ${sql.json(plan(heavy(BENCH, 60)) as never)} where client_email = ${URI}`
  const page = await pageOf('trainee')
  await startWorkout(page)
  for (const row of [0, 1]) {
    // Row 1 must still suggest 60 after 32,5 was typed into row 0. The weight is typed with a
    // decimal comma and is expected back as 32.5.
    await expect(rows(page).nth(row).locator('input').first()).toHaveAttribute('placeholder', '60')
    await rows(page).nth(row).locator('input').first().fill('32,5')
    await rows(page).nth(row).locator('input').nth(1).fill('12')
  }
  await page.getByRole('button', { name: '✓ סיים ושלח' }).click()
  // The report shows that the workout was sent. Only then may the coach's change follow, or the
  // next workout might find no log.
  await expect(page.getByRole('dialog', { name: 'דוח אימון' })).toBeVisible()

  await openTrainee(panel, 'אורי כהן')
  const editor = await openPlan(panel)
  await editor.getByRole('button', { name: 'זמן וקבוצות שריר' }).first().click()
  // The log was stored under the old name of the day, so a search for the last weights by day name
  // would find nothing and fall back to 60.
  await editor.getByLabel('שם יום').fill('דחיפה קלה')
  await editor.getByRole('button', { name: 'שמור תוכנית' }).first().click()
  await notice(panel, 'תוכנית נשמרה ✓')

  // This loads the page again, so the trainee gets the renamed plan.
  await startWorkout(page)
  const set = rows(page).first()
  await expect(page.getByRole('dialog', { name: 'דחיפה קלה' })).toBeVisible()
  await expect(set).toContainText('קודם: 32.5×12')
  await expect(set.locator('input').first()).toHaveAttribute('placeholder', '32.5')
})

test('a note on pain takes back the step up at once, even if the connection is lost right after it', async ({
  pageOf,
  sql,
}) => {
  // Both sets reach 12, the upper end of their range, so the next workout suggests a step up from
  // 60 to 61.5.
  const sets = ['60', '60'].map((weight) => ({
    weight,
    reps: '12',
    completed: true,
    reps_min: 8,
    reps_max: 12,
  }))
  await sql`delete from workout_logs where client_email = ${URI}`
  await sql`insert into workout_logs ${sql({ client_email: URI, log_date: currentDay(), day_name: 'דחיפה', exercises: [{ name: BENCH, sets }] } as never)}`
  await sql`update training_plans set plan = ${sql.json(plan(heavy(BENCH, 0)) as never)} where client_email = ${URI}`
  const page = await pageOf('trainee')
  await startWorkout(page)
  const set = rows(page).first()
  await expect(set).toContainText('↑ 61.5')
  await page.getByRole('dialog').getByRole('button', { name: 'יומן הערות אישי' }).click()
  const journal = page.getByRole('dialog', { name: `📝 ${BENCH}` })
  await journal.getByRole('button', { name: '🩹 כאב' }).click()
  await journal.getByRole('textbox').fill('כאב חד בכתף')
  // From here on the page can't read the workouts again, so it has to take back the step by
  // itself. The pattern stops only this one call.
  await page.route('**/rpc/workouts_with', (route) => route.abort()) // the connection is lost right after the note
  await journal.getByRole('button', { name: /הוסף|שמור/ }).click()
  await expect(set).not.toContainText('↑')
  await expect(set.locator('input').first()).toHaveAttribute('placeholder', '60')
  await page.keyboard.press('Escape')
  await set.locator('input').first().fill('42,5')
  // The second set follows what was typed into the first, 42.5, and no longer the 60 of the last
  // workout.
  await expect(rows(page).nth(1).locator('input').first()).toHaveAttribute('placeholder', '42.5')
})

test('after thirty other workouts, a weight that hurt doesn’t return, even without reception', async ({
  pageOf,
  sql,
}) => {
  const workout = (daysAgo: number, day_name: string, name: string, weight: string) => ({
    client_email: URI,
    log_date: addDays(currentDay(), -daysAgo),
    day_name,
    exercises: [{ name, sets: [{ weight, reps: '9', completed: true, reps_min: 8, reps_max: 12 }] }],
  })
  // One workout a day, from today to 30 days ago, and none with a squat. A page that reads only
  // the latest thirty workouts learns nothing about the squat.
  const others = Array.from({ length: 31 }, (_, day) => workout(day, 'דחיפה', BENCH, '60'))
  // The squat hurt at 60 kg 48 days ago, and a week later the trainee lifted 30.
  const hurt = [workout(41, 'רגליים', SQUAT, '30'), workout(48, 'רגליים', SQUAT, '60')]
  await sql`delete from workout_logs where client_email = ${URI}`
  await sql`insert into workout_logs ${sql([...others, ...hurt] as never)}`
  // The note has the date of the workout with 60 kg, so the pain comes before the 30 kg, not after
  // it.
  await sql`insert into exercise_notes ${sql({ client_email: URI, exercise_key: SQUAT, note: 'כאב חד בברך', kind: 'pain', created_at: `${addDays(currentDay(), -48)}T12:00:00Z` })}`
  await sql`update training_plans set plan = ${sql.json(plan(heavy(SQUAT, 60), heavy(BENCH, 60)) as never)} where client_email = ${URI}`
  const page = await pageOf('trainee')
  const weight = (row: number) => rows(page).nth(row).locator('input').first()
  // The promise runs its function at once, so `letThrough` is the real one before any request
  // waits for it.
  let letThrough = () => {}
  const isReady = new Promise<void>((done) => {
    letThrough = done
  })
  await page.route('**/rpc/workouts_with', async (route) => {
    await isReady
    await route.continue()
  })
  await startWorkout(page)
  // Row 2 is the bench press, which the recent workouts cover. Its 60 shows that the workout is
  // drawn, so the empty squat below is a decision and not a page that is still loading.
  await expect(weight(2)).toHaveAttribute('placeholder', '60')
  // While the history is on its way, the squat suggests nothing rather than the plan's 60.
  await expect(weight(0)).toHaveAttribute('placeholder', '')
  letThrough()
  // The suggestion is below the 30 kg lifted since the pain, and far below the 60 that hurt.
  await expect(weight(0)).toHaveAttribute('placeholder', '25.5')
  await page.getByRole('dialog').getByRole('button', { name: 'יציאה' }).first().click()

  await page.context().setOffline(true)
  // `startWorkout` would load the page anew, which needs a connection. Here the open page must
  // still know the 25.5.
  await page.getByRole('button', { name: '▶ החל אימון' }).first().click()
  await expect(weight(0)).toHaveAttribute('placeholder', '25.5')
})

test('a plan given to another trainee doesn’t bring the weights of the first one', async ({ panel, sql }) => {
  const given = plan(heavy(BENCH, 105), heavy(SQUAT, 140))
  await sql`update training_plans set plan = ${sql.json(given as never)} where client_email = ${URI}`
  // The plan starts empty, so the exercises found at the end are exactly the pasted ones.
  await sql`update training_plans set plan = ${sql.json({ active: [], archive: [] })} where client_email = ${NOAM}`
  await sql`delete from workout_logs where client_email = ${NOAM}`
  // This trainee has lifted a bench press, but never a squat. The second paste depends on that
  // difference.
  const sets = [{ weight: '45', reps: '10', completed: true }]
  await sql`insert into workout_logs ${sql({ client_email: NOAM, log_date: currentDay(), day_name: 'חזה', exercises: [{ name: BENCH, sets }] } as never)}`
  await openTrainee(panel, 'אורי כהן')
  const editor = await openPlan(panel)
  await editor.getByRole('button', { name: 'עוד לתוכנית' }).click()
  await panel.getByRole('menuitem', { name: 'העתק תוכנית' }).click()

  const paste = async (answer: string) => {
    await editor
      .getByRole('button', { name: /הדבק תוכנית/ })
      .first()
      .click()
    const question = panel.getByRole('dialog', { name: 'להעתיק גם את המשקלים?' })
    // The first button offered is the one that leaves the weights out.
    await expect(question.getByRole('button').first()).toHaveText('בלי משקלים')
    await question.getByRole('button', { name: answer }).click()
  }
  await openTrainee(panel, 'נועם פרץ')
  await openPlan(panel)
  await paste('בלי משקלים')
  await paste('עם המשקלים')
  await editor.getByRole('button', { name: 'שמור תוכנית' }).first().click()
  await notice(panel, 'תוכנית נשמרה ✓')
  const [row] = await sql`
    select jsonb_path_query_array(plan, '$.active[*].exercises[*].sets[0].recommended_kg') as kilos
    from training_plans where client_email = ${NOAM}`
  // The pastes add up, two exercises each. The first, without weights, gives 0 and 0. The second
  // gives 0 for the bench press, which this trainee has lifted at 45, and keeps 140 for the squat,
  // which has no log.
  expect(row!.kilos).toEqual([0, 0, 0, 140])

  // Another exercise typed over one doesn't take over its weights either. A corrected spelling does.
  const squat = editor.getByRole('article').nth(3)
  // Counting from zero, this is the fourth exercise, the only one with a weight.
  await squat.locator('.line').click()
  const name = squat.getByLabel('שם תרגיל')
  const kilos = squat.getByLabel('סט 1: משקל מומלץ')
  await name.fill('סקוואטט')
  // Leaving the name field ends the typing, and only then is the weight checked.
  await kilos.focus()
  await expect(kilos).toHaveValue('140')
  await name.fill('לאנג׳ים')
  await kilos.focus()
  await expect(kilos).toHaveValue('0')
  // Undoing the change of exercise must bring its weight back too. The name is matched exactly,
  // because a part of a longer button name would match otherwise.
  await panel.getByRole('button', { name: 'החזר', exact: true }).click()
  await expect(kilos).toHaveValue('140')
})
