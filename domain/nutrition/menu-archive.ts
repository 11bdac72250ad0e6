/** A trainee's earlier menus, newest last. Ten are kept. */
import { readAs, recordsIn, textOf } from '../json.ts'
import { type ArchivedMenu, type Meal, stripNonMeals } from './menu.ts'

const KEPT = 10

/** As somebody stored it. The menus themselves are read when one is opened. */
export const readMenuArchive = (stored: unknown): ArchivedMenu[] =>
  recordsIn(stored).map((entry) => readAs<ArchivedMenu>(entry, { label: textOf, archived_at: textOf }))

/** With the menu that another one is about to replace. An empty one leaves nothing behind. */
export const withReplaced = (
  archive: readonly ArchivedMenu[],
  plan: readonly Meal[],
  label: string,
  now = new Date(),
): ArchivedMenu[] =>
  plan.length ? [...archive, { label, plan, archived_at: now.toISOString() }].slice(-KEPT) : [...archive]

/**
 * An archived menu comes back, and the one that it replaces goes in. The archive may have changed since the entry
 * was shown: it is found by its date, and null says that it is gone.
 */
export function restoredMenu(
  archive: readonly ArchivedMenu[],
  { archived_at, label }: ArchivedMenu,
  current: readonly Meal[],
  replacedAs: string,
  now = new Date(),
): { plan: Meal[]; archive: ArchivedMenu[] } | null {
  const entry = archive.find((other) => other.archived_at === archived_at && other.label === label)
  if (!entry) return null
  const left = archive.filter((other) => other !== entry)
  return { plan: stripNonMeals(entry.plan).plan, archive: withReplaced(left, current, replacedAs, now) }
}

/** What its line says of it. */
export function menuCounts({ plan }: ArchivedMenu): { meals: number; calories: number } {
  const meals = stripNonMeals(plan).plan
  const calories = meals.flatMap(({ items }) => items).reduce((sum, item) => sum + item.calories, 0)
  return { meals: meals.length, calories: Math.round(calories) }
}
