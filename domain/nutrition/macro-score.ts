/** Compares foods by the shares of their energy that come from each macro. The size of the portion doesn't matter. */
import type { Values } from './menu.ts'

type Shares = [protein: number, carbs: number, fat: number]

/** Calculates the calories from the macros. */
export const energyOf = ({ protein, carbs, fat }: Omit<Values, 'calories'>): number =>
  4 * protein + 4 * carbs + 9 * fat

export function energyShares(macros: Omit<Values, 'calories'>): Shares {
  const { protein, carbs, fat } = macros
  const energy = energyOf(macros) || 1
  return [(4 * protein) / energy, (4 * carbs) / energy, (9 * fat) / energy]
}

/** Returns the similarity of two foods, from 0 to 1. It is 0 if their shares differ by 1.5 or more in total. */
export function macroScore(item: Values, candidate: Values): number {
  if (!candidate.calories) return 0
  const other = energyShares(candidate)
  const apart = energyShares(item).reduce((sum, share, macro) => sum + Math.abs(share - other[macro]!), 0)
  return Math.max(0, 1 - apart / 1.5)
}
