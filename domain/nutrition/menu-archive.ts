/** The archive of a trainee's earlier menus: the last ten, newest last. */
import { readAs, recordsIn, textOf } from '../json.ts'
import { type ArchivedMenu, type Meal, stripNonMeals } from './menu.ts'

const KEPT = 10

/** Reads the archive's dates and labels. The menus in it are checked only when they are listed or restored. */
export const readMenuArchive = (stored: unknown): ArchivedMenu[] =>
  recordsIn(stored).map((archived) => readAs<ArchivedMenu>(archived, { label: textOf, archived_at: textOf }))

/** Adds a menu that is about to be replaced. Doesn't add an empty one. */
export const withReplaced = (
  archive: readonly ArchivedMenu[],
  plan: readonly Meal[],
  label: string,
  now = new Date(),
): ArchivedMenu[] =>
  plan.length ? [...archive, { label, plan, archived_at: now.toISOString() }].slice(-KEPT) : [...archive]

/**
 * Restores an archived menu and archives the current one. Finds the menu by date and label, because the archive may
 * have changed since it was shown. Returns null if it is gone.
 */
export function restoredMenu(
  archive: readonly ArchivedMenu[],
  { archived_at, label }: ArchivedMenu,
  current: readonly Meal[],
  replacedAs: string,
  now = new Date(),
): { plan: Meal[]; archive: ArchivedMenu[] } | null {
  const archived = archive.find((other) => other.archived_at === archived_at && other.label === label)
  if (!archived) return null
  const left = archive.filter((other) => other !== archived)
  return { plan: stripNonMeals(archived.plan).plan, archive: withReplaced(left, current, replacedAs, now) }
}

/** Returns the numbers shown in the archive's list. */
export function menuCounts({ plan }: ArchivedMenu): { meals: number; calories: number } {
  const meals = stripNonMeals(plan).plan
  const calories = meals.flatMap(({ items }) => items).reduce((sum, item) => sum + item.calories, 0)
  return { meals: meals.length, calories: Math.round(calories) }
}
