/** What a trainee works for, as it is told to the AI. */
const GOAL_WORDS: Readonly<Record<string, string>> = {
  cut: 'חיטוב',
  mass: 'מסה',
  recomp: 'ריקומפוזיציה',
  peak_week: 'פייק וויק',
}

/** A goal without a word of its own is told as it is stored. */
export const goalWord = (goal: string): string => (Object.hasOwn(GOAL_WORDS, goal) ? GOAL_WORDS[goal]! : goal)
