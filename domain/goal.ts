/** The words for a trainee's goal in AI prompts. */
import { lookUp } from './json.ts'

const GOAL_WORDS: Readonly<Record<string, string>> = {
  cut: 'חיטוב',
  mass: 'מסה',
  recomp: 'ריקומפוזיציה',
  peak_week: 'פייק וויק',
}

/** Returns the word for a stored goal, or the goal itself when it has none. */
export const goalWord = (goal: string): string => lookUp(GOAL_WORDS, goal) ?? goal
