/** The tip above an exercise: the suggestion for its heaviest set in words. */
import { counted } from '../numbers.ts'
import { type PlannedSet, repsGoal } from './earlier-sets.ts'
import { otherWeight, type Suggestion } from './progression.ts'

export interface OverloadTip {
  icon: string
  tone: 'good' | 'warn' | 'cold'
  text: string
}

/** Returns null if the heaviest set gets another weight than last time: its row says so. */
export function computeOverloadTip(sets: readonly (PlannedSet & Suggestion)[]): OverloadTip | null {
  const [top] = sets.filter((set) => repsGoal(set)[0]).toSorted((a, b) => b.prev_weight - a.prev_weight)
  if (!top?.prev_weight || !top.prev_reps || otherWeight(top)) return null
  const { prev_weight: kilos, prev_reps: done, suggested_kg } = top
  const [least, most] = repsGoal(top)
  if (top.is_progression)
    return {
      icon: '📈',
      tone: 'good',
      text: `הגעת ליעד בטופ סט (${kilos} ק״ג × ${done}) — נסה להגיע ל-${suggested_kg} ק״ג`,
    }
  if (done < least)
    return {
      icon: '🔧',
      tone: 'warn',
      text: `בטופ סט (${kilos} ק״ג) עוד לא בטווח — שמור משקל והתמקד בטכניקה עד ${counted(least, 'חזרה אחת', 'חזרות')}`,
    }
  // The goal is reached, but something speaks against more weight, such as a new day.
  if (done >= most) return null
  return {
    icon: '💪',
    tone: 'cold',
    text: `אותו משקל בטופ סט (${kilos} ק״ג) — שאף להגיע ל${most === 1 ? 'חזרה אחת' : `-${most} חזרות`}`,
  }
}
