/**
 * Which film a plan exercise shows, and what a chosen, uploaded or renamed exercise does to it.
 *
 * When `demo_ex_id` names no record of the library, three rules differ on purpose: what is shown falls
 * through to the exercise's own address and then to its name; a save matches nothing and keeps what is
 * stored; `exNeedsVideo` looks only at that id, then at the exercise's own address.
 */
import { type LibraryExercise, nameKey } from './exercise-library.ts'
import { everyLibraryMatch, exerciseById, findLibraryMatch } from './exercise-match.ts'
import type { Day, Exercise } from './plan.ts'

type Library = readonly LibraryExercise[]
type Demo = Pick<Exercise, 'name' | 'video_url' | 'demo_ex_id'>

interface ExerciseMedia {
  /** Empty when the exercise is known but has no film. */
  video: string
  thumb: string
  label: string
  /** Chosen by the coach, or matched by name. */
  source: 'manual' | 'auto'
}

const mediaOf = (
  { video, thumb, name }: LibraryExercise,
  source: ExerciseMedia['source'],
): ExerciseMedia => ({
  video,
  thumb,
  label: name,
  source,
})

export function resolveExerciseMedia(exercise: Demo, library: Library): ExerciseMedia | null {
  const chosen = exerciseById(exercise.demo_ex_id, library)
  if (chosen) return mediaOf(chosen, 'manual')
  if (exercise.video_url)
    return { video: exercise.video_url, thumb: '', label: exercise.name, source: 'manual' }
  const match = findLibraryMatch(exercise.name, library)
  return match ? mediaOf(match, 'auto') : null
}

/** The record that an exercise stands for: the one it is pinned to, else the match of its name. */
const recordOf = ({ name, demo_ex_id }: Demo, library: Library) =>
  demo_ex_id ? exerciseById(demo_ex_id, library) : findLibraryMatch(name, library)

/** True when the exercise has no film from anywhere, so that the coach may add one. */
export const exNeedsVideo = (exercise: Demo, library: Library): boolean =>
  !!nameKey(exercise.name) && !exercise.video_url && !recordOf(exercise, library)?.video

/** The cues that a save gives the exercise: those of its record, else those that it has. */
export const cuesOf = (exercise: Demo & Pick<Exercise, 'cues'>, library: Library): string | null =>
  recordOf(exercise, library)?.cues || exercise.cues || null

/** Days as they are stored: each exercise with its film and cues, so that the trainee's app needs no library. */
export const enrichPlanForSave = (days: readonly Day[], library: Library): Day[] =>
  days.map((day) => ({
    ...day,
    exercises: day.exercises.map((exercise) => {
      const match = recordOf(exercise, library)
      return {
        ...exercise,
        demo_ex_id: exercise.demo_ex_id || match?.id || null,
        video_url: exercise.video_url || match?.video || '',
        cues: cuesOf(exercise, library),
      }
    }),
  }))

/** The exercise under a new name. What a save had matched by the old name goes with that name. */
export function renamedExercise(exercise: Exercise, name: string, library: Library): Exercise {
  const matchedByName = everyLibraryMatch(exercise.name, library).some(({ id }) => id === exercise.demo_ex_id)
  if (name === exercise.name || !matchedByName) return { ...exercise, name }
  return { ...exercise, name, demo_ex_id: null, video_url: '', cues: null }
}

/**
 * Pins exercises to the coach's own film of their name where the record they were pinned to has none.
 * Without this, a film uploaded for an exercise of the file would show on the coach's page only.
 * Days in which nothing changes stay the same records.
 */
export const withOwnVideos = (days: Day[], library: Library): Day[] =>
  mapped(days, (day) => {
    const exercises = mapped(day.exercises, (exercise) => {
      if (!exercise.demo_ex_id || !exNeedsVideo(exercise, library)) return exercise
      const own = findLibraryMatch(exercise.name, library)
      const sameName = own?._mine && own.video && nameKey(own.name) === nameKey(exercise.name)
      return sameName ? { ...exercise, demo_ex_id: own.id } : exercise
    })
    return exercises === day.exercises ? day : { ...day, exercises }
  })

/** The list itself when each of its items maps to itself. */
function mapped<Item>(list: Item[], change: (item: Item) => Item): Item[] {
  const changed = list.map(change)
  return changed.some((item, i) => item !== list[i]) ? changed : list
}
