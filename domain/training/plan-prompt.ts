/** Builds the AI prompt for a training plan, including the list of exercises that the AI may use. */
import { wishesIn } from '../request-clauses.ts'
import { equipmentIn } from './equipment.ts'
import { isFilmed, type LibraryExercise } from './exercise-library.ts'
import {
  answerRules,
  DAY_RULES,
  FILE_RULES,
  IRON_RULES,
  POWERLIFTING_RULES,
  understoodRules,
  WEEK_RULES,
} from './plan-method.ts'

interface PlanPromptInput {
  /** The request as typed by the coach, or by a trainee without a coach. */
  prompt?: string
  /** From `planPickerLine`. */
  pickerLine?: string
  /** From `templateSection`. Left out for a file, which has its own structure. */
  templateSection?: string
  /** From `buildExerciseList`. */
  exerciseList?: string
  /** From `exampleNames`. */
  example?: readonly string[]
  hasFile?: boolean
  /** The trainee already has a plan, which the request may mean to change. */
  hasPlan?: boolean
  isForPowerlifting?: boolean
  /** The trainee's injuries, from `injuryLines`. They end the prompt, because they outrank all of it. */
  health?: string
}

/** The longest answer, in tokens. Six workouts need more than half of it. */
export const PLAN_TOKENS = 8192

export const buildPlanPrompt = ({
  prompt = '',
  pickerLine = '',
  templateSection = '',
  exerciseList = '',
  example = [],
  hasFile,
  hasPlan = false,
  isForPowerlifting,
  health = '',
}: PlanPromptInput): string =>
  [
    'אתה מערכת בניית תוכניות האימון של הפלטפורמה. בנה אך ורק לפי השיטה שלה, שכתובה כאן, ולא לפי שיטות כושר כלליות.',
    `## הבקשה\n"${prompt}"`,
    `## מה שנבחר — גובר על כל ניחוש מתוך הטקסט\n${pickerLine}`,
    understoodRules(hasPlan && !hasFile),
    hasFile ? FILE_RULES : templateSection,
    IRON_RULES,
    isForPowerlifting ? POWERLIFTING_RULES : '',
    exerciseList,
    WEEK_RULES,
    DAY_RULES,
    answerRules(example),
    health && `## לפני הכול — הבריאות של המתאמן\n${health}`,
  ]
    .map((section) => section.trim())
    .filter(Boolean)
    .join('\n\n')

/** Returns the section with the coach's default week. The AI leaves it aside if the request describes another one. */
export const templateSection = (template: string): string =>
  `## תבנית ברירת מחדל — חובה לפעול לפיה:\n${template}\nהבקשה נוקבת במספר ימים אחר — מספר הימים לפי הבקשה, בסגנון התבנית.
הבקשה עצמה מתארת איך השבוע מתחלק — החלוקה שלה במקום התבנית. יום שבו אי אפשר להתאמן אינו חלוקה.`

/** Words that ask for a muscle group. They also match inside other words: "מתח" matches "מתחילים". */
const PROMPT_GROUP_HINTS: Readonly<Record<string, readonly string[]>> = {
  חזה: ['חזה', 'push', 'דחיפה'],
  גב: ['גב', 'pull', 'משיכה', 'מתח'],
  כתפיים: ['כתפ', 'shoulder', 'push', 'דחיפה'],
  ידיים: ['יד ', 'ידיים', 'טרייספס', 'יד קדמית', 'יד אחורית', 'arms', 'push', 'pull'],
  רגליים: ['רגל', 'רגליים', 'legs', 'סקוואט', 'squat', 'ישבן', 'גלוט', 'leg'],
  בטן: ['בטן', 'core', 'ליבה', 'abs'],
  צוואר: ['צוואר', 'neck'],
}

type ListedExercise = Pick<LibraryExercise, 'name' | 'muscle_group' | 'video' | 'thumb'>

const MOST_NAMES = 60
const MOST_NAMES_UNASKED = 18

/**
 * Returns the exercise names that the AI may use, by muscle group. Shortens the groups that the request doesn't mention, but
 * keeps all exercises for the equipment that it names.
 */
function listedNames(library: readonly ListedExercise[], request: string): Map<string, string[]> {
  const groups = new Map<string, ListedExercise[]>()
  for (const exercise of library) {
    const group = exercise.muscle_group || 'אחר'
    groups.set(group, [...(groups.get(group) ?? []), exercise])
  }
  const text = wishesIn(request).toLowerCase()
  const hints = new Map(Object.entries(PROMPT_GROUP_HINTS))
  const asked = [...groups.keys()].filter((group) => hints.get(group)?.some((word) => text.includes(word)))
  const most = (group: string) => (!asked.length || asked.includes(group) ? MOST_NAMES : MOST_NAMES_UNASKED)
  const equipment = equipmentIn(request)
  const namesOf = (group: string, exercises: readonly ListedExercise[]) => {
    const names = exercises.toSorted((a, b) => usefulness(b) - usefulness(a)).map(({ name }) => name)
    const fitting = equipment ? names.filter(equipment.fits).slice(0, MOST_NAMES) : []
    if (equipment?.isAll && fitting.length) return fitting
    return [...new Set([...names.slice(0, most(group)), ...fitting])]
  }
  return new Map([...groups].map(([group, exercises]) => [group, namesOf(group, exercises)]))
}

/** Lists the exercise names for the prompt. */
export function buildExerciseList(
  library: readonly ListedExercise[] | null | undefined,
  request: string,
): string {
  // An empty list would forbid every exercise, so say that the library is still loading.
  if (!library?.length) return '## מאגר תרגילים\n(טוען...)'
  return [
    '## ═══ מאגר תרגילים מורשה (שמות מדויקים בלבד) ═══',
    '⚠️ השתמש אך ורק בשמות האלה, בדיוק כפי שהם כתובים. אל תמציא שמות.',
    ...[...listedNames(library, request)].map(([group, names]) => `### ${group}\n${names.join(', ')}\n`),
  ].join('\n')
}

/** Returns a press and a fly out of the list, for the prompt's example, or else other exercises. */
export function exampleNames(library: readonly ListedExercise[], request: string): string[] {
  const names = [...listedNames(library, request).values()].flat()
  const press = names.find((name) => /^לחיצת חזה/.test(name)) ?? names[0]
  const others = names.filter((name) => name !== press)
  return [press, others.find((name) => /^פרפר/.test(name)) ?? others[0]].filter((name) => name !== undefined)
}

/** Ranks exercises with a film or photo first, then those with a Hebrew name. */
const usefulness = ({ name, video, thumb }: ListedExercise) =>
  (isFilmed(video) || isFilmed(thumb) ? 2 : 0) + (/[\u0590-\u05ff]/.test(name) ? 1 : 0)
