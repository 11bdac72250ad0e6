/**
 * Computes the monthly league of a coach's team from the members' logs. Members get only the totals, never each other's
 * rows.
 */
import type { Answer } from '../../backend/client/client.ts'
import { daysOfMonth, type LeagueSummary, leagueRows, type MonthRows, monthOf } from '../../domain/league.ts'
import { type Call, dataOf, FunctionError, type ServerFunction } from '../function.ts'
import { read } from '../jobs/read.ts'

export default {
  admits: 'signed-in',
  async answer({ sb, caller, bodyOrEmpty }): Promise<LeagueSummary> {
    const month = monthOf(bodyOrEmpty.month)
    const { from, until } = daysOfMonth(month)
    const team = await dataOf(sb.rpc('team_of', { p_person: caller, p_from: from }))
    const coach = team?.[0]?.coach
    if (!coach) throw new FunctionError(403, 'no team')
    const members = team.flatMap(({ email, name }) => (email ? [{ email, name }] : []))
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
