/**
 * Finds the library exercise for a name written by a coach or the AI. There are two rules:
 * - `findSameExercise` for what trainees see or do, and for what is stored: videos, cues, muscles. It finds nothing rather
 *   than another exercise.
 * - `findLibraryMatch` for proposals to the coach, who decides: names with some words in common are enough.
 */
import { highest } from '../highest.ts'
import { onFirstUseFor } from '../on-first-use.ts'
import { type LibraryExercise, nameKey } from './exercise-library.ts'
import { areSameWords, isSameSpelling, spelledWords } from './exercise-spelling.ts'

const LEAST_SCORE = 0.25

/** Cached names and matches of a library. The editor looks up every exercise on each render. */
const namesOf = onFirstUseFor((library: readonly LibraryExercise[]) => {
  const candidates = library.map((exercise) => {
    const key = nameKey(exercise.name)
    const words = nameWords(key)
    return { exercise, key, words, wordSet: new Set(words), spelled: spelledWords(exercise.name) }
  })
  return {
    byId: new Map(library.map((exercise) => [exercise.id, exercise])),
    candidates: candidates.filter(({ key }) => key),
  }
})

/**
 * Splits a name into words of two letters or more. Splits at any white space, because names may hold non-breaking ones.
 */
export const nameWords = (name: string): string[] =>
  name.split(/[\s\-/,()]+/).filter((word) => word.length >= 2)

export const exerciseById = <Exercise extends LibraryExercise>(
  id: number | null | undefined,
  library: readonly Exercise[],
): Exercise | undefined => (id == null ? undefined : (namesOf(library).byId.get(id) as Exercise | undefined))

/** Returns a function that finds the exercise for a name, and keeps its answers for each library. */
function finder(find: (key: string, candidates: Candidates) => LibraryExercise | undefined) {
  const answersOf = onFirstUseFor(
    (_: readonly LibraryExercise[]) => new Map<string, LibraryExercise | undefined>(),
  )
  return <Exercise extends LibraryExercise>(
    name: string | null | undefined,
    library: readonly Exercise[],
  ): Exercise | undefined => {
    const key = nameKey(name)
    if (!key) return undefined
    const answers = answersOf(library)
    if (!answers.has(key)) answers.set(key, find(key, namesOf(library).candidates))
    return answers.get(key) as Exercise | undefined
  }
}

/**
 * Returns the exercise of this name, else one whose name contains it or is contained in it, else the one with the most
 * words in common.
 */
export const findLibraryMatch = finder(match)

/** Returns the exercise of this name, or else the first that `isSameExercise` accepts. */
export const findSameExercise = finder(sameIn)

/**
 * Returns the exercise of this name, followed by the earlier ones. Once a coach adds their own video, the name means the
 * coach's record. Plans saved before that still refer to the record that it meant then.
 */
export function everySameExercise(name: string, library: readonly LibraryExercise[]): LibraryExercise[] {
  const found: LibraryExercise[] = []
  let last = findSameExercise(name, library)
  let { candidates } = namesOf(library)
  while (last) {
    found.push(last)
    const mine = last
    if (!mine.isOwn) break
    candidates = candidates.flatMap((other) => {
      if (other.exercise !== mine) return other
      return mine.replaced ? { ...other, exercise: mine.replaced } : []
    })
    last = sameIn(nameKey(name), candidates)
  }
  return found
}

/** Tells whether one name has all words of the other in a row, or is only spelled differently. */
export const isSameExercise = (name: string, other: string): boolean =>
  hasSameWords(nameWords(nameKey(name)), nameWords(nameKey(other))) || isSameSpelling(name, other)

function hasSameWords(words: readonly string[], others: readonly string[]): boolean {
  const [a, b] = [` ${words.join(' ')} `, ` ${others.join(' ')} `]
  return words.length > 0 && others.length > 0 && (a.includes(b) || b.includes(a))
}

type Candidates = ReturnType<typeof namesOf>['candidates']

function sameIn(key: string, candidates: Candidates): LibraryExercise | undefined {
  const [words, spelled] = [nameWords(key), spelledWords(key)]
  const found =
    candidates.find((other) => other.key === key) ??
    candidates.find((other) => hasSameWords(words, other.words)) ??
    candidates.find((other) => areSameWords(spelled, other.spelled))
  return found?.exercise
}

function match(key: string, candidates: Candidates): LibraryExercise | undefined {
  const near =
    candidates.find((other) => other.key === key) ??
    candidates.find((other) => other.key.includes(key) || key.includes(other.key))
  if (near) return near.exercise

  const words = nameWords(key)
  const best = highest(candidates, (other) => {
    const shared = words.filter((word) => other.wordSet.has(word)).length
    return shared && shared / Math.max(words.length, other.words.length)
  })
  return best && best.score >= LEAST_SCORE ? best.item.exercise : undefined
}
