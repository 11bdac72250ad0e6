/** Tells a corrected spelling of an exercise's name from another exercise. */
import { plainMarks } from './exercise-library.ts'

/** Words that another one resembles by chance: a wide squat is no side squat. They must be equal. */
const EXACT = /^(?:back|hack|side|wide)$/

/** Parts of words that are one letter apart, but mean something else. */
const OTHERS = [
  ['ברכי', 'ירכי'], // knees, thighs
  ['כבל', 'חבל'], // cable, rope
  ['פולד', 'פושד'], // pulldown, pushdown
] as const

/** The "b" in "abductor", and the "ב" in "אבדוקטור": without it, the movement is the opposite. */
const AWAY = /a[bd]+u?[ck]|א[בד]+ו?ק/

/** Tells whether two words that are one letter apart mean something else. */
function areOthers(a: string, b: string): boolean {
  const [way, otherWay] = [AWAY.exec(a)?.[0], AWAY.exec(b)?.[0]]
  if (way && otherWay && /[bב]/.test(way) !== /[bב]/.test(otherWay)) return true
  // "למעלה" is up, and "מלמעלה" from above. "לקופסה" is onto the box, and "מקופסה" off it.
  if (a === `מ${b}` && b.startsWith('ל')) return true
  if (a.startsWith('מ') && b.startsWith('ל') && a.slice(1) === b.slice(1)) return true
  return EXACT.test(a) || OTHERS.some(([one, other]) => a.includes(one) && b.includes(other))
}

/**
 * Tells whether two names differ at most in their marks, spaces and letter case, or by one letter in a word. Short words
 * must be equal: "db" and "bb" are two kinds of weights.
 */
export const isSameSpelling = (name: string, other: string): boolean =>
  name === other || areSameWords(spelledWords(name), spelledWords(other))

/** `isSameSpelling` for names whose `spelledWords` are known. */
export function areSameWords(a: readonly string[], b: readonly string[]): boolean {
  if (!a.length || !b.length) return false
  if (a.join('') === b.join('')) return true
  return a.length === b.length && a.every((word, i) => isSameWord(word, b[i]!))
}

export const spelledWords = (name: string): string[] =>
  plainMarks(name.normalize('NFKD'))
    .toLowerCase()
    .replace(/\p{M}|['"]/gu, '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)

function isSameWord(a: string, b: string): boolean {
  if (a === b) return true
  if (Math.max(a.length, b.length) < 4 || /\d/.test(a + b) || areOthers(a, b) || areOthers(b, a)) return false
  let start = 0
  while (start < a.length && a[start] === b[start]) start++
  // The rest is equal after a letter that was added, left out, replaced, or exchanged with the next one.
  const [restA, restB] = [a.slice(start), b.slice(start)]
  return (
    restA.slice(1) === restB ||
    restA === restB.slice(1) ||
    restA.slice(1) === restB.slice(1) ||
    (restA.slice(2) === restB.slice(2) && restA[0] === restB[1] && restA[1] === restB[0])
  )
}
