/**
 * Reports a finished workout: to the coach, in the app and by push notification, and to the journals of exercises with
 * a new record.
 */
import { shownName } from '../../../../domain/address.ts'
import { exerciseKey } from '../../../../domain/training/exercise-notes.ts'
import { noticeData, pushTexts, recordNote } from '../../../../domain/training/workout-log.ts'
import { sb } from '../../../backend.ts'
import { whenOnline } from '../../../device/connection.ts'
import { requestKeyFor } from '../../../rows/once.ts'
import { untilAnswered } from '../../../rows/until-answered.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { app } from '../../state.ts'
import { loadExerciseNotes } from '../exercise-notes/marks.ts'
import { afterLog } from './places.ts'
import type { LoggedWorkout } from './save.ts'
import { whoTrains } from './who-trains.ts'

/**
 * Runs in the background and shows no errors, because the log is already stored. The rows' keys are derived from the
 * workout: if two tabs report the same one, its rows are stored only once.
 */
export function announceWorkout(workout: LoggedWorkout): void {
  void tellCoach(workout)
  if (workout.records.length) void writeJournal(workout)
  for (const hear of afterLog) void Promise.resolve(workout).then(hear).catch(console.error)
}

async function tellCoach(workout: LoggedWorkout): Promise<void> {
  const trainee = await whoTrains()
  if (!trainee) return void whenOnline(() => tellCoach(workout))
  const { name, coach_email } = trainee
  if (!coach_email) return
  const { records } = workout
  const client_name = shownName({ name, email: app.currentEmail })
  const row = {
    coach_email,
    client_name,
    read: false,
    data: noticeData(workout.id, workout, records),
    entry: requestKeyFor(`finished ${workout.log.started_at}`),
  }
  const { error } = await untilAnswered(() =>
    sb.from('coach_notifications').insert({ ...row, client_email: app.currentEmail }),
  )
  const { title, body } = pushTexts(client_name, workout, records)
  if (!error) await sendPush([coach_email], title, body)
}

async function writeJournal({ records, log }: LoggedWorkout): Promise<void> {
  const rows = records.map((record) => ({
    exercise_key: exerciseKey(record.exercise),
    exercise_name: record.exercise,
    kind: 'pr',
    note: recordNote(record, log.exercises),
    entry: requestKeyFor(`record ${log.started_at} ${record.exercise}`),
  }))
  await untilAnswered(() =>
    sb.from('exercise_notes').insert(rows.map((row) => ({ ...row, client_email: app.currentEmail }))),
  )
  await loadExerciseNotes()
}
