/** Where the energy of a food comes from, and how alike two foods are by that. The size of the portion does not count. */
import type { Values } from './menu.ts'

type Shares = [protein: number, carbs: number, fat: number]

/** The calories that the macros bring. */
export const energyOf = ({ protein, carbs, fat }: Omit<Values, 'calories'>): number =>
  4 * protein + 4 * carbs + 9 * fat

export function energyShares(macros: Omit<Values, 'calories'>): Shares {
  const { protein, carbs, fat } = macros
  const energy = energyOf(macros) || 1
  return [(4 * protein) / energy, (4 * carbs) / energy, (9 * fat) / energy]
}

/** From 0 to 1. */
export function macroScore(item: Values, candidate: Values): number {
  if (!candidate.calories) return 0
  const other = energyShares(candidate)
  const apart = energyShares(item).reduce((sum, share, macro) => sum + Math.abs(share - other[macro]!), 0)
  return Math.max(0, 1 - apart / 1.5)
}
