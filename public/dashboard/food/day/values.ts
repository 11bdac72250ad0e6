/** Computes the shares, colours and formatted numbers of the nutrition cards. */
import { energyOf, energyShares } from '../../../../domain/nutrition/macro-score.ts'
import type { Values } from '../../../../domain/nutrition/menu.ts'
import { rgbOf } from '../../../brand/contrast.ts'

/** Formats a number with at most one decimal. */
export const shortNumber = (value: number): string => String(Math.round(value * 10) / 10)

type Shares = readonly [protein: number, carbs: number, fat: number]

/** Returns the energy shares in percent. If rounding makes them more than 100, the larger one is reduced. */
export function macroPercentages(macros: Omit<Values, 'calories'>): Shares {
  if (!(energyOf(macros) > 0)) return [0, 0, 0]
  const [first, second] = energyShares(macros).map((share) => Math.round(share * 100)) as [number, number]
  const excess = Math.max(0, first + second - 100)
  return first > second
    ? [first - excess, second, 100 - first - second + excess]
    : [first, second - excess, 100 - first - second + excess]
}

interface CardColours {
  carbs: string
  fat: string
}

const PRODUCT = '#FF6B00'

/** Protein has the coach's colour, so those of carbohydrates and fat are replaced where they are too similar. */
export function cardColours(brand: string | null | undefined): CardColours {
  const hue = hueOf(brand ?? PRODUCT)
  const isNear = (other: number, degrees: number) => Math.abs(((hue - other + 540) % 360) - 180) <= degrees
  return { carbs: isNear(190, 40) ? '#a78bfa' : '#22d3ee', fat: isNear(45, 16) ? '#f472b6' : '#fbbf24' }
}

/** Returns the hue in degrees. */
function hueOf(colour: string): number {
  const [red, green, blue] = rgbOf(colour)
  const most = Math.max(red, green, blue)
  const span = most - Math.min(red, green, blue)
  if (!span) return 0
  const sixth =
    most === red ? (green - blue) / span : most === green ? 2 + (blue - red) / span : 4 + (red - green) / span
  return (sixth * 60 + 360) % 360
}
