/** What a trainee does around a workout: swapping an exercise, the journal, and the profile. */
import type { Page } from '@playwright/test'
import { expect, hang, notice, retry, test } from './road.ts'

const uri = 'uri@example.test'
const bench = 'לחיצת חזה בשכיבה עם מוט'

/**
 * The returned locator is looked up anew at each use, so it still means the first exercise of the
 * dialog after that exercise has been swapped.
 */
async function startWorkout(page: Page) {
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await page.getByRole('button', { name: '▶ החל אימון' }).first().click()
  return page.getByRole('dialog').locator('.exercise').first()
}

test('an exercise can be swapped after the library failed to load once, and sets that are done stay its own', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  const library = '**/data/strength_exercises.json'
  // Both routes are set before the page opens, so that its first requests already meet them.
  await page.route(library, (route) => route.abort())
  // Holds back the earlier workouts until mend() is called, so that the first set is done before
  // the page can suggest anything from them.
  const mend = await hang(page, 'workout_logs/select')
  const exercise = await startWorkout(page)
  // Counts sets from 0 and skips rows hidden from assistive technology. The first input of a row
  // is the weight and the last one the repetitions.
  const lift = async (set: number, weight: string, reps: string) => {
    const row = exercise.locator('.set:not([aria-hidden])').nth(set)
    await row.locator('input').first().fill(weight)
    await row.locator('input').last().fill(reps)
    await row.getByRole('button', { name: /בוצע/ }).click()
  }
  // The weight is typed with a decimal comma. It comes back as 72.5, both in the input after the
  // swap and in the stored log.
  await lift(0, '72,5', '8')
  mend()
  await expect(exercise.getByText('עומס מתקדם')).toBeVisible() // suggested once the earlier workouts have loaded

  await exercise.getByRole('button', { name: '🔄 החלפה' }).click()
  await expect(page.getByText('מאגר התרגילים לא נטען')).toBeVisible()
  await retry(page, () => page.unroute(library))
  await page.getByPlaceholder('חיפוש תרגיל...').fill('פרפר')
  await expect(page.locator('.pick').filter({ hasNotText: 'פרפר' })).toHaveCount(0) // wait until the list has settled
  await page.getByRole('button', { name: /^פרפר חזה במכונה/ }).click()

  await expect(exercise.getByRole('heading')).toContainText('פרפר חזה במכונה')
  // The swap keeps what was typed in the first set, although that set still counts for the old
  // exercise.
  await expect(exercise.locator('input').first()).toHaveValue('72.5')
  await expect(exercise.getByText('עומס מתקדם')).toBeHidden() // it belonged to the old exercise
  await exercise.getByRole('button', { name: 'הדגמה ▶' }).click()
  await expect(page.getByRole('heading', { name: '📋 דגשי ביצוע' })).toBeVisible()
  await page.keyboard.press('Escape')

  // The second set is done after the swap, so the log must split: set 0 under the bench press, set
  // 1 under the new exercise.
  await lift(1, '40', '12')
  await page.getByRole('button', { name: '✓ סיים ושלח' }).click()
  await expect(page.getByRole('dialog', { name: 'דוח אימון' })).toBeVisible()
  const [log] =
    await sql`select exercises from workout_logs where client_email = ${uri} order by id desc limit 1`
  // Extra fields are allowed here, but arrays must have the same length: exactly two exercises
  // with one set each, so sets that were not done are not in the log.
  expect(log!.exercises).toMatchObject([
    { name: bench, sets: [{ weight: '72.5', reps: '8' }] },
    { name: expect.stringContaining('פרפר חזה במכונה'), sets: [{ weight: '40', reps: '12' }] },
  ])
})

test('a target shows in the next workout until it is done, and is praised only once that is stored', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  const exercise = await startWorkout(page)
  await exercise.getByRole('button', { name: /^יומן הערות אישי/ }).click()
  const journal = page.getByRole('dialog', { name: `📝 ${bench}` })
  await journal.getByRole('button', { name: '🎯 בפעם הבאה' }).click()
  await journal.getByRole('button', { name: 'עוד חזרה' }).click()
  await page.keyboard.press('Escape')
  // Escape with an unsaved note asks first. Staying keeps the journal open with its text, which
  // the next line then adds.
  await page.getByRole('button', { name: 'הישאר' }).click() // the note is not saved yet
  await journal.getByRole('button', { name: '＋ הוסף' }).click()
  await expect(journal.getByRole('listitem').first()).toContainText('עוד חזרה')
  await page.keyboard.press('Escape')

  const target = exercise.locator('.own-target')
  await expect(target).toContainText('בפעם הבאה: עוד חזרה')
  // The first press must fail visibly and leave the target in place. Only the second one, with the
  // connection back, may bring the praise.
  await page.context().setOffline(true)
  await target.getByRole('button', { name: '✓ ביצעתי' }).click()
  await notice(page, 'שגיאה: אין חיבור לשרת')
  await expect(target).toBeVisible()
  await page.context().setOffline(false)
  await target.getByRole('button', { name: '✓ ביצעתי' }).click()
  await notice(page, 'כל הכבוד! יעד הושלם 💪')
  await expect(target).toBeHidden()
  // The newest note of the trainee is the target from this test, now stored as done.
  expect([
    ...(await sql`select exercise_key, kind, done from exercise_notes where client_email = ${uri}
      order by id desc limit 1`),
  ]).toEqual([{ exercise_key: bench, kind: 'target', done: true }])
})

test('saving the profile keeps targets changed elsewhere, and without a connection the app is not updated', async ({
  pageOf,
  sql,
}) => {
  // Stored before the page opens, so the form starts out from 2400 calories.
  await sql`update clients set goal = 'peak_week', target_calories = 2400 where email = ${uri}`
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: '👤 הפרטים שלי' }).click()
  await expect(page.getByLabel('מטרה')).toHaveValue('peak_week')
  // The open form still knows 2400. If saving sent all it had loaded, the final check would find
  // 2400 in place of 2150.
  await sql`update clients set target_calories = 2150 where email = ${uri}` // the coach changes it in the meantime
  // 804 is 80,4 without its comma and must be refused as a weight, while the version with the
  // comma is stored as 80.4.
  await page.getByLabel('משקל (ק״ג)').fill('804')
  await page.getByRole('button', { name: 'שמור', exact: true }).click()
  await expect(page.getByText('משקל לא תקין')).toBeVisible()
  await page.getByLabel('משקל (ק״ג)').fill('80,4')
  // With its spaces this has seven characters, without them five. Being refused as shorter than
  // six shows that the outer spaces don't count.
  await page.getByLabel('סיסמה חדשה').fill(' 12345 ')
  await page.getByRole('button', { name: 'שמור', exact: true }).click()
  await expect(page.getByText('סיסמה קצרה מדי — לפחות 6 תווים')).toBeVisible()
  await page.getByLabel('סיסמה חדשה').fill('123456')
  // Only the update of the details fails, while the password change goes through. The message has
  // to tell the two apart, and the next press has to finish the rest.
  await page.route('**/clients/update', (route) => route.abort())
  await page.getByRole('button', { name: 'שמור', exact: true }).click()
  await expect(page.getByText(/לא נשמר: אין חיבור לשרת.* · הסיסמה כבר שונתה/)).toBeVisible()
  await page.unrouteAll()
  await page.getByRole('button', { name: 'שמור', exact: true }).click()
  await expect(page.getByRole('dialog', { name: 'הפרטים שלי' })).toBeHidden()
  expect([
    ...(await sql`select goal, target_calories::int, current_weight::float from clients where email = ${uri}`),
  ]).toEqual([{ goal: 'peak_week', target_calories: 2150, current_weight: 80.4 }])

  // The launcher must still be there after the refusal: a reload without a connection could leave
  // the trainee with no page at all.
  await page.context().setOffline(true)
  await page.getByRole('button', { name: 'עדכון האפליקציה' }).click()
  await notice(page, 'אין חיבור לאינטרנט. האפליקציה לא עודכנה')
  await expect(page.locator('#home-launcher')).toBeVisible()
})

test('a drawn clip opens from the plan inside the app, with its cues', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await page.getByRole('button', { name: 'יום א׳ — חזה ויד אחורית' }).click()
  await page.getByRole('button', { name: '▶ צפה' }).first().click()
  const demo = page.getByRole('dialog', { name: bench })
  // videoWidth stays 0 until the browser has read the clip's metadata, so 480 proves that the file
  // itself was loaded and not just that a player is shown.
  await expect(demo.locator('video')).toHaveJSProperty('videoWidth', 480)
  await expect(demo.getByText('דגשי ביצוע')).toBeVisible()
})
