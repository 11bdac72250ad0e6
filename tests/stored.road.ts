/** Checks in the database what small presses store, because the screen would look the same if it were wrong. */
import { currentDay } from '../domain/calendar.ts'
import { appears, expect, loseAnswer, notice, openTrainee, test, unfold } from './road.ts'

const hila = 'hila@example.test'

test('an account that could not be deleted keeps everything, also on the device, and a deleted one is gone', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  const uri = 'uri@example.test'
  const kept = () => page.evaluate(() => localStorage.getItem('draft'))
  await page.goto('/dashboard/')
  // Stands for anything that the app keeps on the device. It has to survive a failed deletion and
  // vanish with a successful one.
  await page.evaluate(() => localStorage.setItem('draft', 'היום היה קשה'))

  await page.getByRole('button', { name: 'מחיקת החשבון שלי' }).click()
  const sheet = page.getByRole('dialog', { name: 'מחיקת החשבון שלך' })
  const confirm = sheet.getByRole('button', { name: 'מחק לצמיתות' })
  await expect(confirm).toBeDisabled()
  // The trigger makes the database refuse to delete a row of clients, so the deletion fails on the
  // server. It goes through unsafe because a tagged query takes a single statement, and these are
  // two.
  await sql.unsafe(`
    create function refuse() returns trigger language plpgsql as $$ begin raise exception 'לא עכשיו'; end $$;
    create trigger refuse before delete on clients for each row execute function refuse()`)
  await sheet.getByLabel('אישור המחיקה').fill('מחק')
  await confirm.click()
  await expect(sheet).toContainText('המחיקה נכשלה')
  // The failure must not be accompanied by the message of success.
  await expect(page.getByText('החשבון נמחק')).toHaveCount(0)
  expect(await kept()).toBe('היום היה קשה')
  expect(await sql`select from workout_logs where client_email = ${uri}`).not.toHaveLength(0)

  // Dropping the function with cascade removes the trigger that uses it too, so the next attempt
  // can succeed.
  await sql`drop function refuse cascade`
  // Now the deletion goes through but its answer is lost. The sheet is still open with the word
  // typed, so a single press has to end at the message that the account is gone.
  await loseAnswer(page, 'functions/v1/admin')
  await confirm.click()
  await page.getByRole('dialog').filter({ hasText: 'החשבון נמחק' }).getByRole('button').click()
  await page.waitForURL('/login/')
  expect(await kept()).toBeNull()
  // Three counts in one row. The casts matter: the driver returns a bigint count as a string,
  // which would not equal the number 0 below.
  const [left] = await sql`
    select (select count(*)::int from clients where email = ${uri}) as rows,
      (select count(*)::int from workout_logs where client_email = ${uri}) as logs,
      (select count(*)::int from identity.accounts where email = ${uri}) as accounts`
  expect(left).toEqual({ rows: 0, logs: 0, accounts: 0 })
})

test('a coach’s own food is stored with each value in its field, and a menu uses them', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'בן רביבו')
  const menu = panel.locator('#menu')
  await unfold(panel, 'תפריט תזונה')
  await menu.getByRole('button', { name: 'הוסף ארוחה' }).first().click()
  await menu.getByRole('button', { name: 'עוד לתפריט' }).click()
  await panel.getByRole('menuitem', { name: 'מוצר למאגר שלי' }).click()
  const form = panel.getByRole('dialog', { name: 'מוצר חדש למאגר שלי' })
  // The values all differ, so two swapped fields would be noticed. The comma in '3,5' is a decimal
  // comma and must be stored as 3.5, not as 35 or 3.
  const typed = {
    'שם המוצר': 'קציצות של סבתא',
    קלוריות: '250',
    חלבון: '20',
    פחמימה: '3,5',
    שומן: '17',
    'משקל יחידה': '40',
  }
  for (const [label, text] of Object.entries(typed))
    await form.getByRole('textbox', { name: label }).fill(text)
  await form.getByRole('button', { name: 'הוסף למאגר' }).click()
  await notice(panel, 'נוסף למאגר שלך ✓')
  const values = { calories: 250, protein: 20, carbs: 3.5, fat: 17 }
  // The casts give plain numbers to compare with, whatever numeric type the columns have.
  const [food] = await sql`select calories::float, protein::float, carbs::float, fat::float, unit_g::float
    from coach_foods where coach_email = 'roni@example.test' and name = 'קציצות של סבתא'`
  expect(food).toEqual({ ...values, unit_g: 40 })
  await panel.keyboard.press('Escape')

  // Watching starts before the typing, because the mark may come and go while the keys are still
  // being pressed. It is awaited only afterwards.
  const saved = appears(menu, '✓ נשמר')
  await menu.getByLabel('שם ארוחה').focus()
  // Only the first field is focused by hand. Enter has to lead from the meal's name to the food
  // and from there to the grams, or the texts would land in the wrong fields.
  for (const text of ['ערב', 'קציצות של סבתא', '200']) {
    await panel.keyboard.type(text)
    await panel.keyboard.press('Enter')
  }
  await saved
  const stored = () =>
    sql`select plan->0->'items'->0 as item from nutrition_plans where client_email = 'ben@example.test'`
  // The food's values are per 100 g and 200 g were typed, so each is doubled: 250 becomes 500, 20
  // becomes 40, 3.5 becomes 7 and 17 becomes 34.
  const item = { calories: 500, protein: 40, carbs: 7, fat: 34 }
  await expect.poll(stored).toMatchObject([{ item }]) // a slow typist's menu is saved more than once
})

test('a target, a weekday, a period and each glass of water are stored as they were pressed', async ({
  panel,
  pageOf,
  sql,
}) => {
  const stored = async () =>
    (
      await sql`select cardio_daily_min as cardio, checkin_day as day, period_active as period
        from clients where email = ${hila}`
    )[0]
  await openTrainee(panel, 'הילה נחום')
  await unfold(panel, 'אירובי ויומן שנה')
  const target = panel.getByLabel('יעד אירובי יומי')
  await target.fill('35')
  await target.press('Enter')
  await notice(panel, 'יעד אירובי: 35 דקות ליום')
  await unfold(panel, 'פרופיל ומנוי')
  await unfold(panel, 'יום עדכון שבועי')
  await panel.getByLabel('יום עדכון שבועי').selectOption('כל יום ראשון')
  await notice(panel, '✓ תזכורת כל יום ראשון')
  // Sunday is stored as 0. Code that takes 0 for "no day" would store null here, which is what
  // switching the reminder off does below.
  expect(await stored()).toMatchObject({ cardio: 35, day: 0 })
  // An emptied field cancels the target. It must become null and not 0.
  await target.fill('')
  await target.press('Enter')
  await notice(panel, 'האירובי בוטל למתאמן הזה')
  await panel.getByLabel('יום עדכון שבועי').selectOption('בלי תזכורת אוטומטית')
  await notice(panel, 'התזכורת האוטומטית כובתה')
  expect(await stored()).toMatchObject({ cardio: null, day: null })

  // Sets a known start, so that the press on the button really changes the row.
  await sql`update clients set period_active = false where email = ${hila}`
  const page = await pageOf('peak-week')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'מדידות' }).first().click()
  const period = page.locator('#period-card')
  await period.getByRole('button', { name: 'התחיל' }).click()
  await notice(page, 'מחזור סומן כפעיל')
  expect(await stored()).toMatchObject({ period: true })
  await period.getByRole('button', { name: 'הסתיים' }).click()
  await notice(page, 'מחזור סומן כהסתיים')
  expect(await stored()).toMatchObject({ period: false })

  // Ordering by id gives the portions in the order in which they were stored, so the lists below
  // also show which one was undone.
  const drunk = async () =>
    (
      await sql`select grams::int from food_logs
        where client_email = ${hila} and meal_type = 'מים' and log_date = ${currentDay()} order by id`
    ).map(({ grams }) => grams)
  // The example may already hold water for today, so the expectations build on what is there.
  const before = await drunk()
  const water = page.locator('#water-card')
  // The presses follow each other without waiting for a save. Two equal glasses must give two
  // rows, not one.
  for (const portion of ['כוס', 'כוס', 'בקבוק גדול'])
    await water.getByRole('button', { name: portion }).click()
  await expect.poll(drunk).toEqual([...before, 150, 150, 1500])
  await water.getByRole('button', { name: 'בטל הוספה אחרונה' }).click()
  // Undo takes back only the last portion, the bottle of 1500, and leaves both glasses.
  await expect.poll(drunk).toEqual([...before, 150, 150])
})
