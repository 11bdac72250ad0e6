/** Stores the log of a finished workout once, under the trainee's current email. */
import type { Failure } from '../../../../backend/client/client.ts'
import {
  type FinishedWorkout,
  finishedWorkout,
  type PersonalRecord,
  personalRecords,
  type StoredWorkout,
  type WorkoutLog,
  workoutsBefore,
} from '../../../../domain/training/workout-log.ts'
import type { WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { isTemporary } from '../../../rows/once.ts'
import { app } from '../../state.ts'

/** A workout whose log is stored. */
export interface LoggedWorkout extends FinishedWorkout {
  /** The id of its log. */
  id: number
  /** Empty if the earlier workouts failed to load: without them, every exercise would count as a record. */
  records: PersonalRecord[]
  /**
   * The trainee's newest workouts before this one, newest first, and the best sets of all older ones. Null if they
   * failed to load.
   */
  earlier: StoredWorkout[] | null
}

export interface NotSaved {
  why: string
  /** A later try may succeed, because the connection or the server was the problem. */
  mayWorkLater: boolean
}

/** Counts as saved only when the row comes back. Safe to repeat after a lost answer: it updates the same row. */
export async function saveWorkout(session: WorkoutSession): Promise<LoggedWorkout | NotSaved> {
  const finished = finishedWorkout(session)
  for (;;) {
    // The coach may have corrected the trainee's email since the app opened. A renewed session has the new one.
    const renewed = await sb.auth.renew()
    if (renewed.error) return notSaved(renewed.error)
    const { email } = renewed.data
    if (email !== app.currentEmail) return notSaved(null) // somebody else has signed in, and this page is about to close
    const history = historyOf(email)
    // Read before the log is stored: a set that only equals the best one replaces it there, and would look like a record.
    const best = await bestSetsBefore(email, finished.log)
    const answer = await store(email, finished.log)
    // The email was corrected during the requests, so they used one that no longer exists.
    if (app.currentEmail !== email) continue

    if (answer.error) return notSaved(answer.error)
    const why = refusal(answer, 'האימון לא נשמר')
    if (why !== null) return { why, mayWorkLater: false }
    const known = await history
    const earlier = known && best && [...workoutsBefore(known, finished.log), best]
    return {
      ...finished,
      id: answer.data[0]!.id,
      earlier,
      records: earlier ? personalRecords(finished.log.exercises, earlier) : [],
    }
  }
}

const store = (client_email: string, log: WorkoutLog) =>
  sb
    .from('workout_logs')
    .upsert({ client_email, ...log }, ['client_email', 'started_at'])
    .returning('id')

async function historyOf(email: string): Promise<StoredWorkout[] | null> {
  const query = sb
    .from('workout_logs')
    .select('exercises,day_name,total_volume,started_at')
    .eq('client_email', email)
  const newest = query.order('log_date', 'desc').order('created_at', 'desc').limit(100)
  return (await newest).data
}

/**
 * Returns the trainee's best set under each exercise name, as one workout: an exercise may be missing from the newest
 * workouts. Leaves out the sets of that day, because a lost answer may have stored this workout already.
 */
async function bestSetsBefore(email: string, { log_date }: WorkoutLog): Promise<StoredWorkout | null> {
  const query = sb.from('best_sets').select('exercise_name,weight,reps').eq('client_email', email)
  const { data } = await query.lt('log_date', log_date)
  const exercises = data?.map(({ exercise_name: name, ...set }) => ({ name, sets: [set] }))
  return exercises ? { day_name: null, exercises } : null
}

const NO_ANSWER = 'אין תשובה מהשרת'

export const notSaved = (error: Failure | null | undefined): NotSaved => ({
  why: error?.message ?? NO_ANSWER,
  // PGRST303: by the server's clock, the new token was issued in the future.
  mayWorkLater: !error || isTemporary(error) || error.code === 'PGRST303',
})
