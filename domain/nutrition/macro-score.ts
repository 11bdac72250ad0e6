/** How alike two foods are by where their energy comes from. The size of the portion does not count. */
import type { Values } from './menu.ts'

type Shares = [protein: number, carbs: number, fat: number]

export function energyShares({ protein, carbs, fat }: Omit<Values, 'calories'>): Shares {
  const energy = 4 * protein + 4 * carbs + 9 * fat || 1
  return [(4 * protein) / energy, (4 * carbs) / energy, (9 * fat) / energy]
}

/** From 0 to 1. */
export function shareScore(one: Shares, other: Shares): number {
  const distance = one.reduce((sum, share, i) => sum + Math.abs(share - other[i]!), 0)
  return Math.max(0, 1 - distance / 1.5)
}

export const macroScore = (item: Values | null, candidate: Values | null): number =>
  item && candidate?.calories ? shareScore(energyShares(item), energyShares(candidate)) : 0
