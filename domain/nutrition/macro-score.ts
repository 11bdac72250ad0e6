/** How alike two foods are by where their energy comes from. The size of the portion does not count. */
import type { Values } from './menu.ts'

type Shares = [protein: number, carbs: number, fat: number]

export function energyShares({ protein, carbs, fat }: Omit<Values, 'calories'>): Shares {
  const energy = 4 * protein + 4 * carbs + 9 * fat || 1
  return [(4 * protein) / energy, (4 * carbs) / energy, (9 * fat) / energy]
}

/** From 0 to 1. */
export const shareScore = ([protein, carbs, fat]: Shares, other: Shares): number =>
  Math.max(
    0,
    1 - (Math.abs(protein - other[0]) + Math.abs(carbs - other[1]) + Math.abs(fat - other[2])) / 1.5,
  )

export const macroScore = (item: Values | null, candidate: Values | null): number =>
  item && candidate?.calories ? shareScore(energyShares(item), energyShares(candidate)) : 0
