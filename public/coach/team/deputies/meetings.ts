/** Meetings that nobody would come to, because the deputy who set them no longer sees the trainee. */
import { nameOf } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { israelLabel, whenLabel } from '../../../shared/meetings/meeting.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { deputiesOf } from '../../deputies.ts'
import { panel, traineeOf } from '../../state.ts'
import { noticeTo } from '../../write-to-trainee.ts'

/** Call after a trainee was taken from a deputy. Offers to cancel the deputy's coming meetings with the trainee. */
export async function offerToCancel(email: string): Promise<void> {
  const trainee = traineeOf(email)
  const coming = await comingMeetings().eq('client_email', email).neq('coach_email', panel.coachEmail)
  const deputies = deputiesOf(email)
  for (const { id, coach_email, starts_at } of coming.data ?? []) {
    if (!trainee || deputies.includes(coach_email)) continue
    const question = `לבטל את הפגישה של ${nameOf(trainee)} עם ${coach_email}?\n${whenLabel({ starts_at })}. הסגן כבר לא מלווה את המתאמן.`
    // The coach may be saving something else by now.
    const words = { yes: 'בטל את הפגישה', no: 'השאר', danger: true }
    if (!(await ask(question, { ...words, unexpected: true }))) continue
    const answer = await once([
      sb.from('coach_meetings').update({ status: 'cancelled' }).eq('id', id).eq('status', 'scheduled'),
      noticeTo(email, `❌ הפגישה שנקבעה ל-${israelLabel({ starts_at })} בוטלה.`),
    ])
    if (succeeded(answer, 'הפגישה כבר בוטלה')) toast('הפגישה בוטלה')
  }
}

/** Starts a query for the meetings to come that the coach may read: also those of deputies. */
export const comingMeetings = () =>
  sb
    .from('coach_meetings')
    .select('id,coach_email,client_email,starts_at')
    .eq('status', 'scheduled')
    .gte('starts_at', new Date().toISOString())
    .order('starts_at')
