/** Undoes a removal of avoided foods, and keeps what was edited since. */
import type { Meal } from '../../../domain/nutrition/menu.ts'
import { indexOf } from '../../ui/records.ts'

export interface TakenOut {
  names: string[]
  /** The meals before and after the removal. */
  before: Meal[]
  after: Meal[]
}

export const withTakenOut = (plan: readonly Meal[], { before, after }: TakenOut): Meal[] =>
  plan.map((meal) => {
    const index = indexOf(after, meal)
    return index < 0 ? meal : restored(meal, before[index]!, after[index]!)
  })

function restored(meal: Meal, before: Meal, after: Meal): Meal {
  if (meal === after) return before
  const variants = restoredList(meal.variants, before.variants, after.variants)
  // The meal had lost all its food, and its next option had taken that place.
  const wasOption =
    after.items.length > 0 && missing(before.items, after.items).length === before.items.length
  if (!wasOption)
    return {
      ...meal,
      items: restoredList(meal.items, before.items, after.items),
      ...(variants.length && { variants }),
    }
  const asEdited = (option: (typeof variants)[number]) =>
    missing(option.items, after.items).length ? option : { ...option, items: meal.items }
  return { ...meal, items: before.items, variants: variants.map(asEdited) }
}

/** Records that nobody has edited since are as before, and the removed ones follow. */
const restoredList = <Item extends object>(
  now: readonly Item[] = [],
  before: readonly Item[] = [],
  after: readonly Item[] = [],
): Item[] => [
  ...now.map((item) => (after.includes(item) && before[indexOf(before, item)]) || item),
  ...missing(before, after),
]

const missing = <Item extends object>(before: readonly Item[], after: readonly Item[]): Item[] =>
  before.filter((item) => indexOf(after, item) < 0)
