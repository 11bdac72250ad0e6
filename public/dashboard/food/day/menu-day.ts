/** Today's menu: its meals, the trainee's choices, and marking meals as eaten. */
import { isOfDay, macroSum, type Values, valuesFrom } from '../../../../domain/nutrition/menu.ts'
import { ownFoods } from '../../../shared/libraries/foods.ts'
import { changed, update } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { peakDayOn } from '../../body/peak-week/plan.ts'
import { nutritionPlanLocal } from '../../read.ts'
import { dayOfPress, type Today } from '../../state.ts'
import { foodReading, targetsOn } from './day.ts'
import { dayKind, offeredKinds } from './day-kind.ts'
import { writer } from './libraries.ts'
import { foodRows } from './rows.ts'
import { addFood, removeFoods } from './save.ts'
import { NO_OPTION, rowsOfMeal, type Swap, swapKey, type Tile, tilesIn } from './tiles.ts'

interface Chosen {
  /** The chosen option of each meal, both as indexes. */
  picks: Map<number, number>
  /** The foods chosen in place of the menu's, by `swapKey`. */
  swaps: Map<string, Swap>
  /** The key of the item whose alternatives are open. */
  openAlternatives: string | null
}

const chosenOf = recordOf(
  (_today: Today): Chosen => ({ picks: new Map(), swaps: new Map(), openAlternatives: null }),
)

/** Returns the meals of this kind of day, in the menu's order, and all others that were eaten. */
export function tilesOf(today: Today): Tile[] {
  const menu = nutritionPlanLocal()
  const kind = offeredKinds(menu).length ? dayKind(today) : null
  return tilesIn(menu, (meal) => !kind || isOfDay(meal, kind), chosenOf(today), foodRows(today.date))
}

/** Sums up the eaten meals. Where the coach has set no target for the day, the whole menu is the target. */
export function eatenOf(today: Today, tiles: readonly Tile[]): { eaten: Values; target: Values } {
  const targets = targetsOn(today)
  // In the week before a competition, 0 grams are a target too.
  const all = peakDayOn(today.date) ? targets : macroSum(tiles.map(({ planned }) => planned))
  return {
    eaten: macroSum([...new Set(tiles.flatMap(({ rows }) => rows))]), // meals with the same name share them
    target: valuesFrom((value) => targets[value] || all[value]),
  }
}

export function pickMeal(today: Today, { index }: Tile, option: number): void {
  const chosen = chosenOf(today)
  chosen.picks.set(index, option)
  update(chosen, { openAlternatives: null })
}

export const alternativesAreOpen = (today: Today, { index }: Tile, item: number): boolean =>
  chosenOf(today).openAlternatives === swapKey(index, item)

export function toggleAltPanel(today: Today, { index }: Tile, item: number): void {
  const chosen = chosenOf(today)
  const key = swapKey(index, item)
  update(chosen, { openAlternatives: chosen.openAlternatives === key ? null : key })
  void ownFoods.load(writer) // the coach may have added one
}

export function selectAlt(today: Today, { index }: Tile, item: number, swap: Swap): void {
  const chosen = chosenOf(today)
  chosen.swaps.set(swapKey(index, item), swap)
  update(chosen, { openAlternatives: null })
}

export function clearAlt(today: Today, { index }: Tile, item: number): void {
  chosenOf(today).swaps.delete(swapKey(index, item))
  changed()
}

/** Marks a meal as eaten. Does nothing until the food log has loaded, because the meal may already be marked. */
export async function logMeal(today: Today, tile: Tile): Promise<void> {
  const day = dayOfPress(today)
  // Just after midnight, the tile still shows yesterday's mark, but the press counts for the new day.
  if (day === today.date && (tile.isEaten || foodReading(today) !== 'read')) return
  const rows = rowsOfMeal(tile, day)
  if (!rows.length) return
  if ((await addFood(rows)) === 'stored') toast(`${tile.meal.meal} נאכלה`, 'ok', { seconds: 4 })
}

/**
 * Unmarks a meal, whichever option was logged, and on whichever device. If the menu doesn't have it any more, it can't be
 * marked again: a notice offers to restore it.
 */
export async function unlogMeal({ date }: Today, { meal, option, rows }: Tile): Promise<void> {
  const { meal_type } = rows[0]!
  const logged = foodRows(date).filter((row) => row.meal_type === meal_type)
  const isRemoved = await removeFoods(logged, { log_date: date, meal_type })
  if (!isRemoved || option !== NO_OPTION) return
  const restore = () =>
    addFood(logged.map(({ entry, id, state, ...food }) => ({ ...food, ...(entry && { entry }) })))
  toast(`${meal.meal}: הסימון בוטל`, 'info', { action: { label: 'החזר', run: () => void restore() } })
}
