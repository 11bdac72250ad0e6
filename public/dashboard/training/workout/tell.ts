/** Who hears of a finished workout: his coach, by bell and phone, and the journals of the exercises with a record. */
import { exerciseKey } from '../../../../domain/training/exercise-notes.ts'
import { noticeData, pushTexts, recordNote } from '../../../../domain/training/workout-log.ts'
import { sb } from '../../../backend.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { app } from '../../state.ts'
import { loadExNoteKeys } from '../exercise-notes/marks.ts'
import { afterLog } from './places.ts'
import type { LoggedWorkout } from './save.ts'
import { whoTrains } from './who-trains.ts'

/** Nothing waits for it, and what does not arrive is told to nobody: the log stands. */
export function tellOthers(workout: LoggedWorkout): void {
  void tellCoach(workout)
  if (workout.records.length) void writeJournal(workout)
  for (const hear of afterLog) void Promise.resolve(workout).then(hear).catch(console.error)
}

async function tellCoach(workout: LoggedWorkout): Promise<void> {
  const { name, coach_email } = (await whoTrains()) ?? {}
  if (!coach_email) return
  const { records } = workout
  const client_email = app.currentEmail
  const client_name = name?.trim() || client_email.split('@')[0]!
  const { title, body } = pushTexts(client_name, workout, records)
  void sendPush([coach_email], title, body)
  const data = noticeData(workout, records)
  await sb.from('coach_notifications').insert({ coach_email, client_email, client_name, read: false, data })
}

async function writeJournal({ records, log }: LoggedWorkout): Promise<void> {
  await sb.from('exercise_notes').insert(
    records.map((record) => ({
      client_email: app.currentEmail,
      exercise_key: exerciseKey(record.exercise),
      exercise_name: record.exercise,
      kind: 'pr',
      note: recordNote(record, log.exercises),
    })),
  )
  await loadExNoteKeys()
}
