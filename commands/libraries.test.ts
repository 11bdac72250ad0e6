import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { fillLibraries } from './libraries.ts'

const db = await smallWorld()
const counted = async () => (await db.sql`select count(*)::int as rows from food_items`)[0]!.rows

test('the food library is filled once, each food on its shelf; what the owner empties stays empty', async () => {
  await fillLibraries(db.sql)
  expect(await counted()).toBe(1389)
  const names = [
    'פרגית',
    'קוטג׳',
    'ביצה',
    'טופו',
    'לחם מלא',
    'שמן זית',
    'מלפפון',
    'תפוח עץ',
    'קולה',
    'יין אדום',
  ]
  const rows = await db.sql`select name, category from food_items where name = any(${names})`
  const shelves = Object.fromEntries(rows.map(({ name, category }) => [name, category]))
  expect(names.map((name) => shelves[name])).toEqual([
    ...[
      'בשרי',
      'חלבי',
      'פרווה',
      'מקור חלבון',
      'מקור פחמימה',
      'מקור שומן',
      'ירקות',
      'פירות',
      "ג'אנק פוד",
      'כללי',
    ],
  ])

  await db.sql`delete from food_items`
  await fillLibraries(db.sql)
  expect(await counted()).toBe(0)
})

test('a library that somebody has begun is left as it is', async () => {
  await db.sql`delete from private.happened`
  await db.sql`insert into food_items (name) values ('המרק של אמא')`
  await fillLibraries(db.sql)
  expect(await counted()).toBe(1)
})
