/** A coach builds training plans with his hands, on a phone and on a desk. */
import type { Locator, Page } from '@playwright/test'
import { expect, notice, openTrainee, test } from './road.ts'

const editor = (page: Page) => page.locator('#training')
const day = (page: Page, title: string) => editor(page).getByRole('region', { name: title, exact: true })
const press = (place: Locator, name: string) => place.getByRole('button', { name }).first().click()

async function addExercise(place: Locator, name: string): Promise<Locator> {
  const exercises = place.getByRole('article')
  const added = exercises.nth(await exercises.count())
  await press(place, 'הוסף תרגיל')
  await place.page().keyboard.type(name)
  return added
}

/** Everything that the editor's fields say, day by day. */
const written = (page: Page) =>
  editor(page)
    .locator('.day')
    .evaluateAll((days) =>
      days.map((place) =>
        [...place.querySelectorAll<HTMLInputElement>('input, select, textarea')].map(({ value }) => value),
      ),
    )

const screens = {
  phone: { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true },
  desk: { viewport: { width: 1280, height: 800 } },
}

for (const [name, screen] of Object.entries(screens)) {
  test.describe(`on a ${name}`, () => {
    test.use(screen)

    test('a plan of three days is built, found again as it was, archived and brought back', async ({
      panel,
      sql,
    }) => {
      await openTrainee(panel, 'בן רביבו')
      await press(editor(panel), 'הוסף יום')
      await panel.keyboard.type('יום א׳ — חזה')
      const chest = editor(panel).locator('.day').first()

      // Enter goes on from field to field, as in a sheet, and to the next exercise.
      const bench = chest.getByRole('article').first()
      await panel.keyboard.press('Enter')
      await panel.keyboard.press('Enter')
      await panel.keyboard.type('לחיצת חזה בשכיבה עם מוט')
      await panel.keyboard.press('Enter')
      await panel.keyboard.type('20')
      await panel.keyboard.press('Enter')
      await panel.keyboard.type('15')
      await expect(bench.getByLabel('סט 1: משקל מומלץ')).toHaveValue('20')
      await expect(bench.getByLabel('סט 1: חזרות מ')).toHaveValue('15')

      await press(chest, 'חזה')
      await bench.getByLabel('סט 4: משקל מומלץ').click()
      await panel.keyboard.type('150')
      await press(bench, 'הוסף סט')
      await expect(bench.getByLabel('סט 5: משקל מומלץ')).toHaveValue('150')

      const fly = await addExercise(chest, 'פרפר חזה במכונה (פק דק)')
      await fly.getByLabel('סט 3: סוג').selectOption('דרופ')
      await expect(fly.getByLabel('סט 2.5: סוג')).toHaveValue('drop')
      const plank = await addExercise(chest, 'פלאנק על המרפקים')
      await plank.getByLabel('סט 1: סוג').selectOption('זמן')
      await expect(plank.getByLabel('סט 1: שניות עבודה')).toHaveValue('60')

      await press(bench, 'חבר לתרגיל הבא')
      await press(fly, 'חבר לתרגיל הבא')
      await expect(chest.getByText('טריפל-סט')).toBeVisible()
      await addExercise(chest, 'מקבילים')
      await press(plank, 'חבר לתרגיל הבא')
      await notice(panel, 'מקסימום 3 תרגילים')
      await press(plank, 'הסר תרגיל')
      await expect(chest.getByText('סופר-סט', { exact: false })).toBeVisible()
      await panel.getByRole('button', { name: 'בטל', exact: true }).click()
      await expect(chest.getByText('טריפל-סט')).toBeVisible()

      await press(bench, 'הדגמה')
      await panel.getByRole('dialog').getByRole('button', { name: 'היפ טראסט עם מוט' }).click()
      await expect(bench.getByRole('button', { name: '🎬 הדגמה ✓' })).toBeVisible()

      await press(chest, 'העתק אימון')
      await press(editor(panel), 'הדבק — יום א׳ — חזה')
      await press(editor(panel), 'הוסף יום')
      await panel.keyboard.type('יום ג׳')
      const built = await written(panel)
      expect(built).toHaveLength(3)

      await press(editor(panel), 'שמור תוכנית')
      await notice(panel, 'תוכנית נשמרה ✓')
      await panel.reload()
      await expect(editor(panel).locator('.day')).toHaveCount(3)
      expect(await written(panel)).toEqual(built)

      await press(editor(panel), 'ארכב תוכנית נוכחית')
      await expect(panel.getByRole('dialog').getByRole('textbox')).toHaveValue('בלוק 1')
      await panel.keyboard.press('Enter')
      await notice(panel, 'התוכנית הועברה לארכיון ✓')
      await expect(editor(panel)).toContainText('אין ימים עדיין')
      await press(editor(panel), 'שחזר לפעיל')
      await notice(panel, 'הבלוק שוחזר לתוכנית הפעילה ✓')
      expect(await written(panel)).toEqual(built)

      await press(day(panel, 'יום א׳ — חזה'), 'העתק אימון')
      await openTrainee(panel, 'ליאת ממן')
      await press(editor(panel), 'הדבק — יום א׳ — חזה')
      await press(editor(panel), 'שמור תוכנית')
      await notice(panel, 'תוכנית נשמרה ✓')
      const [row] = await sql`
        select plan from training_plans join clients on email = client_email where name = 'ליאת ממן'`
      expect(row!.plan.active).toMatchObject([{ day: 'יום א׳ — חזה (עותק)', exercises: { length: 4 } }])
    })
  })
}

test('a plan that could not be read is not wiped by a save', async ({ panel }) => {
  await panel.route(/training_plans/, (route) => route.abort())
  await panel.getByRole('button', { name: 'אורי כהן', exact: true }).click()
  await expect(editor(panel)).toContainText('התוכנית לא נטענה')
  await expect(editor(panel).getByRole('button', { name: 'שמור תוכנית' })).toBeHidden()
  await panel.unroute(/training_plans/)
  await press(editor(panel), 'נסה שוב')
  await expect(editor(panel).locator('.day')).toHaveCount(3)
})

test('a deputy proposes, and the plan itself stays', async ({ panelOf, sql }) => {
  const planOf = async () =>
    (await sql`select plan::text from training_plans where client_email = 'uri@example.test'`)[0]!.plan
  const before = await planOf()
  const panel = await panelOf('deputy')
  await openTrainee(panel, 'אורי כהן')
  await editor(panel).getByLabel('סט 1: משקל מומלץ').first().fill('42,5')
  await press(editor(panel), 'שמור תוכנית')
  await notice(panel, 'ההצעה נשלחה לאישור המאמן הבכיר ✓')
  expect(await planOf()).toBe(before)
  const [change] = await sql`
    select summary, payload->'active'->0->'exercises'->0->'sets'->0->'recommended_kg' as kilos
    from pending_changes where client_email = 'uri@example.test' order by id desc limit 1`
  expect(change).toEqual({ summary: '3 ימי אימון · אורי כהן', kilos: 42.5 })
})

test('a key press in a plan of 7 days with 10 exercises each stays within one frame', async ({
  panel,
  sql,
}) => {
  await sql`
    update training_plans set plan = (
      select jsonb_agg(jsonb_build_object('day', 'יום ' || day, 'exercises', exercises))
      from generate_series(1, 7) day, lateral (
        select jsonb_agg(jsonb_build_object('name', 'לחיצת חזה ' || place, 'sets', '4x8-12')) as exercises
        from generate_series(1, 10) place) e)
    where client_email = 'noam@example.test'`
  await openTrainee(panel, 'נועם פרץ')
  await expect(editor(panel).getByRole('article')).toHaveCount(70)
  const field = editor(panel).getByLabel('סט 3: משקל מומלץ').nth(35)
  await field.click()
  const milliseconds = await field.evaluate((input: HTMLInputElement) =>
    Array.from({ length: 21 }, (_, i) => {
      const start = performance.now()
      input.value = String(i)
      input.dispatchEvent(new InputEvent('input', { bubbles: true }))
      document.body.getBoundingClientRect()
      return performance.now() - start
    }).sort((a, b) => a - b),
  )
  expect(milliseconds[10]).toBeLessThan(16)
})
