/** Removes a deputy, after telling the senior coach what ends with that. */
import { nameOf } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { type Meeting, whenLabel } from '../../../shared/meetings/meeting.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { loadDeputyState } from '../../deputies.ts'
import { type Deputy, isDeputyFor, traineeOf } from '../../state.ts'

/** How many meetings the question names. */
const MOST_NAMED = 5

export async function removeDeputy({ id, deputy_email }: Deputy): Promise<void> {
  const { data, error } = await meetingsOf(deputy_email)
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  // The platform's owner can read all meetings.
  const meetings = data.filter(({ client_email }) => traineeOf(client_email) && !isDeputyFor(client_email))
  const question = `להסיר את ${deputy_email} מרשימת הסגנים?\nהוא יאבד גישה למתאמנים שלך מיד.${cancelled(meetings)}`
  if (!(await ask(question, { yes: 'הסר', no: 'השאר', danger: true }))) return
  const answer = await once(sb.from('coach_deputies').delete().eq('id', id))
  if (succeeded(answer, 'הסגן כבר הוסר')) toast('הוסר')
  await loadDeputyState()
}

/** The deputy's coming meetings with trainees. The database cancels them with the deputy's access, and tells the trainees. */
const meetingsOf = (deputy: string) =>
  sb
    .from('coach_meetings')
    .select('client_email,starts_at')
    .eq('coach_email', deputy)
    .eq('status', 'scheduled')
    .gte('starts_at', new Date().toISOString())
    .order('starts_at')

function cancelled(meetings: readonly Pick<Meeting, 'client_email' | 'starts_at'>[]): string {
  if (!meetings.length) return ''
  const named = meetings
    .slice(0, MOST_NAMED)
    .map((meeting) => `📅 ${nameOf(traineeOf(meeting.client_email)!)} · ${whenLabel(meeting)}`)
  const others = meetings.length - named.length
  return [
    '',
    meetings.length === 1
      ? 'הפגישה שקבע תבוטל, והמתאמן יקבל הודעה:'
      : 'הפגישות שקבע יבוטלו, והמתאמנים יקבלו הודעה:',
    ...named,
    ...(others ? [`ועוד ${others}`] : []),
  ].join('\n')
}
