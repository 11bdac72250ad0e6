/** A coach builds training plans with his hands, on a phone and on a desk. */
import { expect, type Locator, type Page, test } from '@playwright/test'
import postgres, { type Sql } from 'postgres'
import { openAs } from './sign-in.ts'
import { startTown, type Town } from './town.ts'

let town: Town
let sql: Sql

test.beforeAll(async () => {
  town = await startTown()
  sql = postgres(town.settings.databaseUrl, { max: 2, onnotice: () => {} })
  await sql`insert into coach_exercises ${sql({ coach_email: 'roni@example.test', name: 'לחיצת חזה בטיטאן', video_url: `${town.url}/storage/v1/object/public/coach-assets/press.mp4` })}`
  await addTrainees(['ניר שדה', 'גילי ארד', 'רז ים', 'טליה נוף'])
})
test.afterAll(async () => {
  await sql?.end()
  await town?.stop()
})

const addTrainees = (names: string[]) =>
  sql`insert into clients ${sql(
    names.map((name, i) => ({
      email: `plan-${i}@example.test`,
      name,
      coach_email: 'roni@example.test',
      coaching_start: '2026-01-01',
      coaching_end: '2099-01-01',
    })),
  )}`

async function openTrainee(page: Page, name: string) {
  const bar = page.getByRole('navigation', { name: 'ניווט', exact: true })
  if (await bar.isVisible()) await bar.getByRole('button', { name: 'מתאמנים' }).click()
  await page.getByRole('button', { name, exact: true }).click()
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible()
  await expect(editor(page).getByRole('heading', { name: 'תוכנית אימונים' })).toBeVisible()
}

const editor = (page: Page) => page.locator('#training')
const notice = (page: Page, text: string) => expect(page.locator('.toasts')).toContainText(text)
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

const screens = [
  {
    name: 'a phone',
    width: 390,
    height: 844,
    isMobile: true,
    hasTouch: true,
    people: ['ניר שדה', 'גילי ארד'],
  },
  {
    name: 'a desk',
    width: 1280,
    height: 800,
    isMobile: false,
    hasTouch: false,
    people: ['רז ים', 'טליה נוף'],
  },
] as const

for (const { name, width, height, isMobile, hasTouch, people } of screens) {
  const [first, second] = people
  test.describe(`on ${name}`, () => {
    test.use({ viewport: { width, height }, isMobile, hasTouch })

    test('a plan of three days is built, found again as it was, archived and brought back', async ({
      page,
    }) => {
      await openAs(page, town, 'senior', '/coach/')
      await openTrainee(page, first)
      await press(editor(page), 'הוסף יום')
      await page.keyboard.type('יום א׳ — חזה')
      const chest = editor(page).locator('.day').first()

      // Enter goes on from field to field, as in a sheet, and to the next exercise.
      const bench = chest.getByRole('article').first()
      await page.keyboard.press('Enter')
      await page.keyboard.press('Enter')
      await page.keyboard.type('לחיצת חזה עם מוט')
      await page.keyboard.press('Enter')
      await page.keyboard.type('20')
      await page.keyboard.press('Enter')
      await page.keyboard.type('15')
      await expect(bench.getByLabel('סט 1: משקל מומלץ')).toHaveValue('20')
      await expect(bench.getByLabel('סט 1: חזרות מ')).toHaveValue('15')

      await press(chest, 'חזה')
      await bench.getByLabel('סט 4: משקל מומלץ').click()
      await page.keyboard.type('150')
      await press(bench, 'הוסף סט')
      await expect(bench.getByLabel('סט 5: משקל מומלץ')).toHaveValue('150')

      const fly = await addExercise(chest, 'פרפר במכונה')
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
      await notice(page, 'מקסימום 3 תרגילים')
      await press(plank, 'הסר תרגיל')
      await expect(chest.getByText('סופר-סט', { exact: false })).toBeVisible()
      await page.getByRole('button', { name: 'בטל', exact: true }).click()
      await expect(chest.getByText('טריפל-סט')).toBeVisible()

      await press(bench, 'הדגמה')
      await page.getByRole('dialog').getByRole('button', { name: 'לחיצת חזה בטיטאן' }).click()
      await expect(bench.getByRole('button', { name: '🎬 הדגמה ✓' })).toBeVisible()

      await press(chest, 'העתק אימון')
      await press(editor(page), 'הדבק — יום א׳ — חזה')
      await press(editor(page), 'הוסף יום')
      await page.keyboard.type('יום ג׳')
      const built = await written(page)
      expect(built).toHaveLength(3)

      await press(editor(page), 'שמור תוכנית')
      await notice(page, 'תוכנית נשמרה ✓')
      await page.reload()
      await expect(editor(page).locator('.day')).toHaveCount(3)
      expect(await written(page)).toEqual(built)

      await press(editor(page), 'ארכב תוכנית נוכחית')
      await expect(page.getByRole('dialog').getByRole('textbox')).toHaveValue('בלוק 1')
      await page.keyboard.press('Enter')
      await notice(page, 'התוכנית הועברה לארכיון ✓')
      await expect(editor(page)).toContainText('אין ימים עדיין')
      await press(editor(page), 'שחזר לפעיל')
      await notice(page, 'הבלוק שוחזר לתוכנית הפעילה ✓')
      expect(await written(page)).toEqual(built)

      await press(day(page, 'יום א׳ — חזה'), 'העתק אימון')
      await openTrainee(page, second)
      await press(editor(page), 'הדבק — יום א׳ — חזה')
      await press(editor(page), 'שמור תוכנית')
      await notice(page, 'תוכנית נשמרה ✓')
      const [row] = await sql`
        select plan from training_plans join clients on email = client_email where name = ${second}`
      expect(row!.plan.active).toMatchObject([{ day: 'יום א׳ — חזה (עותק)', exercises: { length: 4 } }])
    })
  })
}

test('a plan that could not be read is not wiped by a save', async ({ page }) => {
  await openAs(page, town, 'senior', '/coach/')
  await page.route(/training_plans/, (route) => route.abort())
  await page.getByRole('button', { name: 'אורי כהן', exact: true }).click()
  await expect(editor(page)).toContainText('התוכנית לא נטענה')
  await expect(editor(page).getByRole('button', { name: 'שמור תוכנית' })).toBeHidden()
  await page.unroute(/training_plans/)
  await press(editor(page), 'נסה שוב')
  await expect(editor(page).locator('.day')).toHaveCount(3)
})

test('a deputy proposes, and the plan itself stays', async ({ page }) => {
  const planOf = async () =>
    (await sql`select plan::text from training_plans where client_email = 'uri@example.test'`)[0]!.plan
  const before = await planOf()
  await openAs(page, town, 'deputy', '/coach/')
  await openTrainee(page, 'אורי כהן')
  await editor(page).getByLabel('סט 1: משקל מומלץ').first().fill('42,5')
  await press(editor(page), 'שמור תוכנית')
  await notice(page, 'ההצעה נשלחה לאישור המאמן הבכיר ✓')
  expect(await planOf()).toBe(before)
  const [change] = await sql`
    select summary, payload->'active'->0->'exercises'->0->'sets'->0->'recommended_kg' as kilos
    from pending_changes where client_email = 'uri@example.test' order by id desc limit 1`
  expect(change).toEqual({ summary: '3 ימי אימון · אורי כהן', kilos: 42.5 })
})

test('a key press in a plan of 7 days with 10 exercises each stays within one frame', async ({ page }) => {
  await sql`
    update training_plans set plan = (
      select jsonb_agg(jsonb_build_object('day', 'יום ' || day, 'exercises', exercises))
      from generate_series(1, 7) day, lateral (
        select jsonb_agg(jsonb_build_object('name', 'לחיצת חזה ' || place, 'sets', '4x8-12')) as exercises
        from generate_series(1, 10) place) e)
    where client_email = 'noam@example.test'`
  await openAs(page, town, 'senior', '/coach/')
  await openTrainee(page, 'נועם פרץ')
  await expect(editor(page).getByRole('article')).toHaveCount(70)
  const field = editor(page).getByLabel('סט 3: משקל מומלץ').nth(35)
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
