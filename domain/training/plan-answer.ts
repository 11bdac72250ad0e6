/**
 * Converts the AI's answer to days for the editor. Keeps the AI's exercise names, and adds videos and cues from the
 * library.
 */
import { textOf } from '../json.ts'
import type { LibraryExercise } from './exercise-library.ts'
import { findSameExercise } from './exercise-match.ts'
import { cuesOf } from './exercise-media.ts'
import { type Day, type Exercise, openDays, type StoredDay, type StoredExercise } from './plan.ts'
import { isSetsNotation } from './sets-notation.ts'
import { cutLongGroups } from './supersets.ts'

type Library = readonly LibraryExercise[]

export interface AnsweredPlan {
  days: Day[]
  /** Exercise names without a match in the library. */
  unknown: string[]
  /** Names of exercises whose sets were written in a way that can't be read. They have the default ones. */
  unread: string[]
}

export function readPlanAnswer(answer: readonly unknown[], library: Library): AnsweredPlan {
  const stored = answeredRecords(answer).map((day): StoredDay & { exercises: StoredExercise[] } => ({
    ...day,
    muscles: Array.isArray(day.muscles) ? day.muscles.filter((muscle) => typeof muscle === 'string') : [],
    exercises: answeredRecords(day.exercises),
  }))
  for (const { exercises } of stored) cutLongGroups(exercises)
  const unknown: string[] = []
  // Accept only video addresses from the library. The AI reads texts and photos of other people, which could contain
  // a malicious link.
  const videos = new Set(library.map(({ video }) => video))
  const withLibraryVideo = (exercise: Exercise): Exercise => {
    const match = findSameExercise(exercise.name, library)
    if (!match) unknown.push(exercise.name)
    const shown = {
      ...exercise,
      cues: match ? null : exercise.cues,
      video_url: match?.video || (videos.has(exercise.video_url) ? exercise.video_url : ''),
      demo_ex_id: match?.id ?? null,
    }
    return { ...shown, cues: cuesOf(shown, library) }
  }
  const days = openDays(stored).map((day) => ({ ...day, exercises: day.exercises.map(withLibraryVideo) }))
  return { days, unknown, unread: withUnreadSets(answer) }
}

/** Returns the names of the exercises whose sets are a text that can't be read. */
export const withUnreadSets = (answer: readonly unknown[]): string[] =>
  answeredRecords(answer)
    .flatMap(({ exercises }) => answeredRecords(exercises))
    .filter(({ sets, sets_reps }) => {
      const written = sets || sets_reps
      return typeof written === 'string' && written.trim() && !isSetsNotation(written)
    })
    .map(({ name }) => textOf(name))

/** The types of the plan's values. Values of another type are dropped, because they would break pages with the plan. */
const KINDS: Readonly<Record<string, string>> = {
  day: 'string',
  name: 'string',
  notes: 'string',
  description: 'string',
  video_url: 'string',
  cues: 'string',
  technique: 'string',
  rest_time: 'number',
  est_min: 'number',
}

const LISTS = ['muscles', 'exercises', 'sets']

/** Returns the records of an answered list, without the lists that nobody asked for. */
export const answeredRecords = (list: unknown): Record<string, unknown>[] =>
  (Array.isArray(list) ? list : [])
    .filter((item) => item && typeof item === 'object' && !Array.isArray(item))
    .map((record) =>
      Object.fromEntries(
        Object.entries(record).filter(([name, value]) =>
          KINDS[name] ? typeof value === KINDS[name] : typeof value !== 'object' || LISTS.includes(name),
        ),
      ),
    )
