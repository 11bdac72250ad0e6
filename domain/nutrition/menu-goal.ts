/**
 * The goal for which a menu is built. It defaults to the goal on the trainee's card, but the coach may choose another.
 */
import { lookUp } from '../json.ts'

export const MENU_GOALS: Readonly<Record<string, string>> = {
  cut: '🔥 חיטוב',
  mass: '💪 מסה',
  recomp: '⚖️ ריקומפוזיציה',
}

/** Names of all goals that a trainee's card can have, including those without a menu of their own. */
const GOAL_NAMES: Readonly<Record<string, string>> = {
  cut: 'חיטוב',
  mass: 'מסה',
  recomp: 'ריקומפוזיציה',
  peak_week: 'פיק וויק',
  powerlifting: 'פאוורליפטינג',
}

const nameOf = (goal: string) => lookUp(GOAL_NAMES, goal)

/** Returns the card's goal if menus can be built for it, or else an empty text. */
export const menuGoalOf = (cardGoal: string): string => (lookUp(MENU_GOALS, cardGoal) ? cardGoal : '')

interface GoalHint {
  text: string
  tone: 'good' | 'warn' | 'quiet'
}

/**
 * Compares the chosen goal with the card's. `isOwn` is true for a trainee without a coach, who has a profile instead.
 */
export function goalHint(chosen: string, cardGoal: string, isOwn: boolean): GoalHint {
  const screen = isOwn ? 'פרופיל' : 'כרטיס'
  const source = isOwn ? 'הפרופיל שלך' : 'כרטיס הלקוח'
  const onCard = nameOf(cardGoal)
  if (chosen && chosen === cardGoal) return { text: `✓ לפי ${source}`, tone: 'good' }
  if (chosen && onCard)
    return { text: `⚠️ ב${screen}: ${onCard} · התפריט הזה ייבנה ל${nameOf(chosen)}`, tone: 'warn' }
  if (chosen) return { text: `אין מטרה ב${source} — התפריט ייבנה ל${nameOf(chosen)}`, tone: 'quiet' }
  return { text: onCard ? `ב${source}: ${onCard} — בחר מטרה לתפריט` : 'בחר מטרה לתפריט', tone: 'quiet' }
}
