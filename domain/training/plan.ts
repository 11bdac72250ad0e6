/**
 * A trainee's training plan as it is stored and as the editor works on it. Stored documents come in two
 * forms and carry older keys; everything that enters the editor passes `openDays` and is complete then.
 */
import { numberOf, readAs, recordIn, recordsIn, textOf } from '../json.ts'
import { readSet, repsSet, type SetRecord } from './sets.ts'
import { parseSetsToArray } from './sets-notation.ts'

/** An exercise of a day, complete. Keys that other writers add are carried along unread. */
export interface Exercise {
  /** As the coach or the AI wrote it; never replaced by a library name. */
  name: string
  sets: SetRecord[]
  /** Seconds between sets. */
  rest_time: number
  technique?: string | null
  /** Joined to the next exercise of the day; without effect on the day's last one. */
  linked_next: boolean
  /** The coach's tip, shown during the workout. */
  description: string
  video_url: string
  /** Library id of the exercise whose demo was chosen, or matched at a save. */
  demo_ex_id: number | null
  cues: string | null
}

export interface Day {
  day: string
  /** Names of `MUSCLES`, in the order chosen. */
  muscles: string[]
  exercises: Exercise[]
  /** Estimated minutes; absent: the trainee gets no word on his pace. */
  est_min?: number
}

/** An exercise as stored, by whichever writer and in whichever year. */
export type StoredExercise = Partial<Omit<Exercise, 'sets'>> & {
  sets?: SetRecord[] | string | number | null
  sets_reps?: string | null
  notes?: string | null
}

export interface StoredDay {
  day?: string | null
  /** The title too, by other writers. Where both are filled, this one holds. */
  name?: string | null
  muscles?: string[] | null
  exercises?: StoredExercise[] | null
  est_min?: number | null
}

export interface ArchiveBlock {
  label: string
  days: StoredDay[]
  archived_at: string
}

/** Both stored forms read alike: a bare list is the active days with an empty archive. */
export interface TrainingPlan {
  active: StoredDay[]
  archive: ArchiveBlock[]
}

/** Muscle groups of a day, in the order shown. */
export const MUSCLES = [
  'חזה',
  'גב',
  'כתפיים',
  'יד קדמית',
  'יד אחורית',
  'אמות',
  '4 ראשי',
  'המסטרינג',
  'ישבן',
  'עגל',
  'ליבה',
] as const

export const REST_TIME = 90

export function readPlan(stored: unknown): TrainingPlan {
  if (Array.isArray(stored)) return { active: readDays(stored), archive: [] }
  const { active, archive } = recordIn(stored)
  return {
    active: readDays(active),
    archive: recordsIn(archive).map((block) => ({
      label: textOf(block.label),
      days: readDays(block.days),
      archived_at: textOf(block.archived_at),
    })),
  }
}

/** Days as somebody stored them. Each value is of its type, or missing. */
export const readDays = (stored: unknown): StoredDay[] =>
  recordsIn(stored).map((day) =>
    readAs<StoredDay>(day, {
      day: textOf,
      name: textOf,
      muscles: (muscles) => (Array.isArray(muscles) ? muscles.map(textOf).filter(Boolean) : []),
      exercises: (exercises) => recordsIn(exercises).map(readExercise),
      est_min: numberOf,
    }),
  )

const readExercise = (exercise: Record<string, unknown>): StoredExercise =>
  readAs<StoredExercise>(exercise, {
    name: textOf,
    sets: (sets) => {
      if (Array.isArray(sets)) return recordsIn(sets).map(readSet)
      return typeof sets === 'number' ? sets : textOf(sets)
    },
    sets_reps: textOf,
    notes: textOf,
    rest_time: numberOf,
    linked_next: (isLinked) => isLinked === true,
    technique: textOf,
    description: textOf,
    video_url: textOf,
    demo_ex_id: numberOf,
    cues: textOf,
  })

/** A day's title, under whichever key it is stored. */
export const dayTitle = (day: Pick<StoredDay, 'day' | 'name'>): string => day.name || day.day || ''

/** Complete copies for the editor: older keys folded in, notation turned into sets. */
export const openDays = (days: readonly StoredDay[], readSets = parseSetsToArray): Day[] =>
  structuredClone(days).map(({ name, ...day }) => ({
    ...withoutEmptyEstimate(day),
    day: dayTitle({ day: day.day, name }),
    muscles: day.muscles ?? [],
    exercises: (day.exercises ?? []).map((exercise) => openExercise(exercise, readSets)),
  }))

function withoutEmptyEstimate({ est_min, ...day }: StoredDay) {
  return est_min ? { ...day, est_min } : day
}

function openExercise(
  { sets, sets_reps, notes, ...exercise }: StoredExercise,
  readSets: typeof parseSetsToArray,
): Exercise {
  const tip = exercise.description || ''
  return {
    ...exercise,
    ...(tip && notes ? { notes } : {}),
    name: exercise.name ?? '',
    // An empty list is a value: it stays empty and never becomes the default sets.
    sets: readSets(sets == null || sets === '' ? sets_reps : sets),
    rest_time: exercise.rest_time ?? REST_TIME,
    linked_next: exercise.linked_next === true,
    description: tip || notes || '',
    video_url: exercise.video_url ?? '',
    demo_ex_id: exercise.demo_ex_id ?? null,
    cues: exercise.cues ?? null,
  }
}

export const newDay = (): Day => ({ day: '', muscles: [], exercises: [] })

export const newExercise = (): Exercise => ({
  name: '',
  sets: [repsSet(12, 15, 'warm_up'), repsSet(8, 12), repsSet(8, 12, 'failure'), repsSet(8, 12, 'failure')],
  rest_time: REST_TIME,
  linked_next: false,
  description: '',
  video_url: '',
  demo_ex_id: null,
  cues: null,
})
