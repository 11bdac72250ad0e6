/** Warns the coach when a food's calories don't match its macros. A typo would affect every menu with the food. */
import { energyOf } from './macro-score.ts'
import type { Values } from './menu.ts'

interface MacroCheck {
  text: string
  tone: 'good' | 'warn' | 'quiet'
}

/** Returns null while there is nothing to compare. */
export function checkFoodMacros(food: Values): MacroCheck | null {
  const { calories } = food
  const energy = energyOf(food)
  const shown = Math.round(energy)
  if (!calories && !energy) return null
  if (!calories) return { text: `לפי המאקרו: ~${shown} קל׳`, tone: 'quiet' }
  // Allow for rounding errors: tenths of grams can add up to 48.00000000000001.
  const isNear = Math.abs(calories - energy) <= Math.max(15, 0.12 * calories) + 1e-9
  return isNear
    ? { text: `✓ הערכים מתיישבים (${shown} קל׳ מהמאקרו)`, tone: 'good' }
    : { text: `⚠ המאקרו נותן ${shown} קל׳ אבל רשום ${calories} — בדוק את האריזה`, tone: 'warn' }
}
