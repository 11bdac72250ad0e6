/**
 * Finds the library exercise for a name written by a coach or the AI. Prefers the same name, then a name that contains
 * it or is contained in it, then the name with the most words in common.
 */
import { highest } from '../highest.ts'
import { onFirstUseFor } from '../on-first-use.ts'
import { type LibraryExercise, nameKey } from './exercise-library.ts'

const LEAST_SCORE = 0.25

/** Cached names and matches of a library. The editor looks up every exercise on each render. */
const namesOf = onFirstUseFor((library: readonly LibraryExercise[]) => {
  const candidates = library.map((exercise) => {
    const key = nameKey(exercise.name)
    const words = nameWords(key)
    return { exercise, key, words, wordSet: new Set(words) }
  })
  return {
    byId: new Map(library.map((exercise) => [exercise.id, exercise])),
    candidates: candidates.filter(({ key }) => key),
    answers: new Map<string, LibraryExercise | undefined>(),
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

export function findLibraryMatch<Exercise extends LibraryExercise>(
  name: string | null | undefined,
  library: readonly Exercise[],
): Exercise | undefined {
  const key = nameKey(name)
  if (!key) return undefined
  const names = namesOf(library)
  if (!names.answers.has(key)) names.answers.set(key, match(key, names.candidates))
  return names.answers.get(key) as Exercise | undefined
}

/**
 * Returns the current match of a name, followed by its earlier ones. Once a coach adds their own video, the name
 * matches the coach's record. Plans saved before that still refer to the record that it matched then.
 */
export function everyLibraryMatch(name: string, library: readonly LibraryExercise[]): LibraryExercise[] {
  const found: LibraryExercise[] = []
  let last = findLibraryMatch(name, library)
  let { candidates } = namesOf(library)
  while (last) {
    found.push(last)
    const mine = last
    if (!mine.isOwn) break
    candidates = candidates.flatMap((other) => {
      if (other.exercise !== mine) return other
      return mine.replaced ? { ...other, exercise: mine.replaced } : []
    })
    last = match(nameKey(name), candidates)
  }
  return found
}

/** Tells whether one name has all words of the other in a row. Others only have some words in common. */
export function isSameExercise(name: string, other: string): boolean {
  const [a, b] = [name, other].map((text) => ` ${nameWords(nameKey(text)).join(' ')} `) as [string, string]
  return a.trim() !== '' && b.trim() !== '' && (a.includes(b) || b.includes(a))
}

type Candidates = ReturnType<typeof namesOf>['candidates']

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
