/**
 * For the plan editors: chooses the video of an exercise, and updates it when the exercise is saved or renamed, or
 * gets a new video. The trainee's app chooses its videos itself.
 *
 * When `demo_ex_id` is missing from the library, three functions differ on purpose:
 * - `resolveExerciseMedia` falls back to the exercise's `video_url`, then to a match by name.
 * - `enrichPlanForSave` doesn't match by name, and keeps the stored values.
 * - `needsVideo` doesn't match by name either, and checks only the exercise's `video_url`.
 */
import { isFilmed, type LibraryExercise, nameKey } from './exercise-library.ts'
import {
  everySameExercise,
  exerciseById,
  findSameExercise,
  foundIn100,
  foundIn110,
} from './exercise-match.ts'
import { isSameExercise } from './exercise-words.ts'
import type { Day, Exercise } from './plan.ts'

type Library = readonly LibraryExercise[]

/** The `demo_ex_id` of an exercise from which the coach has removed the video, so that no other one is matched. */
export const NO_DEMO = 0

type Demo = Pick<Exercise, 'name' | 'video_url' | 'demo_ex_id'>

interface ExerciseMedia {
  /** Empty when the exercise was found but has no video. */
  video: string
  thumb: string
  label: string
  /** "manual" when chosen by the coach, "auto" when matched by name. */
  source: 'manual' | 'auto'
}

const mediaOf = (exercise: LibraryExercise, source: ExerciseMedia['source']): ExerciseMedia => {
  const { video, thumb, name: label } = exercise
  return { video, thumb, label, source }
}

/**
 * Returns an exercise's `demo_ex_id`. Null if version 1.0.0 matched it by name and would now find another exercise or none.
 * It had no videos, so a coach who has chosen one since has also stored its address.
 */
export function demoIdOf({ name, video_url, demo_ex_id }: Demo, library: Library): number | null {
  const isOutdated =
    !!demo_ex_id &&
    !video_url &&
    demo_ex_id === foundIn100(name, library)?.id &&
    demo_ex_id !== findSameExercise(name, library)?.id
  return isOutdated ? null : demo_ex_id
}

export function resolveExerciseMedia(exercise: Demo, library: Library): ExerciseMedia | null {
  const chosen = exerciseById(demoIdOf(exercise, library), library)
  if (chosen) return mediaOf(chosen, 'manual')
  const stored: ExerciseMedia = {
    video: exercise.video_url,
    thumb: '',
    label: exercise.name,
    source: 'manual',
  }
  if (isFilmed(stored.video)) return stored
  const match = exercise.demo_ex_id === NO_DEMO ? null : findSameExercise(exercise.name, library)
  if (match && (isFilmed(match.video) || !stored.video)) return mediaOf(match, 'auto')
  return stored.video ? stored : null
}

/** Returns the exercise's library record: by `demo_ex_id` if it has one, or else by name. */
function libraryRecordOf(exercise: Demo, library: Library): LibraryExercise | undefined {
  const id = demoIdOf(exercise, library)
  return id === null ? findSameExercise(exercise.name, library) : exerciseById(id, library)
}

/** Tells whether the exercise has no film from any source, so that the coach can add one. */
export const needsVideo = (exercise: Demo, library: Library): boolean =>
  !!nameKey(exercise.name) &&
  ![exercise.video_url, libraryRecordOf(exercise, library)?.video ?? ''].some(isFilmed)

/**
 * Returns the cues to save and to show: those of the library record, or else the exercise's own. The cues of another
 * exercise whose video the coach has chosen would be wrong.
 */
export function cuesOf(exercise: Demo & Pick<Exercise, 'cues'>, library: Library): string | null {
  const { name, cues, demo_ex_id } = exercise
  const match = findSameExercise(name, library)
  // What the coach has removed was wrong, unless it has exactly the exercise's name.
  if (demo_ex_id === NO_DEMO) return (nameKey(match?.name) === nameKey(name) && match?.cues) || cues
  const record = libraryRecordOf(exercise, library)
  if (record && (record === match || isSameExercise(name, record.name))) return record.cues || cues || null
  // Cues that came with a video of the coach's choice stay, but not those of an exercise that was matched by mistake.
  const outdated = demoIdOf(exercise, library) === demo_ex_id ? undefined : exerciseById(demo_ex_id, library)
  return (cues !== outdated?.cues && cues) || null
}

/** Adds video and cues to each exercise before a save, so that the trainee's app doesn't need the library. */
export const enrichPlanForSave = (days: readonly Day[], library: Library): Day[] =>
  days.map((day) => ({
    ...day,
    exercises: day.exercises.map((exercise) => {
      const match = libraryRecordOf(exercise, library)
      return {
        ...exercise,
        demo_ex_id: demoIdOf(exercise, library) ?? match?.id ?? null,
        video_url:
          [exercise.video_url, match?.video].find(isFilmed) || exercise.video_url || match?.video || '',
        cues: cuesOf(exercise, library),
      }
    }),
  }))

/** Renames an exercise. What was matched by the old name, or removed from it, is matched again by the new one. */
export function renamedExercise(exercise: Exercise, name: string, library: Library): Exercise {
  const { demo_ex_id } = exercise
  const matchedByName =
    demoIdOf(exercise, library) !== demo_ex_id ||
    foundIn110(exercise.name, library)?.id === demo_ex_id ||
    everySameExercise(exercise.name, library).some(({ id }) => id === demo_ex_id)
  if (name === exercise.name || (!matchedByName && demo_ex_id !== NO_DEMO)) return { ...exercise, name }
  return { ...exercise, name, demo_ex_id: null, video_url: '', cues: null }
}

/**
 * Links exercises without a film to the coach's own exercise of the same name, if that has one. Otherwise trainees
 * wouldn't see a video that the coach uploads for an exercise of the platform's library, because plans keep the id of
 * the platform's exercise. Returns unchanged days as the same objects.
 */
export const withOwnVideos = (days: Day[], library: Library): Day[] =>
  mapped(days, (day) => {
    const exercises = mapped(day.exercises, (exercise) => {
      if (exercise.demo_ex_id === null || !needsVideo(exercise, library)) return exercise
      const own = findSameExercise(exercise.name, library)
      const sameName = own?.isOwn && own.video && nameKey(own.name) === nameKey(exercise.name)
      return sameName ? { ...exercise, demo_ex_id: own.id, video_url: own.video } : exercise
    })
    return exercises === day.exercises ? day : { ...day, exercises }
  })

/** Like `map`, but returns the same list when no item changes. */
function mapped<Item>(list: Item[], change: (item: Item) => Item): Item[] {
  const changed = list.map(change)
  return changed.some((item, i) => item !== list[i]) ? changed : list
}
