/** Writes the AI's prompt for a menu that the owner requests, and reads its answer. */
import type { Foods } from '../../../domain/nutrition/foods.ts'
import {
  applyAgentAlternatives,
  normalizeAgentVariants,
  readMenuAnswer,
} from '../../../domain/nutrition/menu-answer.ts'
import { avoidedReport } from '../../../domain/nutrition/menu-avoided.ts'
import { PRINCIPLES, rulesPiece } from '../../../domain/nutrition/menu-method.ts'
import { type Asked, askedPieces, formatPiece, joinPieces } from '../../../domain/nutrition/menu-prompt.ts'
import { SERVINGS } from './staples.ts'

/**
 * With a file, the principles are left out and rulesPiece is told so, while the food values and
 * the example stay. The example is a const declared further down, so this may be called only after
 * the module has finished loading.
 */
export const menuPrompt = (asked: Asked): string =>
  joinPieces(
    ...askedPieces(asked),
    rulesPiece(!asked.hasFile),
    asked.hasFile ? '' : PRINCIPLES,
    `## מאגר מזון — לחישוב ערכים חסרים בלבד (שם | גרם | קל' | P | C | F):\n${SERVINGS}`,
    formatPiece(example),
  )

/**
 * The numbers agree with the staples table: 80 grams of oats is two portions of 40 grams, so 2 ×
 * 148 = 296 calories and 2 × 2.8 = 5.6 fat.
 */
const example = {
  meal: 'ארוחת בוקר',
  day_type: 'any',
  items: [{ food: 'שיבולת שועל', quantity: '80 גרם', calories: 296, protein: 10, carbs: 52, fat: 5.6 }],
  protein_options: ['יוגורט יווני 0%', 'גבינה לבנה 5%', 'חלבון ביצה'],
  carbs_options: ['שיבולת שועל', 'לחם מלא', 'פיתה מלאה'],
  fat_options: ['שקדים', 'אבוקדו', 'טחינה גולמית'],
}

/** Drops a summary row, which would count the day twice. */
export function menuFrom(answer: readonly unknown[], asked: Asked, foods: Foods) {
  const read = readMenuAnswer(answer, asked, foods)
  const { understood, plan, dayTargets } = read
  const { avoid } = understood
  // The alternatives are applied first, with the foods to avoid passed along, and the variants are
  // normalized on the plan that results.
  const meals = normalizeAgentVariants(applyAgentAlternatives(plan, foods, avoid).plan).plan
  // Reports on the answer as it was read, not on the meals with alternatives added.
  const avoided = avoidedReport(avoid, read)
  return { plan: meals, dayTargets, avoid, avoidBefore: asked.avoid ?? [], understood, avoided }
}
