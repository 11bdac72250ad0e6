/** Finds and repairs broken video references in plans: exercises and URLs that are no longer in the library. */
import { COACH_IDS, type LibraryExercise } from '../../../../domain/training/exercise-library.ts'
import { exerciseById } from '../../../../domain/training/exercise-match.ts'
import { readPlan, type StoredDay, type StoredExercise } from '../../../../domain/training/plan.ts'
import { isOwnFile } from '../../../../domain/training/video-address.ts'
import { type Match, matcherOf } from './match.ts'

type Library = readonly LibraryExercise[]

export interface BrokenReference {
  /** The email of the trainee whose plan it is in. */
  email: string
  /** Index of the day, and index of the exercise in it. */
  dayIndex: number
  exerciseIndex: number
  name: string
  reason: string
  match: Match
  /** The id that the coach chose. */
  pick: number | null
}

/** The storage folder of videos that coaches have uploaded. */
const COACH_FOLDER = '/coach-exercises/'

/** Leaves plans in the old format alone, which have no archive. `site` is any address on this site. */
export function brokenReferences(
  plans: readonly { client_email: string; plan: unknown }[],
  library: Library,
  site: string,
): BrokenReference[] {
  // Exercises that the coach's own video replaces here still work for trainees.
  const known = library.flatMap(withReplaced)
  const ids = new Set(known.map(({ id }) => id))
  const videos = new Set(known.map(({ video }) => video))
  const matchExercise = matcherOf(library.filter(({ video }) => video))

  const isCoachUpload = (address: string) => address.includes(COACH_FOLDER) && isOwnFile(address, site)
  /** Other coaches' videos aren't in this coach's library, but they still play. */
  const isAnotherCoachs = ({ demo_ex_id, video_url }: StoredExercise) =>
    demo_ex_id && demo_ex_id >= COACH_IDS ? !ids.has(demo_ex_id) : isCoachUpload(video_url ?? '')

  function whatIsWrong(exercise: StoredExercise): string | null {
    const { demo_ex_id, video_url } = exercise
    if (demo_ex_id && !ids.has(demo_ex_id)) return isAnotherCoachs(exercise) ? null : 'התרגיל הוסר מהמאגר'
    if (video_url && !videos.has(video_url)) return isAnotherCoachs(exercise) ? null : 'סרטון חיצוני ישן'
    return null
  }

  return plans.flatMap(({ client_email: email, plan }) =>
    (Array.isArray(plan) ? [] : readPlan(plan).active).flatMap(({ exercises }, dayIndex) =>
      (exercises ?? []).flatMap((exercise, exerciseIndex) => {
        const reason = whatIsWrong(exercise)
        const name = exercise.name ?? ''
        return reason
          ? { email, dayIndex, exerciseIndex, name, reason, match: matchExercise(name), pick: null }
          : []
      }),
    ),
  )
}

const withReplaced = (record: LibraryExercise): LibraryExercise[] =>
  record.replaced ? [record, ...withReplaced(record.replaced)] : [record]

/** Only identical names are repaired without asking. */
export const isAutomatic = ({ match }: BrokenReference): boolean => match.level === 'exact'
const chosenId = ({ match, pick }: BrokenReference) =>
  pick ?? (match.level === 'exact' ? match.exercise?.id : null)
export const isChosen = (row: BrokenReference): boolean => chosenId(row) != null

/** Returns the repaired plan and the number of repairs. Exercises that have changed since the scan are left alone. */
export function repairedPlan(
  stored: unknown,
  rows: readonly BrokenReference[],
  library: Library,
): { plan: unknown; count: number } {
  let count = 0
  const repaired = (exercise: StoredExercise, dayIndex: number, exerciseIndex: number): StoredExercise => {
    const row = rows.find(
      (row) =>
        row.dayIndex === dayIndex &&
        row.exerciseIndex === exerciseIndex &&
        row.name === (exercise.name ?? ''),
    )
    const demo = row && exerciseById(chosenId(row), library)
    if (!demo?.video) return exercise
    count++
    // The trainee app finds videos by id, but doesn't know the coach's own.
    return { ...exercise, demo_ex_id: demo.id, video_url: demo.id >= COACH_IDS ? demo.video : '' }
  }
  const active = readPlan(stored).active.map(
    (day, dayIndex): StoredDay => ({
      ...day,
      exercises: day.exercises?.map((exercise, exerciseIndex) => repaired(exercise, dayIndex, exerciseIndex)),
    }),
  )
  return { plan: { ...(stored as object), active }, count }
}
