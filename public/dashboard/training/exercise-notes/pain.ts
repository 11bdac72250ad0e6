/** Knows in which exercises the trainee has noted pain, and what they last lifted in them. */
import { exerciseKey } from '../../../../domain/training/exercise-notes.ts'
import { isSameSpelling } from '../../../../domain/training/exercise-spelling.ts'
import { sb } from '../../../backend.ts'
import { backOnline } from '../../../device/connection.ts'
import { isTemporary } from '../../../rows/answers.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { memoized } from '../../../ui/records.ts'
import { plan, workoutLogs } from '../../read.ts'
import { type App, app, asTrainee, type WorkoutLog } from '../../state.ts'
import { exerciseNotes } from './marks.ts'

/**
 * The newest workouts with each of these exercises, however long ago: the 30 newest of all may not have it. `names`: the
 * exercises that were asked for.
 */
const painfulWorkouts = reading(async (_: App) => {
  const [notes, days] = await Promise.all([exerciseNotes.answer(app), plan.answer(app)])
  if (notes.error) return notes
  if (days.error) return days
  const names = painfulExercises()
  if (!names.length) return { data: { names, logs: [] }, error: null }
  return mapAnswer(
    await asTrainee((email) => sb.rpc('workouts_with', { p_client: email, p_exercises: names })),
    (logs) => ({ names, logs }),
  )
})

/** Called at the start, because gyms often have no reception, and after a workout was deleted. */
export const loadPainfulWorkouts = (): Promise<unknown> => painfulWorkouts.load(app)

/** Null until the notes have loaded. */
export const painNotes = () => exerciseNotes.of(app)?.filter(isPain) ?? null
const isPain = ({ kind }: { kind: string }): boolean => kind === 'pain'

/** The names under which these exercises may be logged: a coach may have corrected their spelling since. */
const painfulExercises = (): string[] => namesIn(exerciseNotes.of(app), plan.of(app))

/** Memoized, because it is needed at each key press in a weight. */
const namesIn = memoized((notes: ReturnType<typeof exerciseNotes.of>, days: ReturnType<typeof plan.of>) => {
  const noted = (notes ?? []).filter(isPain).map(({ exercise_key }) => exercise_key)
  const planned = (days ?? []).flatMap(({ exercises }) => exercises?.map(({ name = '' }) => name) ?? [])
  const corrected = planned.filter((name) => noted.some((other) => isSameSpelling(other, name)))
  return [...new Set([...noted, ...corrected].map(exerciseKey))]
})

/** The workouts with these exercises that are older than the newest. Null until they have loaded for all of them. */
export function painfulLogs(): readonly WorkoutLog[] | null {
  const known = painfulWorkouts.of(app)
  if (!known || painfulExercises().some((name) => !known.names.includes(name))) return null
  const newest = new Set(workoutLogs().map(({ id }) => id))
  return known.logs.filter(({ id }) => !newest.has(id))
}

/** Waits for them as long as it takes. Loads them again if there is a new note, or the plan has changed. */
export async function whenPainIsKnown(): Promise<void> {
  await Promise.all([exerciseNotes, plan].map((read) => read.whenKnown(app)))
  while (!painfulLogs() && !(await painfulWorkouts.load(app))) {
    const failure = painfulWorkouts.lastFailure(app)
    if (failure && !isTemporary(failure)) return
    await backOnline()
  }
}
