/**
 * Which exercise of the library a name in a plan may mean. Only the same name is certain: of all others the coach
 * chooses, for a wrong film is worse than none.
 */
import type { LibraryExercise } from '../../../../domain/training/exercise-library.ts'

export interface Match {
  /** `choose`: several are as likely. */
  level: 'exact' | 'high' | 'low' | 'choose' | 'none'
  /** The likeliest one. */
  ex?: LibraryExercise
  /** From 0 to 1, with two decimals. */
  score: number
  /** To choose from; none where nothing is left to choose. */
  options: { id: number; name: string; score: number }[]
}

const LEAST = 0.34
const LIKELY = 0.6
/** Two that are nearer to each other than this can't be told apart. */
const CLEAR_LEAD = 0.12
const OPTIONS = 5

const _mStop = new Set(['עם', 'על', 'של', 'in', 'the', 'with'])

/** Letter case, quote marks, vowel points and hyphens make no difference. */
const _mNorm = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[׳״'’`"]/g, '')
    .replace(/[\u0591-\u05C7]/g, '')
    .replace(/[-/,()]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

const _mWords = (normalised: string): string[] =>
  normalised.split(' ').filter((word) => word.length > 1 && !_mStop.has(word))

const none: Match = { level: 'none', score: 0, options: [] }
const rounded = (score: number) => Math.round(score * 100) / 100

/** Reads the library's names once for all that are looked up in it. */
export function matcherOf(library: readonly LibraryExercise[]) {
  const records = library.map((ex) => {
    const norm = _mNorm(ex.name)
    return { ex, norm, words: new Set(_mWords(norm)) }
  })

  return function matchExercise(name: string): Match {
    const norm = _mNorm(name)
    const same = norm && records.find((record) => record.norm === norm)
    if (same) return { level: 'exact', ex: same.ex, score: 1, options: [] }

    const words = _mWords(norm)
    const found = records
      .flatMap(({ ex, words: others }) => {
        const overlap = words.filter((word) => others.has(word)).length
        const score = overlap / new Set([...words, ...others]).size
        return overlap ? { ex, score, covers: overlap === words.length } : []
      })
      .sort((a, b) => Number(b.covers) - Number(a.covers) || b.score - a.score)
    const [best, second] = found
    if (!best || best.score < LEAST) return none
    const isOpen = second && (best.score - second.score < CLEAR_LEAD || second.covers)
    return {
      level: isOpen ? 'choose' : best.score >= LIKELY ? 'high' : 'low',
      ex: best.ex,
      score: rounded(best.score),
      options: found
        .slice(0, OPTIONS)
        .map(({ ex, score }) => ({ id: ex.id, name: ex.name, score: rounded(score) })),
    }
  }
}
