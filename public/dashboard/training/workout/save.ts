/** Stores the log of a finished workout once, under the trainee's current email. */
import type { Failure } from '../../../../backend/client/client.ts'
import { exerciseKey } from '../../../../domain/training/exercise-notes.ts'
import {
  type FinishedWorkout,
  finishedWorkout,
  noticeData,
  type PersonalRecord,
  personalRecords,
  recordNote,
  type StoredWorkout,
  type WorkoutLog,
  workoutsBefore,
} from '../../../../domain/training/workout-log.ts'
import type { WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { sb } from '../../../backend.ts'
import { isTemporary, refusal } from '../../../rows/answers.ts'
import { requestKeyFor } from '../../../rows/once.ts'
import { realDay } from '../../real-day.ts'
import { app } from '../../state.ts'

/** A workout whose log is stored. */
export interface LoggedWorkout extends FinishedWorkout {
  /** Empty if the earlier workouts failed to load: without them, every exercise would count as a record. */
  records: PersonalRecord[]
  /** The newest workouts before this one, and the best sets of all older ones. Null if they failed to load. */
  earlier: StoredWorkout[] | null
}

export interface NotSaved {
  why: string
  /** A later try may succeed, because the connection or the server was the problem. */
  mayWorkLater: boolean
}

/** Safe to repeat after a lost answer: it updates the same rows. */
export async function saveWorkout(session: WorkoutSession): Promise<LoggedWorkout | NotSaved> {
  for (;;) {
    const finished = onRealDay(finishedWorkout(session))
    // The coach may have corrected the trainee's email since the app opened. A renewed session has the new one.
    const renewed = await sb.auth.renew()
    // After a sign-out from elsewhere, this waits until the trainee has signed in again on this page.
    if (renewed.error?.status === 401 && (await sb.auth.session())) continue
    if (renewed.error) return notSaved(renewed.error)
    const { email } = renewed.data
    if (email !== app.currentEmail) return notSaved(null) // somebody else has signed in, and this page is about to close
    // Read before the log is stored: a set that only equals the best one replaces it there, and would look like a record.
    const [history, best] = await Promise.all([historyOf(email), bestSetsBefore(email, finished.log)])
    // The first answer after a start without a connection tells whether the device's date is right.
    if (onRealDay(finishedWorkout(session)).log.log_date !== finished.log.log_date) continue
    const earlier = history && best && [...workoutsBefore(history, finished.log), best]
    const records = earlier ? personalRecords(finished.log.exercises, earlier) : []
    const answer = await store(email, finished, records)
    // The email was corrected during the requests, so they used one that no longer exists.
    if (app.currentEmail !== email) continue

    if (answer.error) return { ...notSaved(answer.error), why: refusal(answer, 'האימון לא נשמר')! }
    return { ...finished, earlier, records }
  }
}

const onRealDay = ({ log, ...more }: FinishedWorkout): FinishedWorkout => ({
  ...more,
  log: { ...log, log_date: realDay(log.log_date) },
})

/** Stores the log with the coach's notification, and the records in the journals of their exercises. */
function store(client_email: string, finished: FinishedWorkout, records: readonly PersonalRecord[]) {
  const { log } = finished
  const row = { client_email, ...log, notice: noticeData(finished, records) }
  const notes = records.map((record) => ({
    client_email,
    exercise_key: exerciseKey(record.exercise),
    exercise_name: record.exercise,
    kind: 'pr',
    note: recordNote(record, log.exercises),
    started_at: log.started_at,
    entry: requestKeyFor(`record ${log.started_at} ${record.exercise}`),
  }))
  return sb.transaction([
    sb.from('workout_logs').upsert(row, ['client_email', 'started_at']),
    ...(notes.length ? [sb.from('exercise_notes').upsert(notes, ['client_email', 'entry'])] : []),
  ])
}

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
