/** Sends the coach a push notification about a finished workout. Their notification in the panel comes with its log. */
import { shownName } from '../../../../domain/address.ts'
import { pushTexts } from '../../../../domain/training/workout-log.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { app } from '../../state.ts'
import type { LoggedWorkout } from './save.ts'
import { whoTrains } from './who-trains.ts'

export async function pushToCoach(workout: LoggedWorkout): Promise<void> {
  const trainee = await whoTrains()
  if (!trainee?.coach_email) return
  const name = shownName({ name: trainee.name, email: app.currentEmail })
  const { title, body } = pushTexts(name, workout, workout.records)
  await sendPush([trainee.coach_email], title, body)
}
