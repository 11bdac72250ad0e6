/** Posts in the group chat on Saturdays which trainees lifted the most this week. */
import type { Tables } from '../../../../backend/client/client.ts'
import { localPart, shownName } from '../../../../domain/address.ts'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { number } from '../../../../domain/numbers.ts'
import { volumeOf } from '../../../../domain/training/volume.ts'
import { sb } from '../../../backend.ts'
import { requestKeyFor } from '../../../rows/once.ts'
import { RECORDS_BOARD } from '../../../shared/chat/message.ts'
import { addMessage } from '../../../shared/chat/thread.ts'
import { panel, type Trainee } from '../../state.ts'
import { loadAllTrainees } from '../../trainees.ts'
import { groupCoach, groupMembers } from './members.ts'
import { groupThread } from './thread.ts'

type Log = Pick<Tables['workout_logs']['row'], 'client_email' | 'exercises' | 'total_volume'>

const SATURDAY = 6

/**
 * Posts the summary unless today's is there already. Only the panel of the group's own coach does this, not a deputy's.
 * Two panels that post at once store one summary, because both make the same key. Failures are ignored.
 */
export async function checkAndSendWeeklySummary(): Promise<void> {
  if (new Date().getDay() !== SATURDAY || (await loadAllTrainees()).error) return
  const today = currentDay()
  const coach = groupCoach()
  const members = groupMembers()
  if (coach !== panel.coachEmail || !members.length) return
  const posted = await sb
    .from('group_messages')
    .select('id')
    .eq('coach_email', coach)
    .eq('sender_name', RECORDS_BOARD)
    .gte('created_at', new Date(`${today}T00:00`).toISOString())
    .limit(1)
  if (posted.error || posted.data.length) return
  const monday = addDays(today, -5)
  const { data: logs } = await sb
    .from('workout_logs')
    .select('client_email,exercises,total_volume')
    .in(
      'client_email',
      members.map(({ email }) => email),
    )
    .gte('log_date', monday)
    .lte('log_date', today)
  const lifted = logs?.filter((log) => volumeOf(log) > 0)
  if (!lifted?.length) return
  const { data } = await sb
    .from('group_messages')
    .insert({
      coach_email: coach,
      sender_email: panel.coachEmail,
      sender_name: RECORDS_BOARD,
      content: summaryOf(lifted, members, monday, today),
      entry: requestKeyFor(`weekly summary ${coach} ${today}`),
    })
    .returning()
  if (data?.[0]) addMessage(groupThread(), data[0])
}

function summaryOf(
  logs: readonly Log[],
  members: readonly Pick<Trainee, 'email' | 'name'>[],
  from: string,
  to: string,
): string {
  const volumes = new Map<string, number>()
  for (const log of logs) volumes.set(log.client_email, (volumes.get(log.client_email) ?? 0) + volumeOf(log))
  const [first, ...others] = [...volumes]
    .sort(([, one], [, other]) => other - one)
    .slice(0, 3)
    .map(([email, volume]) => {
      const trainee = members.find((member) => member.email === email) ?? { email, name: null }
      return { name: nameOnBoard(trainee), volume: number(Math.round(volume)) }
    })
  return [
    `📊 סיכום שבוע — ${from} עד ${to}`,
    '',
    '🥇 אלוף נפח האימון השבועי:',
    `@${first!.name} עם ${first!.volume} ק"ג נפח כולל! 💪`,
    ...others.map(({ name, volume }, index) => `${index ? '🥉' : '🥈'} @${name} — ${volume} ק"ג`),
  ].join('\n')
}

/**
 * Returns the trainee's name, unless it could hold a message, a link or a phone number. Trainees choose their own names,
 * and the group reads this text as the records board's.
 */
function nameOnBoard(trainee: Pick<Trainee, 'email' | 'name'>): string {
  const name = shownName(trainee)
  return /^[^\n:/@\d]{1,40}$/.test(name) ? name : localPart(trainee.email)
}
