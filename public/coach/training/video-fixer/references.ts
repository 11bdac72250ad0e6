/** What is wrong with the films in a plan: references to exercises and addresses that the library no longer has. */
import { COACH_IDS, type LibraryExercise } from '../../../../domain/training/exercise-library.ts'
import { exerciseById } from '../../../../domain/training/exercise-match.ts'
import { readPlan, type StoredDay, type StoredExercise } from '../../../../domain/training/plan.ts'
import { type Match, matcherOf } from './match.ts'

type Library = readonly LibraryExercise[]

export interface BrokenReference {
  /** Whose plan it is in. */
  email: string
  /** The day and the exercise in it, by their places. */
  di: number
  ei: number
  name: string
  reason: string
  m: Match
  /** The id that the coach chose. */
  pick: number | null
}

/** Films that a coach uploaded lie in this folder. */
const COACH_FOLDER = '/coach-exercises/'

/** The active days of each plan; older plans without an archive are left alone. */
export function brokenReferences(
  plans: readonly { client_email: string; plan: unknown }[],
  library: Library,
): BrokenReference[] {
  // What the coach's own film stands for now is still there for his trainees.
  const known = library.flatMap(withReplaced)
  const ids = new Set(known.map(({ id }) => id))
  const films = new Set(known.map(({ video }) => video))
  const matchExercise = matcherOf(library.filter(({ video }) => video))

  /** Other coaches' films are in nobody else's library, and play nevertheless. */
  const isAnotherCoachs = ({ demo_ex_id, video_url }: StoredExercise) =>
    demo_ex_id && demo_ex_id >= COACH_IDS ? !ids.has(demo_ex_id) : !!video_url?.includes(COACH_FOLDER)

  function whatIsWrong(exercise: StoredExercise): string | null {
    const { demo_ex_id, video_url } = exercise
    if (demo_ex_id && !ids.has(demo_ex_id)) return isAnotherCoachs(exercise) ? null : 'התרגיל הוסר מהמאגר'
    if (video_url && !films.has(video_url)) return isAnotherCoachs(exercise) ? null : 'סרטון חיצוני ישן'
    return null
  }

  return plans.flatMap(({ client_email: email, plan }) =>
    (Array.isArray(plan) ? [] : readPlan(plan).active).flatMap(({ exercises }, di) =>
      (exercises ?? []).flatMap((exercise, ei) => {
        const reason = whatIsWrong(exercise)
        const name = exercise.name ?? ''
        return reason ? { email, di, ei, name, reason, m: matchExercise(name), pick: null } : []
      }),
    ),
  )
}

const withReplaced = (record: LibraryExercise): LibraryExercise[] =>
  record._replaced ? [record, ...withReplaced(record._replaced)] : [record]

/** Only the same name is repaired without asking. */
export const isAutomatic = ({ m }: BrokenReference): boolean => m.level === 'exact'
const chosenId = ({ m, pick }: BrokenReference) => pick ?? (m.level === 'exact' ? m.ex?.id : null)
export const isChosen = (row: BrokenReference): boolean => chosenId(row) != null

/** The plan with these references repaired, and how many were: what has changed since it was read stays as it is. */
export function repairedPlan(
  stored: unknown,
  rows: readonly BrokenReference[],
  library: Library,
): { plan: unknown; count: number } {
  let count = 0
  const repaired = (exercise: StoredExercise, di: number, ei: number): StoredExercise => {
    const row = rows.find((row) => row.di === di && row.ei === ei && row.name === (exercise.name ?? ''))
    const film = row && exerciseById(chosenId(row), library)
    if (!film?.video) return exercise
    count++
    // The trainee's app finds a film by its id, but knows none of his coach's own.
    return { ...exercise, demo_ex_id: film.id, video_url: film.id >= COACH_IDS ? film.video : '' }
  }
  const active = readPlan(stored).active.map(
    (day, di): StoredDay => ({
      ...day,
      exercises: day.exercises?.map((exercise, ei) => repaired(exercise, di, ei)),
    }),
  )
  return { plan: { ...(stored as object), active }, count }
}
