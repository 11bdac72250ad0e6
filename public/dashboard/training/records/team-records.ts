/** Announces a record in the team's group chat if it beats the best of the whole team. */
import { shownName } from '../../../../domain/address.ts'
import { type MatesRecord, teamRecords } from '../../../../domain/training/team-records.ts'
import { sb } from '../../../backend.ts'
import { together } from '../../../rows/reading.ts'
import { RECORDS_BOARD } from '../../../shared/chat/message.ts'
import { toast } from '../../../ui/toast.ts'
import { app } from '../../state.ts'
import type { LoggedWorkout } from '../workout/save.ts'
import { whoTrains } from '../workout/who-trains.ts'

/**
 * The stored best sets already include the new workout. So only the other trainees' sets are taken from them, and the
 * trainee's own from `earlier`. If anything fails to load, nothing is announced.
 */
export async function checkAndPostTeamRecords({ records, log, earlier }: LoggedWorkout): Promise<void> {
  if (!records.length || !earlier) return
  const { name, coach_email, client_type } = (await whoTrains()) ?? {}
  if (!coach_email || client_type === 'freelancer') return
  const sender_email = app.currentEmail
  const stored = sb.from('workout_logs').select('id').eq('client_email', sender_email)
  const { data } = await together({
    holders: sb.rpc('record_holders', { p_board: 'team' }),
    workout: stored.eq('started_at', log.started_at).maybeOne(),
  })
  if (!data?.workout) return
  const log_id = data.workout.id // if the workout is deleted, the announcement is too
  const mates = data.holders.filter(({ is_me }) => !is_me) as MatesRecord[]
  const trainee = shownName({ name, email: sender_email })
  const rows = teamRecords(trainee, records, log.exercises, earlier, mates).map((content) => ({
    coach_email,
    sender_email,
    sender_name: RECORDS_BOARD,
    content,
    log_id,
  }))
  if (!rows.length) return
  const { error } = await sb.from('group_messages').insert(rows)
  if (!error) setTimeout(toast, 4000, '🏆 הודעת שיא נשלחה לקבוצה!', 'ok')
}
