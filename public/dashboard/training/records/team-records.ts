/** A record that beats the whole team's best is told in its group chat. */
import { shownName } from '../../../../domain/address.ts'
import { type MatesRecord, teamRecords } from '../../../../domain/training/team-records.ts'
import { sb } from '../../../backend.ts'
import { RECORDS_BOARD } from '../../../shared/chat/message.ts'
import { toast } from '../../../ui/toast.ts'
import { app } from '../../state.ts'
import type { LoggedWorkout } from '../workout/save.ts'
import { whoTrains } from '../workout/who-trains.ts'

/**
 * The new workout is among the best sets already: of these only the others' count, and his own come from before it.
 * What can't be read is no reason to announce anything.
 */
export async function checkAndPostTeamRecords({ records, log, earlier }: LoggedWorkout): Promise<void> {
  if (!records.length || !earlier) return
  const { name, coach_email, client_type } = (await whoTrains()) ?? {}
  if (!coach_email || client_type === 'freelancer') return
  const { data } = await sb.rpc('record_holders', { p_board: 'team' })
  if (!data) return
  const mates = data.filter(({ is_me }) => !is_me) as MatesRecord[]
  const sender_email = app.currentEmail
  const trainee = shownName({ name, email: sender_email })
  for (const content of teamRecords(trainee, records, log.exercises, earlier, mates)) {
    const row = { coach_email, sender_email, sender_name: RECORDS_BOARD, content }
    const sent = await sb.from('group_messages').insert(row).returning('id')
    if (sent.data?.length) setTimeout(toast, 4000, '🏆 הודעת שיא נשלחה לקבוצה!', 'ok')
  }
}
