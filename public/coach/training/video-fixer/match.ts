/**
 * Finds the library exercise that a name in a plan refers to. Only an identical name is certain. Otherwise the coach
 * chooses, because a wrong video is worse than none.
 */
import type { LibraryExercise } from '../../../../domain/training/exercise-library.ts'

export interface Match {
  /** `choose`: several are equally likely. */
  level: 'exact' | 'high' | 'low' | 'choose' | 'none'
  /** The most likely exercise. */
  exercise?: LibraryExercise
  /** From 0 to 1, with two decimals. */
  score: number
  /** The exercises that the coach can choose from. */
  options: { id: number; name: string; score: number }[]
}

/** The lowest score of a match, and of a likely one. */
const LEAST = 0.34
const LIKELY = 0.6
/** Two matches whose scores differ by less than this are equally likely. */
const CLEAR_LEAD = 0.12
const OPTIONS = 5

const SMALL_WORDS = new Set(['עם', 'על', 'של', 'in', 'the', 'with'])

/** Ignores letter case, quote marks, vowel points and hyphens. */
const normalName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[׳״'’`"]/g, '')
    .replace(/[\u0591-\u05C7]/g, '')
    .replace(/[-/,()]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

const wordsOf = (normalised: string): string[] =>
  normalised.split(' ').filter((word) => word.length > 1 && !SMALL_WORDS.has(word))

const none: Match = { level: 'none', score: 0, options: [] }
const rounded = (score: number) => Math.round(score * 100) / 100

/** Prepares the library's names once, for any number of lookups. */
export function matcherOf(library: readonly LibraryExercise[]) {
  const records = library.map((exercise) => {
    const normalised = normalName(exercise.name)
    return { exercise, normalised, words: new Set(wordsOf(normalised)) }
  })

  return function matchExercise(name: string): Match {
    const normalised = normalName(name)
    const same = normalised && records.find((record) => record.normalised === normalised)
    if (same) return { level: 'exact', exercise: same.exercise, score: 1, options: [] }

    const words = wordsOf(normalised)
    const found = records
      .flatMap(({ exercise, words: others }) => {
        const overlap = words.filter((word) => others.has(word)).length
        const score = overlap / new Set([...words, ...others]).size
        return overlap ? { exercise, score, covers: overlap === words.length } : []
      })
      .sort((a, b) => Number(b.covers) - Number(a.covers) || b.score - a.score)
    const [best, second] = found
    if (!best || best.score < LEAST) return none
    const isOpen = second && (best.score - second.score < CLEAR_LEAD || second.covers)
    return {
      level: isOpen ? 'choose' : best.score >= LIKELY ? 'high' : 'low',
      exercise: best.exercise,
      score: rounded(best.score),
      options: found
        .slice(0, OPTIONS)
        .map(({ exercise, score }) => ({ id: exercise.id, name: exercise.name, score: rounded(score) })),
    }
  }
}
