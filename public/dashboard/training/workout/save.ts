/** Stores the log of an ended workout: once, under the address that the trainee has now. */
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
import { isPassing } from '../../../rows/once.ts'
import { app } from '../../state.ts'

/** A workout whose log is stored. */
export interface LoggedWorkout extends FinishedWorkout {
  /** Of its log. */
  id: number
  /** None where the history could not be read: everything would be one. */
  records: PersonalRecord[]
  /** His newest workouts before this one, newest first; null when they could not be read. */
  earlier: StoredWorkout[] | null
}

export interface NotSaved {
  why: string
  /** The line, or the server, may be better later. */
  mayWorkLater: boolean
}

/** Saved means that the row came back. What was stored although its answer got lost is the same row again. */
export async function saveWorkout(session: WorkoutSession): Promise<LoggedWorkout | NotSaved> {
  const finished = finishedWorkout(session)
  for (;;) {
    // His coach may have corrected his address since the app opened; the session knows it once it is renewed.
    const renewed = await sb.auth.renew()
    if (renewed.error) return notSaved(renewed.error)
    const { email } = renewed.data
    if (email !== app.currentEmail) return notSaved(null) // somebody else has signed in; the page is about to leave
    const history = historyOf(email)
    const answer = await store(email, finished.log)
    // Corrected at this very moment: what was read and written belongs to nobody any more.
    if (app.currentEmail !== email) continue

    if (answer.error) return notSaved(answer.error)
    const why = refusal(answer, 'האימון לא נשמר')
    if (why !== null) return { why, mayWorkLater: false }
    const known = await history
    const earlier = known && workoutsBefore(known, finished.log)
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
  const own = sb
    .from('workout_logs')
    .select('exercises,day_name,total_volume,started_at')
    .eq('client_email', email)
  const newest = own.order('log_date', 'desc').order('created_at', 'desc').limit(100)
  return (await newest).data
}

const NO_ANSWER = 'אין תשובה מהשרת'

export const notSaved = (error: Failure | null | undefined): NotSaved => ({
  why: error?.message ?? NO_ANSWER,
  // PGRST303: his new token is ahead of the server's clock.
  mayWorkLater: !error || isPassing(error) || error.code === 'PGRST303',
})
