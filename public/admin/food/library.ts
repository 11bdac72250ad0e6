/**
 * The foods for menus that the owner writes: those of the trainee's coach, and at the end those of the console's own table
 * that the food file lacks.
 */
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import { foodNamed } from '../../../domain/nutrition/food-names.ts'
import { type FoodRow, rowFood } from '../../../domain/nutrition/foods.ts'
import type { Person } from '../../shared/libraries/files.ts'
import { foodSource } from '../../shared/libraries/foods.ts'
import type { LateLibrary } from '../../shared/libraries/late.ts'
import { memoized } from '../../ui/records.ts'
import { foodRows } from '../libraries/lists.ts'
import { wholePage } from '../people.ts'

/** No kosher rule, and seven alternatives at a time. */
const forOwner = { kosher: false, offered: 7, found: 7 }

/** Adds nothing until the file has loaded: before that, all foods seem to be missing in it. */
const withRows = memoized((library: Library, rows: readonly FoodRow[] = []): Library => {
  if (!library.isLoaded) return library
  const others = rows.filter(({ name, calories }) => calories && !foodNamed(name, library.foods))
  return { ...library, foods: [...library.foods, ...others.map(rowFood)] }
})

export function ownersFoods(writer: Person): LateLibrary<Library> {
  const { now, loaded, load } = foodSource(writer, forOwner)
  return {
    now: () => withRows(now(), foodRows.of(wholePage)),
    loaded: () => Promise.all([loaded(), foodRows.whenKnown(wholePage)]),
    load: () => Promise.all([load(), foodRows.answer(wholePage)]),
  }
}
