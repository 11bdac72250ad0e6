/** For which goal a menu is built. The trainee's card says it; a menu may be built for another one. */

export const NUTRI_GOALS: Readonly<Record<string, string>> = {
  cut: '🔥 חיטוב',
  mass: '💪 מסה',
  recomp: '⚖️ ריקומפוזיציה',
}

/** With those of a card that no menu is built for. */
const NUTRI_GOAL_HE: Readonly<Record<string, string>> = {
  cut: 'חיטוב',
  mass: 'מסה',
  recomp: 'ריקומפוזיציה',
  peak_week: 'פיק וויק',
  powerlifting: 'פאוורליפטינג',
}

const nameOf = (goal: string): string | undefined =>
  Object.hasOwn(NUTRI_GOAL_HE, goal) ? NUTRI_GOAL_HE[goal] : undefined

/** What the card's goal makes of a menu's: empty where no menu is built for it. */
export const menuGoalOf = (cardGoal: string): string => (Object.hasOwn(NUTRI_GOALS, cardGoal) ? cardGoal : '')

interface GoalHint {
  text: string
  tone: 'good' | 'warn' | 'quiet'
}

/** `isOwn`: a trainee without a coach builds for himself, by his own profile. */
export function goalHint(chosen: string, cardGoal: string, isOwn: boolean): GoalHint {
  const place = isOwn ? 'פרופיל' : 'כרטיס'
  const source = isOwn ? 'הפרופיל שלך' : 'כרטיס הלקוח'
  const onCard = nameOf(cardGoal)
  if (chosen && chosen === cardGoal) return { text: `✓ לפי ${source}`, tone: 'good' }
  if (chosen && onCard)
    return { text: `⚠️ ב${place}: ${onCard} · התפריט הזה ייבנה ל${nameOf(chosen)}`, tone: 'warn' }
  if (chosen) return { text: `אין מטרה ב${source} — התפריט ייבנה ל${nameOf(chosen)}`, tone: 'quiet' }
  return { text: onCard ? `ב${source}: ${onCard} — בחר מטרה לתפריט` : 'בחר מטרה לתפריט', tone: 'quiet' }
}
