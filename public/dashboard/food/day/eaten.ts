/**
 * Sums up the eaten meals of the menu, and the day's targets. Without a target from the coach, the whole menu is the
 * target.
 */
import { macroSum, type Values, valuesFrom } from '../../../../domain/nutrition/menu.ts'
import { peakDayOn } from '../../body/peak-week/plan.ts'
import type { Today } from '../../state.ts'
import { targetsOn } from './day.ts'
import type { Tile } from './tiles.ts'

export function eatenOf(today: Today, tiles: readonly Tile[]): { eaten: Values; target: Values } {
  const targets = targetsOn(today)
  // In the week before a competition, 0 grams are a target too.
  const all = peakDayOn(today.date) ? targets : macroSum(tiles.map(({ totals }) => totals))
  return {
    eaten: macroSum(tiles.filter(({ isEaten }) => isEaten).map(({ totals }) => totals)),
    target: valuesFrom((value) => targets[value] || all[value]),
  }
}
