/**
 * Finds the library exercise for a name written by a coach or the AI. Prefers the same name, then a name that contains
 * it or is contained in it, then the name with the most words in common.
 */
import { type LibraryExercise, nameKey } from './exercise-library.ts'

const LEAST_SCORE = 0.25

/** Cached names and matches of a library. The editor looks up every exercise on each render. */
interface KnownNames {
  byId: Map<number, LibraryExercise>
  entries: { entry: LibraryExercise; key: string; words: string[]; wordSet: Set<string> }[]
  answers: Map<string, LibraryExercise | undefined>
}

const known = new WeakMap<readonly LibraryExercise[], KnownNames>()

function namesOf(library: readonly LibraryExercise[]): KnownNames {
  let names = known.get(library)
  if (!names) {
    const entries = library.map((entry) => {
      const key = nameKey(entry.name)
      const words = nameWords(key)
      return { entry, key, words, wordSet: new Set(words) }
    })
    names = {
      byId: new Map(library.map((entry) => [entry.id, entry])),
      entries: entries.filter(({ key }) => key),
      answers: new Map(),
    }
    known.set(library, names)
  }
  return names
}

/**
 * Splits a name into words of two letters or more. Splits at any white space, because names may hold non-breaking ones.
 */
export const nameWords = (name: string): string[] =>
  name.split(/[\s\-/,()]+/).filter((word) => word.length >= 2)

export const exerciseById = <Entry extends LibraryExercise>(
  id: number | null | undefined,
  library: readonly Entry[],
): Entry | undefined => (id == null ? undefined : (namesOf(library).byId.get(id) as Entry | undefined))

export function findLibraryMatch<Entry extends LibraryExercise>(
  name: string | null | undefined,
  library: readonly Entry[],
): Entry | undefined {
  const key = nameKey(name)
  if (!key) return undefined
  const names = namesOf(library)
  if (!names.answers.has(key)) names.answers.set(key, match(key, names))
  return names.answers.get(key) as Entry | undefined
}

/**
 * Returns the current match of a name, followed by its earlier ones. Once a coach adds their own video, the name
 * matches the coach's record. Plans saved before that still refer to the record that it matched then.
 */
export function everyLibraryMatch(name: string, library: readonly LibraryExercise[]): LibraryExercise[] {
  const found: LibraryExercise[] = []
  let last = findLibraryMatch(name, library)
  let { entries } = namesOf(library)
  while (last) {
    found.push(last)
    const mine = last
    if (!mine.isOwn) break
    entries = entries.flatMap((other) => {
      if (other.entry !== mine) return other
      return mine.replaced ? { ...other, entry: mine.replaced } : []
    })
    last = match(nameKey(name), { entries })
  }
  return found
}

function match(key: string, { entries }: Pick<KnownNames, 'entries'>): LibraryExercise | undefined {
  const near =
    entries.find((other) => other.key === key) ??
    entries.find((other) => other.key.includes(key) || key.includes(other.key))
  if (near) return near.entry

  const words = nameWords(key)
  let best: LibraryExercise | undefined
  let bestScore = 0
  for (const other of entries) {
    const shared = words.filter((word) => other.wordSet.has(word)).length
    const score = shared && shared / Math.max(words.length, other.words.length)
    if (score <= bestScore) continue
    best = other.entry
    bestScore = score
  }
  return bestScore >= LEAST_SCORE ? best : undefined
}
