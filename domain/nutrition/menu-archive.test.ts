/*
 * Checks that restoring swaps the current menu with an archived one, and that the list's counts
 * are right. `full` holds ten menus, the most that the archive keeps, and `now` is passed in so
 * that the date of a new entry is predictable.
 */
import { expect, test } from 'vitest'
import { type ArchivedMenu, newItem } from './menu.ts'
import { menuCounts, restoredMenu } from './menu-archive.ts'

const meal = (name: string) => ({ meal: name, items: [{ ...newItem(), calories: 250.4 }] })
const archived = (day: number): ArchivedMenu => ({
  label: 'לפני שחזור',
  plan: [meal(`בוקר ${day}`)],
  archived_at: `2026-12-${day + 10}T08:00:00.000Z`,
})
const full = Array.from({ length: 10 }, (_, day) => archived(day))
const current = {
  plan: [meal('ערב')],
  targets: { ...newItem(), calories: 2000 },
  day_targets: { rest: 1800 },
}
const now = new Date('2026-12-25T08:00:00Z')

test('restoring a menu archives the current one', () => {
  const restored = restoredMenu(full, archived(3), current, 'לפני שחזור · 25.12.2026', now)!
  expect(restored.plan).toEqual([meal('בוקר 3')])
  // One entry leaves and the current menu enters, so the archive stays at ten and no old menu is
  // pushed out.
  expect(restored.archive).toHaveLength(10)
  // Its targets come back with it.
  const again = restoredMenu(restored.archive, restored.archive.at(-1)!, restored, '', now)!
  expect(again).toMatchObject(current)
  expect(restored.archive.at(-1)).toEqual({
    label: 'לפני שחזור · 25.12.2026',
    ...current,
    archived_at: now.toISOString(),
  })
  // An empty current menu isn't archived, so only the nine others are left.
  expect(restoredMenu(full, archived(3), { plan: [], day_targets: null }, '', now)!.archive).toHaveLength(9)
})

test('the entry is found by its date after the archive has changed, unless it is gone', () => {
  // `archived` creates new objects, so the entry can be found only by its date and label, not by
  // identity or position.
  const moved = [...full.slice(5), archived(11)]
  expect(restoredMenu(moved, archived(6), current, '', now)!.plan).toEqual([meal('בוקר 6')])
  expect(restoredMenu(moved, archived(3), current, '', now)).toBeNull()
})

test('the list counts meals, but not a row with the day’s sums, and the calories of one day', () => {
  const resting = [meal('בוקר'), meal('ערב'), { ...meal('ביניים'), day_type: 'rest' }]
  // The snack of the rest day counts as a meal, but its calories don't: twice 250.4 is 500.8,
  // rounded to 501.
  expect(menuCounts({ plan: resting })).toEqual({ meals: 3, calories: 501 })
  const plan = [meal('בוקר'), meal('ערב'), { meal: 'סה"כ', items: [{ ...newItem(), calories: 501 }] }]
  expect(menuCounts({ plan })).toEqual({ meals: 2, calories: 501 })
  expect(menuCounts({ plan: null })).toEqual({ meals: 0, calories: 0 })
})
