/*
 * Tests the nutrition tables and SQL functions in Postgres: who may read or write each table, and
 * how menus are saved, old avoid lists migrated, foods searched and swapped, and eaten meals
 * listed. `db.sql` prepares and inspects rows, while `db.as` runs a query as a given person. The
 * tests share one `db`, so rows left by one are there for the next; only the migration test opens
 * and closes its own database.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { migrate } from '../backend/database/migrate.ts'
import { isHarmful } from '../domain/nutrition/avoided-list.ts'
import { whoMay } from '../tests/access.ts'
import { databaseOf100, smallWorld } from '../tests/database.ts'
import { coach, trainee } from '../tests/people.ts'

const db = await smallWorld()

const everybody = 'guest trainee other-trainee coach other-coach deputy studio-coach owner'
/**
 * Spread into the two entries that everybody reads and only the owner changes.
 */
const ownersLibrary = { read: everybody, insert: 'owner', update: 'owner', delete: 'owner' }

// `server` is not among the people in `everybody`: the swap test fills food_reference_next with
// it, although that entry says 'nobody'. The deputy reads plans but not food logs.
whoMay(db, {
  food_items: { row: { name: 'אורז לבן' }, change: { calories: 130 }, ...ownersLibrary },
  recipes: { row: { name: 'שקשוקה' }, change: { prep_time: 20 }, ...ownersLibrary },
  food_reference: {
    row: { name: 'טחינה גולמית', kcal: 640 },
    change: { kcal: 645 },
    read: everybody,
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
  food_reference_next: {
    row: { load: '00000000-0000-4000-8000-000000000001', name: 'טחינה', kcal: 640 },
    change: { kcal: 645 },
    read: 'nobody',
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
  coach_foods: {
    row: { coach_email: coach, name: 'פיתה של הבית' },
    change: { unit_g: 100 },
    read: 'trainee coach deputy owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  nutrition_plans: {
    row: { client_email: trainee, plan: [] },
    change: { day_targets: { rest: 1800 } },
    read: 'trainee coach deputy owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  food_logs: {
    row: { client_email: trainee, log_date: '2026-03-01', food_name: 'ביצה' },
    change: { grams: 60 },
    read: 'trainee coach owner',
    insert: 'trainee',
    update: 'trainee',
    delete: 'trainee',
  },
})

test('a new menu and its targets are stored together, or neither of them', async () => {
  // One call carries both halves, and the rest-day target follows from the calories: 2000 gives
  // 1700. The timestamp travels as text in both directions, because a JavaScript Date would drop
  // its microseconds and no longer equal the stored value.
  const save = (who: string, calories: number, seen: string | null = null) =>
    db.as(
      who,
      async (sql) =>
        (
          await sql`select save_menu(${trainee}, ${sql.json({ plan: [{ meal: 'בוקר', items: [] }], day_targets: { rest: calories - 300 } })},
          ${sql.json({ target_calories: calories, target_fat: null })}, ${seen}::text::timestamptz)::text as at`
        )[0]!.at,
    )
  // The left join still returns the client when no plan exists, so the calories can be checked
  // either way.
  const stored = async () =>
    (
      await db.sql`select target_calories::int as calories, day_targets, archive
        from clients left join nutrition_plans on client_email = email where email = ${trainee}`
    )[0]
  const first = await save(coach, 2000)
  expect(await stored()).toEqual({ calories: 2000, day_targets: { rest: 1700 }, archive: [] })
  // Once a plan exists, a save that names no earlier version, or an outdated one, returns null
  // instead of raising an error.
  expect(await save(coach, 1900)).toBeNull()
  expect(await save(coach, 1900, '2026-01-01')).toBeNull()
  // Even the current timestamp does not let the trainee save; the calories must still be 2000
  // afterwards.
  await expect(save(trainee, 1900, first)).resolves.toBeNull()
  expect((await stored())!.calories).toBe(2000)
  await db.sql`update nutrition_plans set avoid = '{אגוזים}'`
  // Reads the timestamp again, so the save names the row as it stands after the update of `avoid`.
  // The save must then leave that list alone.
  await save(coach, 1900, (await db.sql`select updated_at::text as at from nutrition_plans`)[0]!.at)
  expect(await stored()).toEqual({ calories: 1900, day_targets: { rest: 1600 }, archive: [] })
  expect(await db.sql`select avoid from nutrition_plans`).toEqual([{ avoid: ['אגוזים'] }])
  await db.sql`delete from nutrition_plans`
})

test('avoided foods of version 1.0.0 stay out of AI menus', async () => {
  const { sql, close } = await databaseOf100()
  const before = ['אגוזים חוץ משקדים', 'חלב', 'קוטג׳', 'דגים (חוץ מטונה)', 'ביצים (רגישות)']
  // 'חלב' becomes 'חלב (אולי אלרגיה)', while 'ביצים (רגישות)' already carries a mark and stays as
  // it is. The next line ties these texts to the app's own rule.
  const after = before.map((entry) => (entry.endsWith('(רגישות)') ? entry : `${entry} (אולי אלרגיה)`))
  expect(after.every(isHarmful)).toBe(true)
  await sql`update nutrition_plans set avoid = ${before}`
  await sql`update pending_changes set avoid = ${before} where kind = 'nutrition_plan'`
  // The union merges equal lists, so a single row in the result means both tables hold the same
  // one.
  const stored = () => sql`
    select avoid from nutrition_plans union select avoid from pending_changes where kind = 'nutrition_plan'`
  await migrate(sql, { forward: true })
  expect([...(await stored())]).toEqual([{ avoid: after }])
  // A second run must not add the mark twice.
  await migrate(sql, { forward: true })
  expect([...(await stored())]).toEqual([{ avoid: after }])
  await close()
})

test('a search lists the foods with most of its words first, and plainer foods before others', async () => {
  const names = ['אורז לבן מבושל', 'אורז', 'חזה עוף עם אורז', 'עוף', 'Rice 5%', 'Rice_mix', 'מלפפון']
  await db.sql`insert into food_reference ${db.sql(names.map((name) => ({ name, kcal: 100 })))}`
  // In the first case 'חזה עוף עם אורז' matches both words and leads; the others match one and go
  // from short to long. Signs that LIKE treats as wildcards count as plain text: '%%' finds
  // nothing instead of everything.
  const cases: [string | null, string[]][] = [
    ['אורז, עוף!', ['חזה עוף עם אורז', 'עוף', 'אורז', 'אורז לבן מבושל']],
    ['כמה יש ב(אורז)\nלבן?', ['אורז לבן מבושל', 'אורז', 'חזה עוף עם אורז']],
    ['RICE rice', ['Rice 5%', 'Rice_mix']],
    ['5%', ['Rice 5%']],
    ['e_m', ['Rice_mix']],
    ['%%', []],
    ['א \\ ?', []],
    [null, []],
  ]
  for (const [question, found] of cases) {
    const rows = await db.as('guest', (sql) => sql`select name from search_food(${question})`)
    expect(
      rows.map((row) => row.name),
      `${question}`,
    ).toEqual(found)
  }
  // Four foods match these words, as in the first case above, so the second argument cuts the list
  // to two.
  expect(await db.as('server', (sql) => sql`select name, hits from search_food('אורז עוף', 2)`)).toEqual([
    { name: 'חזה עוף עם אורז', hits: 2 },
    { name: 'עוף', hits: 1 },
  ])
})

test('a new edition of the national foods replaces the old one at once, and an empty one is refused', async () => {
  const swap = (load: string) =>
    db.as('server', async (sql) => (await sql`select swap_food_reference(${load}) as foods`)[0]!.foods)
  const load = async (...names: string[]) => {
    const id = randomUUID()
    await db.as(
      'server',
      (sql) =>
        sql`insert into food_reference_next ${sql(names.map((name) => ({ load: id, name, kcal: 1 })))}`,
    )
    return id
  }
  const stored = async () =>
    (await db.sql`select name from food_reference order by name`).map(({ name }) => name)
  const before = await stored()
  const inProgress = await load('חצי') // a swap must leave the rows of other loads
  // No rows were loaded under this new id, so the swap must fail and keep the present foods.
  await expect(swap(randomUUID())).rejects.toThrow('the old ones stay')
  expect(await stored()).toEqual(before)
  const [one, other] = [await load('א', 'ב'), await load('ג', 'ד')]
  // Both swaps run at once and each reports its two foods. Either may finish last, but the table
  // must hold one whole edition, not a mix such as 'א' with 'ג'.
  expect(await Promise.all([swap(one), swap(other)])).toEqual([2, 2])
  expect([
    ['א', 'ב'],
    ['ג', 'ד'],
  ]).toContainEqual(await stored())
  expect(await db.sql`select load from food_reference_next`).toContainEqual({ load: inProgress })
})

test('whole words are found before parts of words, also with a Hebrew prefix letter', async () => {
  const names = ['חלבה', 'חלב 3% שומן, בקרטון', 'פיצה', 'ביצה קשה', 'חביתה']
  await db.sql`insert into food_reference ${db.sql(names.map((name) => ({ name, kcal: 100 })))}`
  const found = async (question: string) => {
    const rows = await db.as('guest', (sql) => sql`select name, hits from search_food(${question})`)
    return rows.map(({ name, hits }) => `${name} ${hits}`)
  }
  // 'חלבה' is shorter but holds the word only as a part, so it comes second.
  expect(await found('חלב')).toEqual(['חלב 3% שומן, בקרטון 1', 'חלבה 1'])
  // Without its prefix letter, 'בביצה' is the whole word 'ביצה'.
  expect(await found('כמה קלוריות בביצה?')).toEqual(['ביצה קשה 1'])
})

test('own_eaten_meals returns only the caller’s own meals from the menu, once a day each', async () => {
  const eaten = (client_email: string, ago: number, meal_type: string) =>
    db.sql`insert into food_logs (client_email, log_date, meal_type)
      values (${client_email}, current_date - ${ago}::int, ${meal_type})`
  // Only the first `plan__` is cut off, so 'plan__plan__ ערב' comes back as 'plan__ ערב'. Meals
  // without that prefix are left out.
  for (const meal of ['plan__בוקר', 'plan__בוקר', 'plan__plan__ ערב', 'מים', 'צהריים'])
    await eaten(trainee, 1, meal)
  await eaten(trainee, 2, 'מים')
  await eaten(trainee, 500, 'plan__בוקר')
  await eaten(coach, 1, 'plan__של המאמן')
  const days = (who: string) => db.as(who, (sql) => sql`select meals from own_eaten_meals()`)
  // One row is expected: the day with only 'מים' and the day 500 days back give none.
  expect([...(await days(trainee))]).toEqual([{ meals: expect.arrayContaining(['בוקר', 'plan__ ערב']) }])
  expect([...(await days(coach))]).toEqual([{ meals: ['של המאמן'] }])
})
