/**
 * Computes the monthly league of a coach's team from the members' logs. Members get only the totals, never each other's
 * rows.
 */
import type { Answer } from '../../backend/client/client.ts'
import { daysOfMonth, type LeagueSummary, leagueRows, type MonthRows, monthOf } from '../../domain/league.ts'
import { type Call, Refusal, type ServerFunction } from '../function.ts'
import { isApproved } from '../jobs/coaches.ts'
import { read } from '../jobs/read.ts'

export default {
  admits: 'signed-in',
  async answer({ sb, caller, bodyOrEmpty, settings }): Promise<LeagueSummary> {
    const coach = await coachOf(sb, caller, settings.adminEmail)
    if (!coach) throw new Refusal(403, 'no team')
    const month = monthOf(bodyOrEmpty.month)
    const { from, until } = daysOfMonth(month)
    const team = await read(
      sb
        .from('clients')
        .select('email,name,coach_email,client_type,freelancer_status,is_asked')
        .eq('coach_email', coach)
        .gte('coaching_end', from)
        .order('name')
        .order('email'),
    )
    const members = team.filter((trainee) => isCoached(trainee, settings.adminEmail))
    if (!members.length) return { month, rows: [], me: caller }
    const emails = members.map(({ email }) => email)
    return {
      month,
      rows: leagueRows(members, await readMonth(sb, coach, emails, from, until)),
      me: caller,
      coach,
    }
  },
} satisfies ServerFunction

type Backend = Call['sb']

/** Returns the caller's coach, or the caller if they work as a coach and nobody else trains them. */
async function coachOf(sb: Backend, caller: string, owner: string): Promise<string | null> {
  const [trainee, coach] = await Promise.all([
    read(
      sb
        .from('clients')
        .select('coach_email,client_type,freelancer_status,is_asked')
        .eq('email', caller)
        .maybeOne(),
    ),
    read(sb.from('coaches').select('role').eq('email', caller).maybeOne()),
  ])
  if (trainee && isCoached(trainee, owner) && trainee.coach_email !== caller) return trainee.coach_email
  return isApproved(coach) ? caller : null
}

interface Trainee {
  coach_email: string | null
  client_type: string | null
  freelancer_status: string | null
  is_asked: boolean
}

/**
 * Returns false for self-serve trainees and applicants: their coach is the platform's owner, but they have no team.
 * Also false until a trainee has agreed to the coach who added them.
 */
const isCoached = (
  { coach_email, client_type, freelancer_status, is_asked }: Trainee,
  owner: string,
): boolean =>
  !!coach_email &&
  !is_asked &&
  client_type !== 'freelancer' &&
  !(freelancer_status && coach_email === owner.toLowerCase())

async function readMonth(
  sb: Backend,
  coach: string,
  emails: string[],
  from: string,
  until: string,
): Promise<MonthRows> {
  const [workouts, meals, checkins, notices, steps] = await Promise.all([
    rowsOf(
      sb
        .from('workout_logs')
        .select('client_email,log_date,total_volume')
        .in('client_email', emails)
        .gte('log_date', from)
        .lt('log_date', until),
    ),
    rowsOf(
      sb
        .from('food_logs')
        .select('client_email,log_date')
        .in('client_email', emails)
        .gte('log_date', from)
        .lt('log_date', until),
    ),
    rowsOf(
      sb
        .from('checkins')
        .select('client_email')
        .in('client_email', emails)
        .gte('week_date', from)
        .lt('week_date', until),
    ),
    rowsOf(
      sb
        .from('coach_notifications')
        .select('client_email,data')
        .eq('coach_email', coach)
        .in('client_email', emails)
        .gte('created_at', from)
        .lt('created_at', until),
    ),
    rowsOf(
      sb
        .from('daily_steps')
        .select('client_email,steps')
        .in('client_email', emails)
        .gte('date', from)
        .lt('date', until),
    ),
  ])
  return { workouts, meals, checkins, notices, steps }
}

/**
 * An older database may lack the table: that counts as no logs. Any other failure throws, or it would lower the points.
 */
async function rowsOf<Row>(question: PromiseLike<Answer<Row[]>>): Promise<Row[]> {
  const answer = await question
  return answer.error && ['42P01', 'PGRST205'].includes(answer.error.code ?? '')
    ? []
    : read(Promise.resolve(answer))
}
