/**
 * Finds the library exercise for a name written by a coach or the AI. There are two rules:
 * - `findSameExercise` for what trainees see or do, and for what is stored: videos, cues, muscles. It finds nothing rather
 *   than another exercise.
 * - `findLibraryMatch` for proposals to the coach, who decides: names with some words in common are enough.
 */
import { highest } from '../highest.ts'
import { onFirstUse, onFirstUseFor } from '../on-first-use.ts'
import { libraryName } from './exercise-identity.ts'
import { type LibraryExercise, nameKey } from './exercise-library.ts'
import { areSameWords, spelledWords } from './exercise-spelling.ts'
import { hasSameWords, mainWords, namesExercise, nameWords } from './exercise-words.ts'

const LEAST_SCORE = 0.25

/** Cached names and matches of a library. The editor looks up every exercise on each render. */
const namesOf = onFirstUseFor((library: readonly LibraryExercise[]) => {
  const candidates = library.map((exercise) => {
    const key = nameKey(exercise.name)
    const words = nameWords(key)
    return {
      exercise,
      key,
      words,
      wordSet: new Set(words),
      spelled: spelledWords(exercise.name),
      main: mainWords(exercise.name),
      // Some have a second name in parentheses.
      names: exercise.name.split(/[()]/).map((name) => mainWords(name).join(' ')),
    }
  })
  return {
    byId: new Map(library.map((exercise) => [exercise.id, exercise])),
    candidates: candidates.filter(({ key }) => key),
  }
})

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

/** Returns the exercise of this name, or of another name for it, or else the first that has all its words in a row. */
export const findSameExercise = finder(sameIn)

/** Returns what version 1.0.0 found for a name, and stored with the plan: the walking lunge for "הליכה". */
export const foundIn100 = finder(
  (key, candidates) =>
    (candidates.find((other) => other.key === key) ?? foundByWords(key, candidates))?.exercise,
)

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

type Candidates = ReturnType<typeof namesOf>['candidates']

function sameIn(key: string, candidates: Candidates): LibraryExercise | undefined {
  const main = mainWords(key)
  const text = main.join(' ')
  const exact = candidates.find((other) => other.key === key)
  if (exact || !text) return exact?.exercise
  if (!namesExercise(main) && !otherNames().has(text))
    return candidates.find((other) => other.names.includes(text))?.exercise
  const name = nameKey(otherNames().get(text) ?? libraryName(key))
  const found =
    candidates.find((other) => other.key === name) ??
    foundByWords(key, candidates) ??
    (main.length > 1 ? candidates.find((other) => hasSameWords(main, other.main)) : undefined)
  return found?.exercise
}

/** Names that find another exercise here than in the trainees' records, which join some: a video shows only one. */
export const OTHER_NAMES: Readonly<Record<string, string>> = {
  'לחיצת חזה בשכיבה עם מוט': 'בנץ פרס',
  'פרפר חזה במכונה (פק דק)': 'פרפר במכונה',
  'שכיבות סמיכה רגילות (פוש אפס)': 'פוש אפ, push up, pushup',
  'הרחקות לצדדים עם משקולות (הרחקת כתפיים)': 'הרחקה לצדדים, הרחקות כתפיים, lateral raise',
  'חתירה בהטיה עם מוט (חתירה במוט)':
    'חתירה במוט, חתירה במוט חופשי, חתירה בהטיה, barbell row, bent over row, bent over barbell row',
  'חתירה עם כבל בישיבה': 'חתירה',
  'מתח באחיזה רחבה (פול אפ, מתח רחב)': 'מתח, pull up, pullup',
  'לחיצת כתפיים עם משקולות בישיבה': 'לחיצת כתפיים, לחיצת כתפיים עם משקולות',
  "לאנג' לאחור עם משקולות (לאנץ)": 'לאנץ',
  'דדליפט קלאסי': 'דדליפט במוט',
  'כפיפת מרפקים עם משקולות (יד קדמית)': 'יד קדמית עם משקולות, יד קדמית בדאמבלים, dumbbell curl',
  'פשיטת מרפקים עם חבל בפולי עליון': 'יד אחורית עם חבל',
  'חתירה עם משקולות יד': 'חתירה עם משקולת',
  'לחיצת כתפיים במכונה בישיבה': 'כתפיים במכונה',
}

const otherNames = onFirstUse(
  () =>
    new Map(
      Object.entries(OTHER_NAMES).flatMap(([name, others]) =>
        others.split(', ').map((other) => [mainWords(other).join(' '), name]),
      ),
    ),
)

function foundByWords(key: string, candidates: Candidates): Candidates[number] | undefined {
  const [words, spelled] = [nameWords(key), spelledWords(key)]
  return (
    candidates.find((other) => hasSameWords(words, other.words)) ??
    candidates.find((other) => areSameWords(spelled, other.spelled))
  )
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
