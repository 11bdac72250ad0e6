/** Do a food's calories fit its macros? It only informs: a slip would spoil every menu that takes the food. */
import { energyOf } from './macro-score.ts'
import type { Values } from './menu.ts'

interface MacroCheck {
  text: string
  tone: 'good' | 'warn' | 'quiet'
}

/** Null: there is nothing to compare yet. */
export function checkFoodMacros(food: Values): MacroCheck | null {
  const { calories } = food
  const energy = energyOf(food)
  const shown = Math.round(energy)
  if (!calories && !energy) return null
  if (!calories) return { text: `לפי המאקרו: ~${shown} קל׳`, tone: 'quiet' }
  // Tenths of grams add up to sums like 48.00000000000001.
  const isNear = Math.abs(calories - energy) <= Math.max(15, 0.12 * calories) + 1e-9
  return isNear
    ? { text: `✓ הערכים מתיישבים (${shown} קל׳ מהמאקרו)`, tone: 'good' }
    : { text: `⚠ המאקרו נותן ${shown} קל׳ אבל רשום ${calories} — בדוק את האריזה`, tone: 'warn' }
}
