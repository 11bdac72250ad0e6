/**
 * Reads the AI's answer as days of a training plan. Never replaces or drops an exercise: one that isn't in the library
 * refuses the whole plan.
 */
import { numberOf, textOf } from '../../domain/json.ts'
import { readJsonList } from '../../domain/read-json.ts'
import type { Day, Exercise } from '../../domain/training/plan.ts'
import type { SetRecord } from '../../domain/training/sets.ts'
import { TECHNIQUES } from '../../domain/training/techniques.ts'
import { FunctionError, text } from '../function.ts'

/**
 * Exported for the prompt, so that the AI is offered the same keys that `readPlan` accepts.
 */
export const TECHNIQUE_KEYS = TECHNIQUES.map(({ key }) => key)
/**
 * Typed as unknown so that `includes` takes a raw value of any type.
 */
const SET_TYPES: readonly unknown[] = ['warm_up', 'working', 'failure', 'drop']

/**
 * The technique is still any text here, because `readPlan` checks it after the days are built.
 */
type PlannedExercise = Omit<Exercise, 'technique' | 'demo_ex_id' | 'cues'> & { technique: string }
type PlannedDay = Omit<Day, 'exercises'> & { exercises: PlannedExercise[] }

type Unread = Record<string, unknown>

/**
 * Builds all days first, which checks their structure, and then checks names and techniques across
 * the whole plan, so one error can list several of them. Names must match exactly, so `names` has
 * to hold them trimmed, as `exercisesOf` does.
 */
export function readPlan(answer: string, names: ReadonlySet<string>): PlannedDay[] {
  const list = readList(answer)
  if (!Array.isArray(list) || !list.length) throw new FunctionError(422, 'הפלט אינו רשימת ימים.')
  const days = list.map(dayOf)

  const used = days.flatMap(({ exercises }) => exercises)
  const unknown = distinct(used.map(({ name }) => name).filter((name) => !names.has(name)))
  if (unknown.length) {
    // Five names at most keep the message short. A name used twice counts once.
    const some = unknown.slice(0, 5).join(', ')
    throw new FunctionError(422, `ה-AI השתמש בשמות תרגילים שלא במאגר: ${some}. נסה שוב.`)
  }
  const techniques = distinct(used.map(({ technique }) => technique)).filter(
    (key) => !TECHNIQUE_KEYS.includes(key),
  )
  if (techniques.length) throw new FunctionError(422, `טכניקה לא חוקית: ${techniques.join(', ')}`)
  return days
}

/** Ignores any text around the list. */
function readList(answer: string): unknown {
  try {
    // Without a list in the text, the whole answer is parsed. A lone object therefore gets through
    // and is refused by `readPlan` as not a list, while plain prose fails to parse and ends in the
    // catch.
    return readJsonList(answer) ?? JSON.parse(answer)
  } catch {
    throw new FunctionError(422, 'המבנה שהתקבל אינו תקין (JSON שבור). נסה שוב.')
  }
}

/**
 * Missing muscles become an empty list, but missing exercises refuse the plan: a day without them
 * can't be repaired.
 */
function dayOf(value: unknown): PlannedDay {
  const { day, name, muscles, exercises } = recordOr(value, 'מבנה יום שגוי.')
  if (!Array.isArray(exercises)) throw new FunctionError(422, 'מבנה יום שגוי.')
  return {
    day: text(day) || text(name),
    muscles: Array.isArray(muscles) ? muscles.map(text).filter(Boolean) : [],
    exercises: exercises.map(exerciseOf),
  }
}

/**
 * The sets must be a list, though it may be empty; a text such as "3×8" is refused. A rest time of
 * 0 is kept, and one given as text becomes 90.
 */
function exerciseOf(value: unknown): PlannedExercise {
  const { name, sets, technique, rest_time, description, linked_next } = recordOr(value, 'תרגיל ללא סטים.')
  if (!Array.isArray(sets)) throw new FunctionError(422, 'תרגיל ללא סטים.')
  return {
    name: text(name),
    sets: sets.map(setOf),
    technique: textOf(technique) || 'none',
    rest_time: typeof rest_time === 'number' ? rest_time : 90,
    video_url: '', // found in the library by name: the AI may have read another link in a photo
    description: text(description),
    linked_next: linked_next === true,
  }
}

/**
 * An unknown type such as "timed" becomes "working". Repetitions of 0 count as missing and become
 * 8 or 12, but a weight of 0 stays.
 */
function setOf(value: unknown): SetRecord {
  const { set_type, reps_min, reps_max, recommended_kg } = recordOr(value, 'תרגיל ללא סטים.')
  return {
    set_type: SET_TYPES.includes(set_type) ? String(set_type) : 'working',
    reps_min: numberOf(reps_min) || 8,
    reps_max: numberOf(reps_max) || 12,
    recommended_kg: numberOf(recommended_kg),
  }
}

/**
 * Lists and null need their own checks, since `typeof` calls both "object". The fields remain
 * unknown, and the callers check each.
 */
function recordOr(value: unknown, refusal: string): Unread {
  if (!value || typeof value !== 'object' || Array.isArray(value)) throw new FunctionError(422, refusal)
  return value as Unread
}

/**
 * Keeps the order of first use, so errors name things in the order of the plan.
 */
const distinct = (texts: string[]): string[] => [...new Set(texts)]
