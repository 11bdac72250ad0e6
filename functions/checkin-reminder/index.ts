/**
 * Reminds trainees of their weekly check-in: on their own weekday, or at once when their coach presses the button. A
 * trainee gets at most one reminder a day.
 */
import type { Tables } from '../../backend/client/client.ts'
import { isFrozen } from '../../domain/calendar.ts'
import { hasPeriod } from '../../domain/coaching-period.ts'
import { type IsraelDay, israelToday } from '../../domain/israel-day.ts'
import type { Call, ServerFunction } from '../function.ts'
import { workingCoaches } from '../jobs/coaches.ts'
import { coachOrOwner } from '../jobs/names.ts'
import { notifyTrainee } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'
import { dryRunAnswer, indentedJson, isDryRun, withPushMark } from '../jobs/run.ts'
import { tellOnce } from '../jobs/tell-once.ts'
import { traineeFor } from '../jobs/trainee.ts'

type Trainee = Pick<Tables['clients']['row'], 'email' | 'coach_email' | 'client_type' | 'checkin_push_at'>

const noticeFor = (trainee: Trainee) => ({
  title: '⚖️ הגיע הזמן לעדכון השבועי',
  body: `שקילה, תמונות ועדכון קצר ${coachOrOwner(trainee).to} — לוקח דקה.`,
  page: 'dashboard/?go=checkin',
})
/** Names the line that a reminder puts on the trainee's home screen, unless this week's check-in has been sent. */
const messageOf = ({ title, body }: ReturnType<typeof noticeFor>, isSent: boolean): string =>
  `${title} — ${body}${isSent ? '' : ' אפשר לשלוח מתוך האפליקציה: מסך הבית ← "הגיע הזמן לעדכון השבועי".'}`

export default {
  admits: 'scheduler or signed-in',
  unknownCaller: 'לא מזוהה',
  answer: (call) => (call.caller === null ? remindAll(call) : remindOne({ ...call, caller: call.caller })),
} satisfies ServerFunction

/** Handles the button: reminds on any weekday, even if this week's check-in has been sent. */
async function remindOne(call: Call & { caller: string }): Promise<Response> {
  const trainee = await traineeFor(call, call.bodyOrEmpty.client_email)
  const today = israelToday()
  const sentThisWeek = await whoSent(call, [trainee], today)
  const via = await remind(call, trainee, today, sentThisWeek.has(trainee.email))
  return indentedJson(via ? { ok: true, via } : { ok: false, reason: 'already_today' })
}

async function remindAll(call: Call): Promise<Response | string> {
  const today = israelToday()
  const due = await read(
    call.sb
      .from('clients')
      .select('email,coach_email,client_type,sessions_remaining,frozen_until,checkin_push_at')
      .eq('checkin_day', today.dow)
      .eq('is_asked', false)
      .any(['coaching_end', 'gte', today.ymd], ['client_type', 'eq', 'studio']),
  )
  const coaches = await workingCoaches(call)
  // Nobody waits for the check-in of a self-serve trainee, or of one whose coach was removed.
  const open = due.filter(
    ({ coach_email, client_type, sessions_remaining, frozen_until, checkin_push_at }) =>
      (!coach_email || coaches.has(coach_email)) &&
      client_type !== 'freelancer' &&
      (hasPeriod({ client_type }) || !!sessions_remaining) &&
      !isFrozen(frozen_until, today.ymd) &&
      checkin_push_at !== today.ymd,
  )
  const sentThisWeek = await whoSent(call, open, today)
  const plan: object[] = []
  const failures: string[] = []
  let sent = 0
  for (const trainee of open) {
    const { email } = trainee
    if (sentThisWeek.has(email)) plan.push({ email, skip: 'already sent this week' })
    else if (isDryRun(call)) plan.push({ email, would: 'remind' })
    else {
      // One trainee who can't be reached must not hold up the rest.
      const via = await remind(call, trainee, today).catch((error: Error) => {
        failures.push(`${email}: ${error.message}`)
      })
      if (via) sent++
    }
  }
  const summary = withPushMark(call, `ok — dow ${today.dow}, due ${due.length}, sent ${sent}`)
  if (failures.length) throw new Error(`${summary}; not reminded: ${failures.join('; ')}`)
  return isDryRun(call) ? dryRunAnswer(today, summary, plan) : summary
}

async function whoSent(
  { sb }: Call,
  trainees: readonly Trainee[],
  { monday }: IsraelDay,
): Promise<Set<string>> {
  const emails = trainees.map(({ email }) => email)
  const rows = await read(
    sb.from('checkins').select('client_email').eq('week_date', monday).in('client_email', emails),
  )
  return new Set(rows.map(({ client_email }) => client_email))
}

/** Returns null if the trainee was already reminded today. */
function remind(call: Call, trainee: Trainee, { ymd }: IsraelDay, isSent = false) {
  const notice = noticeFor(trainee)
  const tell = () => notifyTrainee(call, trainee, notice, messageOf(notice, isSent))
  return tellOnce(call, trainee, 'checkin_push_at', ymd, tell)
}
