/**
 * What the AI has understood from a request for a plan. It says so at the beginning of its answer. The plan is then held
 * to what the request forbids, because the AI doesn't always keep to it.
 */
import { withoutFinalLetters } from '../final-letters.ts'
import { goalAsked, goalWord } from '../goal.ts'
import { recordIn, textOf } from '../json.ts'
import { menuGoalOf } from '../nutrition/menu-goal.ts'
import { isRefusal, refusalsIn } from '../request-clauses.ts'
import { type LibraryExercise, plainMarks } from './exercise-library.ts'
import { findLibraryMatch } from './exercise-match.ts'
import { nameWords } from './exercise-words.ts'
import type { Day } from './plan.ts'
import { hasCustomStructure } from './plan-request.ts'
import { SUPERSET, withoutExercise } from './supersets.ts'

export interface AskedPlan {
  request: string
  /** Whether the prompt had the rules for powerlifting. */
  isForPowerlifting: boolean
  hasTemplate: boolean
  hasFile: boolean
  /** Whether the trainee already has a plan, which the request may mean to change. */
  hasPlan: boolean
}

interface UnderstoodPlan {
  /** The request changes the present plan, and is not for a new one. */
  isChange: boolean
  /** The goal that the request names, such as "cut". Empty if it names none. */
  goal: string
  isForPowerlifting: boolean
  /** Who decided how the week is divided: the request or its file, the coach's default template, or the platform's method. */
  split: 'request' | 'template' | 'method'
  /** What the request forbids: "סקוואט", "יום שישי", or in its own words "בלי קפיצות". */
  avoid: string[]
}

/** Reads the answer's first record, and returns it with the days. For what it leaves out, the request's own words count. */
export function readUnderstoodPlan(
  answer: readonly unknown[],
  asked: AskedPlan,
): { understood: UnderstoodPlan; days: readonly unknown[] } {
  const first = recordIn(answer[0])
  const isSaid = 'understood' in first
  const { goal, powerlifting, split, avoid } = isSaid ? first : {}
  const bySplit = asked.hasFile || hasCustomStructure(asked.request) ? 'request' : 'template'
  const by = split === 'request' || split === 'template' || split === 'method' ? split : bySplit
  return {
    understood: {
      isChange: first.understood === 'change' && asked.hasPlan && !asked.hasFile,
      goal: typeof goal === 'string' ? menuGoalOf(goal) : goalAsked(asked.request),
      isForPowerlifting: typeof powerlifting === 'boolean' ? powerlifting : asked.isForPowerlifting,
      split: by === 'template' && !asked.hasTemplate ? 'method' : by,
      avoid: Array.isArray(avoid)
        ? avoid.map((words) => textOf(words).trim()).filter(Boolean)
        : refusalsIn(asked.request),
    },
    days: isSaid ? answer.slice(1) : answer,
  }
}

const SPLIT_WORDS = { request: 'חלוקה לפי הבקשה', template: 'חלוקה לפי התבנית', method: '' }

/** "זוהתה בקשה לתוכנית חדשה — מסה, חלוקה לפי התבנית, בלי סקוואט" */
export function understoodPlanWords({
  goal,
  isForPowerlifting,
  split,
  avoid,
}: Omit<UnderstoodPlan, 'isChange'>): string {
  const named = [
    goal && goalWord(goal),
    isForPowerlifting && 'פאוורליפטינג',
    SPLIT_WORDS[split],
    ...avoid.map((words) => (isRefusal(words) ? words : `בלי ${words}`)),
  ].filter(Boolean)
  return named.length ? `זוהתה בקשה לתוכנית חדשה — ${named.join(', ')}` : 'זוהתה בקשה לתוכנית חדשה'
}

/**
 * Removes the exercises that the request forbids, with the days that have no others, and the supersets if it forbids those.
 * `removed` has the exercises' names.
 */
export function withoutForbidden(
  days: readonly Day[],
  avoid: readonly string[],
  library: readonly LibraryExercise[],
): { days: Day[]; removed: string[] } {
  const isForbidden = forbidding(avoid, library)
  const mayJoin = !avoid.some((words) => SUPERSET.test(words))
  const removed: string[] = []
  const kept = days.map((day) => {
    const exercises = day.exercises
      .filter(({ name }) => isForbidden(name))
      .reduce((left, exercise) => {
        removed.push(exercise.name)
        return withoutExercise(left, left.indexOf(exercise))
      }, day.exercises)
    return mayJoin
      ? { ...day, exercises }
      : { ...day, exercises: exercises.map((exercise) => ({ ...exercise, linked_next: false })) }
  })
  return { days: kept.filter(({ exercises }, i) => exercises.length || !days[i]!.exercises.length), removed }
}

/** Returns the library without what the request forbids by name, so that the AI can't choose it. */
export function allowedIn(library: readonly LibraryExercise[], request: string): readonly LibraryExercise[] {
  const isForbidden = forbidding(refusalsIn(request), library)
  const allowed = library.filter(({ name }) => !isForbidden(name))
  return allowed.length ? allowed : library
}

/** Returns a check for exercises by their name: that names something forbidden, or the exercise trains that muscle. */
function forbidding(
  avoid: readonly string[],
  library: readonly LibraryExercise[],
): (exercise: string) => boolean {
  const muscles = new Set(library.flatMap((exercise) => stemsIn(musclesOf(exercise))))
  const isMuscle = (words: string) => isIn(muscles, words)
  const forbidden = avoid.flatMap((words) => {
    const things = forbiddenThings(words)
    // "בלי לחיצות חזה וכתפיים" forbids presses, and not everything for the shoulders.
    return things.every(isMuscle) && !IS_JUST_NO.test(words)
      ? things
      : things.filter((thing) => !isMuscle(thing))
  })
  return (name) => {
    const words = new Set(stemsIn(name))
    const match = findLibraryMatch(name, library)
    const trained = new Set(match && stemsIn(musclesOf(match)))
    return forbidden.some((thing) => isIn(isMuscle(thing) ? trained : words, thing))
  }
}

const musclesOf = ({ muscle_group, sub_muscle_group }: LibraryExercise) =>
  `${muscle_group} ${sub_muscle_group}`

const VERB = 'לעשות|לתת|לשים|להכניס'
const JUST_NO = `לא(?! (?:${VERB}|עוש|יכול|אוהב|רוצ))`
/** "לא כתפיים" may only be about the emphasis, but "לא סקוואט" forbids it. */
const IS_JUST_NO = new RegExp(`^(?:רק )?ו?${JUST_NO}`)
/** "בלי X", "אסור לה X", "לא אוהבת X": X alone is forbidden by its name, but "X כבד" names no exercise. */
const NO_THING = new RegExp(
  `(?<!\\p{L})[וש]?(?:בלי|ללא|אין|without|חוץ|מלבד|למעט|אסור(?:ה|ים|ות)?|אסר(?:ה|ו)?|שונא(?:ת|ים)?|לא (?:${VERB}|עוש\\p{L}+|יכול\\p{L}*|אוהב\\p{L}*|רוצ\\p{L}+)|אל ת(?:י?תן|י?תני|שים|שימי|כניס|כניסי|עשה|עשי|וסיף|וסיפי)|${JUST_NO})(?: ל[והי]| לה[םן]| על(?:יו|יה))?(?: (?:${VERB}))? (.+)$`,
  'u',
)
/** "X אסור", "X לא" */
const THING_NO = /^(.+) (?:אסור(?:ה|ים|ות)?|לא)$/u

/** "בלי סקוואט ודדליפט" forbids two things. */
const forbiddenThings = (words: string): string[] =>
  ((isRefusal(words) ? (THING_NO.exec(words) ?? NO_THING.exec(words))?.[1] : words) ?? '')
    .split(/\s+(?:או\s+|ו(?=\p{L}{3}))/u)
    .filter((thing) => stemsIn(thing).length)

/** Words that name nothing. "בלי משקל" asks for the exercises that have "משקל גוף" in their name. */
const FILLER = /^(?:תרגיל.*|אימונ.*|עבוד.*|לעשות|שום|כל|עם|של|על|את|או|יותר|בכלל|משקל|משקלים)$/

/** Returns the words without their endings, each also without a preposition: "במשקולות" gives "משקול", too. */
const stemsIn = (text: string): string[] =>
  nameWords(plainMarks(text).toLowerCase().replace(/['"]/g, ''))
    .filter((word) => !FILLER.test(word))
    .flatMap(stemsOf)

const stemsOf = (word: string): string[] => [
  stemOf(word),
  ...(/^[בלהמ]\p{L}{3}/u.test(word) ? [stemOf(word.slice(1))] : []),
]

const stemOf = (word: string): string =>
  withoutFinalLetters(word.replace(/יי/g, 'י').replace(/(?<=\p{L}{2})(?:ים|ות|[תהי])$/u, ''))

/** Whether all words of `thing` are among the stems. */
const isIn = (stems: ReadonlySet<string>, thing: string): boolean =>
  nameWords(thing).every(
    (word) => stemsIn(word).length === 0 || stemsIn(word).some((stem) => stems.has(stem)),
  )
