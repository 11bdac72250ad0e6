/** The food library and the exercise library, which are separate pages. */
import type { Route } from '@playwright/test'
import { appears, expect, loseAnswer, test } from './road.ts'

test('a food taken from the library is logged once, with the values at the time of the press', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תפריט', exact: true }).click()
  await page.getByRole('link', { name: 'מאגר מזון' }).click()
  // An English word has to find a food that is listed under its Hebrew name.
  await page.getByRole('searchbox').fill('basmati')
  await page.getByRole('button', { name: 'אורז בסמטי מבושל' }).click()
  const amount = page.getByLabel('כמות:')
  const add = page.getByRole('button', { name: 'הוסף ליומן' })

  await amount.fill('-5')
  await add.click()
  await expect(page.getByText('הכנס כמות')).toBeVisible()

  await page.getByLabel('ארוחה').selectOption('ארוחת ערב')
  // A decimal comma has to be understood: 82,5 is logged as 82.5 grams, not as 825 or 82.
  await amount.fill('82,5')
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await add.click()
  await expect(page.getByText('שגיאה')).toBeVisible()
  mend()
  // Holds the second request just long enough to change the field to 300. The row must still say
  // 82.5 grams and 101 calories, so the values are fixed at the press and not read when the answer
  // comes.
  const typeOn = async (route: Route) => {
    await amount.fill('300') // typed while the answer is on its way
    await route.fallback()
  }
  await page.route('**/rest/v1/transaction', typeOn, { times: 1 })
  const added = appears(page.locator('body'), '✓ נוסף!')
  await add.click()
  await added
  // Two presses, of which the first lost its answer, must leave one row for this meal.
  const logged = await sql`
    select food_name, grams::float8, calories::float8, carbs::float8, meal_type from food_logs
    where client_email = 'uri@example.test' and meal_type = 'ארוחת ערב'`
  expect(logged).toEqual([
    { food_name: 'אורז בסמטי מבושל', grams: 82.5, calories: 101, carbs: 20.8, meal_type: 'ארוחת ערב' },
  ])

  // The amount is corrected after a lost answer: the person learns that the first one is logged.
  const hear = await loseAnswer(page, 'rest/v1/transaction')
  await add.click()
  await expect(page.getByText('שגיאה')).toBeVisible()
  hear()
  // Now the amount differs from that of the unanswered press, so this isn't a plain repetition.
  // The page has to tell that the earlier press was saved, instead of silently dropping or
  // replacing it.
  await amount.fill('200')
  await add.click()
  await expect(page.getByText('הלחיצה הקודמת נשמרה')).toBeVisible()
})

test('a coach looks up an exercise and returns to the panel, and a visitor has to sign in first', async ({
  panel,
  page,
}) => {
  await panel.getByRole('button', { name: 'ניהול', exact: true }).click()
  await panel.getByRole('menuitem', { name: 'תרגילים' }).click()
  await panel.getByRole('radio', { name: 'ידיים' }).click()
  await panel.getByRole('radio', { name: 'אמות' }).click()
  await panel.locator('.exercise-card').first().click()
  // The duration is NaN until the film's metadata has loaded, and NaN is never greater than 1.
  // Polling therefore waits for a film that can really be played.
  const length = () => panel.locator('video').evaluate((video: HTMLVideoElement) => video.duration)
  await expect.poll(length).toBeGreaterThan(1)
  await expect(panel.getByRole('heading', { name: '📋 דגשי ביצוע' })).toBeVisible()
  await panel.keyboard.press('Escape')

  // The connection goes before another muscle group is chosen, so its pictures can't be fetched.
  // Once it is back, they have to replace the placeholders without a reload.
  await panel.context().setOffline(true)
  await panel.getByRole('radio', { name: 'רגליים' }).click()
  await expect(panel.getByText('🏋️').first()).toBeVisible() // in place of pictures that can't load
  await panel.context().setOffline(false)
  await expect(panel.getByText('🏋️')).toHaveCount(0)

  await panel.getByRole('link', { name: '✕ סגור' }).click()
  await expect(panel).toHaveURL('/coach/')

  // This page has no session, unlike the coach's panel, so the same library sends it to the
  // sign-in form.
  await page.goto('/exercises/')
  await page.waitForURL('/login/')
})
