/** How alike two foods are by where their energy comes from. The size of the portion does not count. */
import type { Values } from './menu.ts'

type Shares = [protein: number, carbs: number, fat: number]

export function energyShares({ protein, carbs, fat }: Omit<Values, 'calories'>): Shares {
  const energy = 4 * protein + 4 * carbs + 9 * fat || 1
  return [(4 * protein) / energy, (4 * carbs) / energy, (9 * fat) / energy]
}

/** From 0 to 1. */
export function macroScore(item: Values, candidate: Values): number {
  if (!candidate.calories) return 0
  const other = energyShares(candidate)
  const apart = energyShares(item).reduce((sum, share, macro) => sum + Math.abs(share - other[macro]!), 0)
  return Math.max(0, 1 - apart / 1.5)
}
