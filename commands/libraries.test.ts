/*
 * Fills the libraries of one database that all the tests share, so their order matters. The first
 * test fills both libraries and then empties the foods, the second starts from that empty table,
 * and the third reads the exercises that the first left behind.
 */
import { expect, test } from 'vitest'
import { MUSCLES } from '../domain/training/plan.ts'
import { smallWorld } from '../tests/database.ts'
import { fillLibraries } from './libraries.ts'

const db = await smallWorld()
/**
 * The cast matters: the driver returns a plain `count` as a string, which would never equal 0 or 1
 * in `toBe`.
 */
const counted = async () => (await db.sql`select count(*)::int as rows from food_items`)[0]!.rows

test('the food library is filled once, with a category for each food, and stays empty if the owner empties it', async () => {
  await fillLibraries(db.sql)
  const names = [
    'פרגית לפני בישול',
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
  // The query returns rows in no fixed order, so the categories are looked up by name. A food
  // missing from the library shows up as `undefined`.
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

test('a library that already has entries is not filled', async () => {
  // Forgets the earlier fill. Otherwise `fillOnce` would stop at its mark, and its check for
  // existing rows would go untested.
  await db.sql`delete from private.happened`
  await db.sql`insert into food_items (name) values ('המרק של אמא')`
  await fillLibraries(db.sql)
  expect(await counted()).toBe(1)
})

test('the exercise library uses the same terms as the owner’s console', async () => {
  await fillLibraries(db.sql)
  const words = async (column: string) => {
    const rows = await db.sql`select distinct ${db.sql(column)} as word from exercises`
    return rows.map(({ word }) => word).sort()
  }
  // The console has no group for these three.
  const strange = ['מקרבים', 'פול באדי', 'צוואר']
  expect(await words('muscle_group')).toEqual([...MUSCLES, ...strange].sort())
  expect(await words('difficulty')).toEqual(['ביניים', 'מתחיל', 'מתקדם'])
  const rows = await db.sql`
    select name, muscle_group, sub_muscle_group, secondary_muscles, equipment, compound from exercises
    where name in ('סומו דדפליט', 'עליות מתח Chin Up', 'פייס פול בכבל') order by name`
  // `Object.values` follows the order of the selected columns.
  expect(rows.map((row) => Object.values(row))).toEqual([
    ['סומו דדפליט', 'המסטרינג', null, ['ישבן', 'מקרבים'], 'בר / מוט', true],
    ['עליות מתח Chin Up', 'גב', 'רוחב גב', ['יד קדמית'], 'משקל גוף', true],
    ['פייס פול בכבל', 'כתפיים', 'כתף אחורית', null, 'כבל', false],
  ])
})
