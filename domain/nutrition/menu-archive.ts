/** The archive of a trainee's earlier menus: the last ten, newest last. */
import { numbersIn, readAs, recordsIn, textOf } from '../json.ts'
import { type ArchivedMenu, type DayTargets, type Meal, planSum, stripNonMeals, type Values } from './menu.ts'

const KEPT = 10

/** Reads the archive's dates and labels. The menus in it are checked only when they are listed or restored. */
export const readMenuArchive = (stored: unknown): ArchivedMenu[] =>
  recordsIn(stored).map((archived) =>
    readAs<ArchivedMenu>(archived, {
      label: textOf,
      plan: (plan) => plan,
      archived_at: textOf,
      targets: numbersIn,
      day_targets: numbersIn,
    }),
  )

/** A menu with the trainee's targets, which belong to it. */
export interface MenuWithTargets {
  plan: Meal[]
  targets?: Values | null
  day_targets: DayTargets | null
}

/** Adds a menu that is about to be replaced. Doesn't add an empty one. */
export const withReplaced = (
  archive: readonly ArchivedMenu[],
  replaced: MenuWithTargets,
  label: string,
  now = new Date(),
): ArchivedMenu[] =>
  replaced.plan.length
    ? [...archive, { label, ...replaced, archived_at: now.toISOString() }].slice(-KEPT)
    : [...archive]

/**
 * Restores an archived menu and archives the current one. Finds the menu by date and label, because the archive may
 * have changed since it was shown. Returns null if it is gone.
 */
export function restoredMenu(
  archive: readonly ArchivedMenu[],
  { archived_at, label }: ArchivedMenu,
  current: MenuWithTargets,
  replacedAs: string,
  now = new Date(),
): (MenuWithTargets & { archive: ArchivedMenu[] }) | null {
  const archived = archive.find((other) => other.archived_at === archived_at && other.label === label)
  if (!archived) return null
  const left = archive.filter((other) => other !== archived)
  return {
    plan: stripNonMeals(archived.plan).plan,
    targets: archived.targets,
    day_targets: archived.day_targets ?? null,
    archive: withReplaced(left, current, replacedAs, now),
  }
}

/** Returns the numbers shown in the archive's list. If days differ, the calories are those of a training day. */
export function menuCounts({ plan }: ArchivedMenu): { meals: number; calories: number } {
  const meals = stripNonMeals(plan).plan
  return { meals: meals.length, calories: planSum(meals, 'calories') }
}
