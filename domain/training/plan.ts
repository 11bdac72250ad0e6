/**
 * A trainee's training plan, as stored and as edited. Stored plans have two formats and may use older keys. `openDays`
 * converts them to complete `Day` records, and everything the editor opens must pass through it.
 */
import { numberOf, readAs, recordIn, recordsIn, textOf } from '../json.ts'
import { withNames } from '../names.ts'
import { readSet, repsSet, type SetRecord } from './sets.ts'
import { parseSetsToArray } from './sets-notation.ts'

/** A complete exercise for the editor. Keys added by other writers are kept but not read. */
export interface Exercise {
  /** The name as the coach or the AI wrote it. Never replaced by a library name. */
  name: string
  sets: SetRecord[]
  /** Seconds between sets. */
  rest_time: number
  technique?: string | null
  /** True for a superset with the next exercise of the day. Has no effect on the day's last exercise. */
  linked_next: boolean
  /** The coach's tip, shown during the workout. */
  description: string
  video_url: string
  /** Library id of the exercise whose demo video is shown: chosen by the coach, or matched by name on save. */
  demo_ex_id: number | null
  cues: string | null
}

export interface Day {
  day: string
  /** Names from `MUSCLES`, in the order in which the coach chose them. */
  muscles: string[]
  exercises: Exercise[]
  /** Estimated minutes. Without an estimate, the trainee gets no feedback on pace. */
  est_min?: number
}

/** An exercise as stored by any writer, including older versions. */
export type StoredExercise = Partial<Omit<Exercise, 'sets'>> & {
  sets?: SetRecord[] | string | number | null
  sets_reps?: string | null
  notes?: string | null
}

export interface StoredDay {
  day?: string | null
  /** Other writers store the title here. Takes precedence over `day`. */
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

/** A plan read from either stored format. A bare list becomes the active days, with an empty archive. */
export interface TrainingPlan {
  active: StoredDay[]
  archive: ArchiveBlock[]
}

/** Muscle groups that a day can train, in display order. */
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

/** Reads stored days. Each known value gets its declared type or stays missing. */
export const readDays = (stored: unknown): StoredDay[] =>
  withDayNames(
    recordsIn(stored).map((day) =>
      readAs<StoredDay>(day, {
        day: textOf,
        name: textOf,
        muscles: (muscles) => (Array.isArray(muscles) ? muscles.map(textOf).filter(Boolean) : []),
        exercises: (exercises) => recordsIn(exercises).map(readExercise),
        est_min: numberOf,
      }),
    ),
  )

/** Calls a day without a title "יום 1", by its place in the plan. */
export const withDayNames = <Titled extends Pick<StoredDay, 'day' | 'name'>>(
  days: readonly Titled[],
): Titled[] =>
  withNames(
    days,
    dayTitle,
    (item, day) => ({ ...item, day }),
    (_, nth, index) => `יום ${index + nth}`,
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

/** Returns a day's title from either of its keys. */
export const dayTitle = (day: Pick<StoredDay, 'day' | 'name'>): string => day.name || day.day || ''

/** Returns complete copies of the days for the editor. Converts older keys, and sets written as text. */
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
  readSets = parseSetsToArray,
): Exercise {
  const tip = exercise.description || ''
  return {
    ...exercise,
    ...(tip && notes ? { notes } : {}),
    name: exercise.name ?? '',
    // Keep an empty list empty. Only missing sets get the default ones.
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

export const newExercise = (): Exercise =>
  openExercise({
    sets: [repsSet(12, 15, 'warm_up'), repsSet(8, 12), repsSet(8, 12, 'failure'), repsSet(8, 12, 'failure')],
  })
