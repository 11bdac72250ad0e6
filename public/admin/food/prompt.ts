/** Writes the AI's prompt for a menu that the owner requests, and reads its answer. */
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { Meal } from '../../../domain/nutrition/menu.ts'
import { applyAgentAlternatives, dropNonMeals } from '../../../domain/nutrition/menu-answer.ts'
import { FILE_BLOCK, NEW_MENU, PRINCIPLES, ROLE } from '../../../domain/nutrition/menu-method.ts'
import {
  factLines,
  formatPiece,
  joinPieces,
  type MenuRequest,
  requestPiece,
  rulesPiece,
} from '../../../domain/nutrition/menu-prompt.ts'
import { targetsFor } from '../../../domain/nutrition/menu-request.ts'
import { SERVINGS } from './staples.ts'

export type Asked = Omit<MenuRequest, 'wantVariants' | 'foods'>

export const menuPrompt = ({ request, hasFile, targets = {}, ...facts }: Asked): string =>
  joinPieces(
    ROLE,
    requestPiece(request),
    ...factLines({ ...facts, targets: targetsFor(request, targets, facts.weight) }),
    hasFile ? FILE_BLOCK : NEW_MENU,
    rulesPiece(!hasFile),
    hasFile ? '' : PRINCIPLES,
    `## מאגר מזון — לחישוב ערכים חסרים בלבד (שם | גרם | קל' | P | C | F):\n${SERVINGS}`,
    formatPiece(example),
  )

const example = {
  meal: 'ארוחת בוקר',
  day_type: 'any',
  items: [{ food: 'שיבולת שועל', quantity: '80 גרם', calories: 296, protein: 10, carbs: 52, fat: 5.6 }],
  protein_options: ['יוגורט יווני 0%', 'גבינה לבנה 5%', 'חלבון ביצה'],
  carbs_options: ['שיבולת שועל', 'לחם מלא', 'פיתה מלאה'],
  fat_options: ['שקדים', 'אבוקדו', 'טחינה גולמית'],
}

/** Drops a summary row, which would count the day twice, and options, which this prompt doesn't ask for. */
export const mealsOf = (answer: readonly unknown[], foods: Foods): Meal[] =>
  applyAgentAlternatives(dropNonMeals(answer).plan, foods).plan.map(({ variants, ...meal }) => meal)
