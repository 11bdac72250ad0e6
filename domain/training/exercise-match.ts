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
import { hasSameWords, hasWords, mainWords, namesExercise, nameWords } from './exercise-words.ts'

const LEAST_SCORE = 0.25

/** Cached names and matches of a library. The editor looks up every exercise on each render. */
const namesOf = onFirstUseFor((library: readonly LibraryExercise[]) => {
  const candidates = library.map((exercise) => {
    const key = nameKey(exercise.name)
    const words = nameWords(key)
    // Some have a second name in parentheses: "לחיצת רגליים (לג פרס) בעמידה רחבה".
    const [first = '', second, rest = ''] = exercise.name.split(/[()]/)
    const names = [first, ...(second?.split(',') ?? [])].map((start) => longWords(start + rest))
    return {
      exercise,
      key,
      words,
      wordSet: new Set(words),
      spelled: spelledWords(exercise.name),
      all: sorted(mainWords(exercise.name)),
      main: longWords(exercise.name),
      letters: letters(exercise.name),
      first: first + rest,
      placed: placedWords(first + rest),
      begin: names[0]!.join(' '),
      names: names.map(sorted),
    }
  })
  return {
    byId: new Map(library.map((exercise) => [exercise.id, exercise])),
    candidates: candidates.filter(({ key }) => key),
  }
})

const sorted = (words: readonly string[]) => words.toSorted().join(' ')

const longWords = (name: string) => mainWords(name).filter((word) => word.length > 1)

/** Returns the single letters in a name, which stand for a bar or handle: "חתירת T", "ידית V". */
const letters = (name: string) => mainWords(name).filter((word) => /^[a-z]$/.test(word))

/** Returns a name's words, and a place as one word: "הרמת רגליים על מקבילים" doesn't contain the exercise "מקבילים". */
const placedWords = (name: string) =>
  spelledWords(name.replace(/ על (?=\S)/g, ' על')).filter((word) => word.length > 1)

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

/**
 * Returns the exercise that a name means: the one with this name, its main words or another name for it, or else one whose name
 * contains it or is contained in it.
 */
export const findSameExercise = finder(sameIn)

/** Returns what version 1.0.0 found for a name, and stored with the plan: the walking lunge for "הליכה". */
export const foundIn100 = finder(
  (key, candidates) =>
    (candidates.find((other) => other.key === key) ?? foundByWords(key, candidates))?.exercise,
)

/** Returns what version 1.1.0 found where it found another exercise: the push press for "לחיצת כתפיים עם מוט". */
export const foundIn110 = finder((key, candidates) => {
  const main = longWords(key)
  if (!namesExercise(main)) return undefined
  const found = foundByWords(key, candidates) ?? candidates.find((other) => hasSameWords(main, other.main))
  return found?.exercise
})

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
  const all = sorted(mainWords(key))
  const otherName = nameKey(otherNames().get(all))
  const exact =
    candidates.find((other) => other.key === key) ??
    (all ? candidates.find((other) => other.all === all) : undefined) ??
    candidates.find((other) => other.key === otherName)
  if (exact) return exact.exercise
  const said = letters(key)
  const alike = said.length
    ? candidates.filter((other) => said.every((letter) => other.letters.includes(letter)))
    : []
  return (sameByWords(key, alike) ?? sameByWords(key, candidates))?.exercise
}

/** Prefers exercises that have exactly the main words of a name to those that only contain them or are contained. */
function sameByWords(key: string, candidates: Candidates): Candidates[number] | undefined {
  const main = longWords(key)
  const anyOrder = sorted(main)
  const named = anyOrder ? candidates.find(({ names }) => names.includes(anyOrder)) : undefined
  const otherName = otherNames().get(anyOrder)
  if (!namesExercise(main) && !otherName) return named
  const name = nameKey(otherName ?? libraryName(main))
  const found = candidates.find((other) => other.key === name) ?? named
  if (found) return found

  const [words, spelled, placed] = [nameWords(key), spelledWords(key), placedWords(key)]
  const { length } = letters(key)
  const misspelled = candidates.find(
    (other) => other.letters.length === length && areSameWords(placed, other.placed),
  )
  // "לחיצת כתפים" means what "לחיצת כתפיים" does, and not "לחיצת כתפיים (ארנולד)".
  if (misspelled) return sameByWords(nameKey(misspelled.first), candidates)
  return (
    candidates.find((other) => areSameWords(spelled, other.spelled)) ??
    candidates.find((other) =>
      main.length > 1 ? hasWords(other.main, main) : hasWords(other.words, words),
    ) ??
    containedIn(key, candidates)
  )
}

/** Returns the exercise whose name a longer one contains: the first, and of two that begin together, the longer. */
function containedIn(key: string, candidates: Candidates) {
  const main = longWords(key)
  const [typed, typedMain] = [` ${placedWords(key).join(' ')} `, `${main.join(' ')} `]
  const inside = candidates
    .map((other) => ({
      other,
      start: typedMain.startsWith(`${other.begin} `) ? 0 : typed.indexOf(` ${other.placed.join(' ')} `),
    }))
    .filter(({ start }) => start >= 0)
  // "לחיצת כתפיים (ארנולד)" says too little without its second name.
  if (!inside.some(({ other }) => other.names.length === 1 || hasWords(main, other.main))) return undefined
  const found = inside.sort((a, b) => a.start - b.start || b.other.placed.length - a.other.placed.length)[0]!
    .other
  // "מקבילים על כיסא איטי" begins with more than "מקבילים": with another name for the bench dip.
  const words = mainWords(key)
  const begins = words.map((_, last) => words.slice(0, last)).slice(found.begin.split(' ').length + 1)
  const otherName = begins
    .map((begin) => otherNames().get(sorted(begin)) ?? libraryName(begin))
    .findLast(Boolean)
  return candidates.find((other) => other.key === nameKey(otherName)) ?? found
}

/** Names that find another exercise here than in the trainees' records, which join some: a video shows only one. */
export const OTHER_NAMES: Readonly<Record<string, string>> = {
  'לחיצת חזה בשכיבה עם מוט': "בנץ פרס, בנצ' פרס, בנץ",
  'לחיצת חזה בשכיבה עם משקולות': 'לחיצת חזה בדמבלים',
  'פרפר חזה במכונה (פק דק)': 'פרפר במכונה',
  'שכיבות סמיכה רגילות (פוש אפס)': 'שכיבת סמיכה, פוש אפ, push up, pushup',
  'הרחקות לצדדים עם משקולות (הרחקת כתפיים)': 'הרחקה לצדדים, הרחקה לצד, הרחקות כתפיים, lateral raise',
  'הרמות קדמיות עם משקולות': 'הרמה קדמית',
  'חתירה בהטיה עם מוט (חתירה במוט)':
    'חתירה במוט, חתירה במוט חופשי, חתירה בהטיה, barbell row, bent over row, bent over barbell row',
  'חתירה עם כבל בישיבה': 'חתירה, חתירה בישיבה',
  'חתירת T (טי באר)': 'חתירה T, חתירה עם מוט T, חתירה טי באר',
  'משיכת פולי עליון באחיזה רחבה - פרונציה': 'פולי עליון עם מוט',
  'פולי עליון עם ידית V': 'פולי עליון עם מוט V',
  'פולי עליון באחיזה ניטרלית (לאט פולדאון)': 'פולי עליון עם חבל',
  'מתח באחיזה רחבה (פול אפ, מתח רחב)': 'מתח, מתח במשקל גוף, pull up, pullup',
  'עליות מתח Chin Up': "צ'ין אפ",
  'עליות על קופסה עם משקולות (סטפ אפ)': 'עליות על קופסה',
  'לחיצת כתפיים עם משקולות בישיבה': 'לחיצת כתפיים, לחיצת כתף, לחיצת כתפיים עם משקולות',
  'לחיצת כתפיים בעמידה עם מוט': 'לחיצת כתפיים במוט, מיליטרי, מיליטרי פרס, אוברהד פרס',
  "לאנג' לאחור עם משקולות (לאנץ)": 'לאנץ',
  'דדליפט קלאסי': 'דדליפט במוט, דד ליפט',
  'דדליפט רומני עם משקולות (RDL)': 'דדליפט רומני דמבלים, דדליפט רומני דאמבלים',
  'דדליפט עם רגל אחת': 'דדליפט רומני חד רגלי',
  'פשיטת ברכיים במכונה (לג אקסטנשן)': 'פשיטת ברך, פשיטת ברך במכונה',
  'כפיפת ברכיים בשכיבה במכונה (לג קרל)': 'כפיפת ברך',
  'כפיפת מרפקים עם משקולות (יד קדמית)': 'יד קדמית עם משקולות, יד קדמית בדאמבלים, קרל, dumbbell curl',
  'כפיפת מרפקים עם מוט ישר (יד קדמית במוט)': 'כפיפת מרפקים עם מוט',
  'כפיפת מרפקים עם מוט W (בייספס קרל)': 'כפיפת מרפק, יד קדמית עם מוט W',
  'פשיטת מרפקים עם חבל בפולי עליון': 'יד אחורית עם חבל',
  'פשיטת מרפקים בפולי עליון': 'פשיטת מרפק, פושדאון, יד אחורית בפולי, יד אחורית בפולי עליון',
  'גוד מורנינג עם גומייה': 'גוד מורנינג גומי, גוד מורנינג גומיה',
  'פשיטת מרפקים בכבל עם ידית V (פוש דאון)': 'פשיטת מרפקים בפולי עליון V, יד אחורית V',
  מקבילים: 'מקבילים במשקל גוף',
  'דיפס (מקבילים)': 'יד אחורית במקבילים, דיפס מקבילים במשקל גוף',
  'מקבילים על ספסל':
    'מקבילים על כיסא, מקבילים על כסא, מקבילים על הכיסא, מקבילים על כיסאות, מקבילים בין כיסאות, מקבילים בין שני כיסאות, מקבילים על שני כיסאות, מקבילים על ספה, מקבילים אחוריים, מקבילים בין ספסלים, מקבילים בין שני ספסלים, מקבילים עם רגליים על ספסל',
  'חתירה עם משקולות יד': 'חתירה עם משקולת',
  'לחיצת כתפיים במכונה בישיבה': 'כתפיים במכונה',
  'פאוור קלין עם מוט': 'קלין',
  'הרמות ברכיים על מתקן מקבילים': 'הרמות ברכיים במקבילים, הרמת ברכיים במקבילים',
}

const otherNames = onFirstUse(
  () =>
    new Map(
      Object.entries(OTHER_NAMES).flatMap(([name, others]) =>
        others.split(', ').map((other) => [sorted(mainWords(other)), name]),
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
