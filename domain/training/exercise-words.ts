/** Compares the names of exercises by their words. */
import { nameKey } from './exercise-library.ts'
import { isSameSpelling, spelledWords } from './exercise-spelling.ts'

/**
 * Splits a name into words of two letters or more. Splits at any white space, because names may hold non-breaking ones.
 */
export const nameWords = (name: string): string[] =>
  name.split(/[\s\-/,()]+/).filter((word) => word.length >= 2)

/** Returns the words that tell one exercise from another: "במוט" and "עם מוט" are both "מוט". */
export const mainWords = (name: string): string[] =>
  spelledWords(name)
    .filter((word) => !/^(?:עם|על|של|with|on|the)$/.test(word))
    .map((word) => word.replace(/^ב(?=\p{L}{3})/u, ''))

/** Words that alone name no exercise: other activities, equipment, and ways to move. */
const NO_EXERCISE =
  /^(?:אירובי|הליכה|אופניים|קפיצ(?:ה|ות)|חבל|מוט|משקול(?:ת|ות)|משקל|גומי(?:יה|ה)|ספסל|כדור|קיר|קופסה|מכונה|כבל(?:ים)?|פלטה|יד(?:יים)?|כתפיים|רגל|אחת|לחיצה|משיכה|הרמה|ירידה|עליות|כפיפות|up)$/

/** Tells whether a list has all words of another one in a row. */
export const hasWords = (words: readonly string[], others: readonly string[]): boolean =>
  others.length > 0 && ` ${words.join(' ')} `.includes(` ${others.join(' ')} `)

/** Tells whether one list has all words of the other in a row. */
export const hasSameWords = (words: readonly string[], others: readonly string[]): boolean =>
  hasWords(words, others) || hasWords(others, words)

/** Tells by its main words whether a name says which exercise it is. */
export const namesExercise = (main: readonly string[]): boolean =>
  !main.every((word) => NO_EXERCISE.test(word))

/** Tells whether one name has all words of the other in a row, or is only spelled differently. */
export const isSameExercise = (name: string, other: string): boolean =>
  isSameSpelling(name, other) ||
  ([name, other].every((text) => namesExercise(mainWords(text))) &&
    hasSameWords(nameWords(nameKey(name)), nameWords(nameKey(other))))
