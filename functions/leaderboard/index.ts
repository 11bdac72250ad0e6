/**
 * Computes the monthly league of a coach's team from the members' logs. Members get only the totals, never each other's
 * rows.
 */
import { daysOfMonth, type LeagueSummary, leagueRows, type MonthSums, monthOf } from '../../domain/league.ts'
import { dataOf, FunctionError, type ServerFunction } from '../function.ts'
import { read } from '../jobs/read.ts'

export default {
  admits: 'signed-in',
  async answer({ sb, caller, bodyOrEmpty }): Promise<LeagueSummary> {
    const month = monthOf(bodyOrEmpty.month)
    const { from, until } = daysOfMonth(month)
    const team = await dataOf(sb.rpc('team_of', { p_person: caller, p_from: from }))
    // The first row is enough to name the coach. A caller without any row has no team and gets a
    // 403.
    const coach = team?.[0]?.coach
    if (!coach) throw new FunctionError(403, 'no team')
    // A coach without trainees still has a team, but no member with an address. Dropping such rows
    // gives that coach an empty league instead of a refusal.
    const members = team.flatMap(({ email, name }) => (email ? [{ email, name }] : []))
    if (!members.length) return { month, rows: [], me: caller }
    const people = members.map(({ email }) => email)
    // A failed read has to end the request here: taken as empty sums, it would show as lost
    // points.
    const sums = await read(sb.rpc('league_sums', { p_people: people, p_from: from, p_until: until }))
    return { month, rows: leagueRows(members, sums as MonthSums[]), me: caller, coach }
  },
} satisfies ServerFunction
