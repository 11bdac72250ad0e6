/** Removes a deputy, after telling the senior coach what ends with that. */
import { nameOf } from '../../../../domain/address.ts'
import { number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { together } from '../../../rows/reading.ts'
import { whenLabel } from '../../../shared/meetings/meeting.ts'
import { ask, choose } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { loadDeputyState } from '../../deputies.ts'
import { readSharesOf } from '../../money.ts'
import { type Deputy, isDeputyFor, panel, traineeOf } from '../../state.ts'
import { comingMeetings } from './meetings.ts'

/** How many meetings and shares the question names. */
const MOST_NAMED = 5

export async function removeDeputy({ deputy_email }: Deputy): Promise<void> {
  const { data, error } = await whatEnds(deputy_email)
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  const meetings = named(data.meetings, (name, meeting) => `📅 ${name} · ${whenLabel(meeting)}`)
  const shares = named(data.shares, (name, { deputy_pct }) => `🤝 ${name} · ${number(deputy_pct)}%`)
  const question = [
    `להסיר את ${deputy_email} מרשימת הסגנים?`,
    'הוא יאבד גישה למתאמנים שלך מיד.',
    meetings && `\nהפגישות שקבע יבוטלו, והמתאמנים יקבלו הודעה:\n${meetings}`,
    shares && `\nהחלק שלו בתשלומים הבאים ייפסק, אלא אם תשאיר אותו:\n${shares}`,
  ]
    .filter(Boolean)
    .join('\n')
  const keepsShares = shares
    ? await choose(question, [
        [true, 'הסר והשאר לו את החלק', 'danger'],
        [false, 'הסר', 'danger'],
        [null, 'ביטול'],
      ])
    : (await ask(question, { yes: 'הסר', no: 'השאר', danger: true }))
      ? false
      : null
  if (keepsShares === null) return
  const answer = await once(sb.rpc('remove_deputy', { p_deputy: deputy_email, p_keep_shares: keepsShares }))
  if (succeeded(answer)) toast(answer.data ? 'הוסר' : 'הסגן כבר הוסר', answer.data ? 'ok' : 'info')
  await loadDeputyState()
  if (panel.activeEmail) void readSharesOf(panel.activeEmail)
}

/** Loads the deputy's coming meetings with trainees, and their shares in payments. */
const whatEnds = (deputy: string) =>
  together({
    meetings: comingMeetings().eq('coach_email', deputy),
    shares: sb
      .from('coaching_splits')
      .select('client_email,deputy_pct')
      .eq('senior_email', panel.coachEmail)
      .eq('deputy_email', deputy)
      .eq('active', true)
      .gt('deputy_pct', 0),
  })

/** Describes the rows about the coach's own trainees, a line for each. The platform's owner can read others too. */
function named<Row extends { client_email: string }>(
  rows: readonly Row[],
  describe: (name: string, row: Row) => string,
): string {
  const lines = rows.flatMap((row) => {
    const trainee = traineeOf(row.client_email)
    // The marks keep an address, shown for a trainee without a name, from moving the number behind it to its other side.
    return trainee && !isDeputyFor(trainee.email) ? [describe(`\u2068${nameOf(trainee)}\u2069`, row)] : []
  })
  const others = lines.length - MOST_NAMED
  return [...lines.slice(0, MOST_NAMED), ...(others > 0 ? [`ועוד ${others}`] : [])].join('\n')
}
