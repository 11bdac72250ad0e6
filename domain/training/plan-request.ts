/** Requests for AI-built plans: the choices of workouts a week and muscle focus, and what the typed text implies. */
import { isWoman } from '../genders.ts'
import { refusalsIn, wishesIn } from '../request-clauses.ts'

export const WORKOUTS_A_WEEK = [2, 3, 4, 5, 6] as const

export const FOCUS_HE: Readonly<Record<string, string>> = {
  chest: 'חזה',
  back: 'גב',
  legs: 'רגליים',
  glutes: 'ישבן',
  shoulders: 'כתפיים',
  arms: 'ידיים',
  arms_chest: 'ידיים וחזה',
}

/** What the AI is told about the trainee. */
export interface PlannedFor {
  gender: string | null
  age: number | null
  height: number | null
  current_weight: number | null
  activity_level: string | null
  /** As stored. The trainee can write it too. */
  injuries: unknown
}

/** Recommends three workouts a week for women, and four otherwise. */
export const recommendedWorkouts = (trainee?: PlannedFor): number => (isWoman(trainee?.gender) ? 3 : 4)

/** Returns the prompt lines with what was chosen, what applies otherwise, and for whom the plan is. */
export function planPickerLine(workouts: number | null, focus: string, trainee?: PlannedFor): string {
  const chosen = [workouts && `${workouts} אימונים בשבוע`, focus && `דגש ${FOCUS_HE[focus] ?? focus}`]
  // Nobody chose these, so a request for five days or for a muscle comes first.
  const usual = [
    !workouts && `${recommendedWorkouts(trainee)} אימונים בשבוע`,
    !focus && 'ללא דגש לקבוצת שריר מסוימת',
  ]
  const facts = [
    trainee?.gender && `מגדר: ${isWoman(trainee.gender) ? 'אישה' : 'גבר'}`,
    trainee?.age && `גיל ${trainee.age}`,
    trainee?.height && `גובה ${trainee.height} ס"מ`,
    trainee?.current_weight && `משקל ${trainee.current_weight} ק"ג`,
    trainee?.activity_level && `רמת פעילות: ${trainee.activity_level}`,
  ]
  const line = (parts: unknown[], start = '') => {
    const text = parts.filter(Boolean).join(' · ')
    return text && start + text
  }
  return [line(chosen), line(usual, 'אם הבקשה לא אומרת אחרת: '), line(facts)].filter(Boolean).join('\n')
}

/** Names of a whole week's split. */
const SPLIT = /ppl|a\/b|(?<![a-z])abc?d?(?![a-z])|full.?body|פול.?בו?א?די|כל הגוף|עליון.{1,3}תחתון/i
const MUSCLE = 'גב|חזה|רגל|כתפ|יד|ישבן|בטן|עליון|תחתון|דחיפה|משיכה|legs'
/** One day of a split: "push", "יום א׳ — חזה", "A - גב", "יום רגליים". A day of the week alone only says when. */
const SPLIT_DAY = new RegExp(
  `push|pull|upper|lower|(?:(?<!\\p{L})[a-f](?=\\s*[:–-])|(?:יום|אימון) (?:[א-ו]|[a-f]|[1-6]|ראשון|שני|שלישי|רביעי|חמישי|שישי)(?!\\p{L}))[^\\n]*?(?<!\\p{L})(?:${MUSCLE})|(?:יום|אימון) (?:${MUSCLE})`,
  'giu',
)
const LONG_REQUEST = 80

/**
 * Tells whether the request describes its own weekly split: it names the split or two of its days, or is long and names
 * one day.
 */
export function hasCustomStructure(request: string): boolean {
  const wishes = wishesIn(request)
  const days = new Set(wishes.toLowerCase().match(SPLIT_DAY))
  return SPLIT.test(wishes) || days.size > (request.length > LONG_REQUEST ? 0 : 1)
}

const POWERLIFTING = /פאוור ?ליפט|power ?lift|כוח מי?רבי|1 ?rm|תחרות (?:הרמת )?כוח|שלוש ההרמות/i

/** Tells whether to use the powerlifting rules, by the words of the request, or else by the trainee's goal. */
export const isPowerlifting = (goal: string | null, request: string): boolean =>
  POWERLIFTING.test(wishesIn(request)) ||
  (goal === 'powerlifting' && !refusalsIn(request).some((refusal) => POWERLIFTING.test(refusal)))
