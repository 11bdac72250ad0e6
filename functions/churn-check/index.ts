/**
 * Every morning, finds trainees who are likely to leave because they have been silent, and gives their coach a message
 * to win them back. Each silence has one alert, which is brought up to date until the trainee is back. Counts days in
 * UTC, up to the time of the run.
 */
import type { Procedures } from '../../backend/client/client.ts'
import type { Call, ServerFunction } from '../function.ts'
import { recordFreeUse } from '../jobs/free-use.ts'
import { coachName, traineeName } from '../jobs/names.ts'
import { read } from '../jobs/read.ts'
import { composeMessage } from './message.ts'
import { ALERT_THRESHOLD, NEVER, scoreClient } from './score.ts'

type Signs = Procedures['signs_of_life']['result'][number]

/** An older message no longer counts as waiting for an answer. */
const MESSAGE_DAYS = 14

export default {
  admits: 'scheduler',
  async answer(call) {
    const active = await read(call.sb.rpc('signs_of_life', {}))
    if (!active.length) return 'no active clients'
    const flagged: string[] = []
    const failures: string[] = []
    for (const signs of active) {
      // One failed alert must not hold up the rest.
      const score = await check(call, signs).catch((error: Error) => {
        failures.push(`${signs.email}: ${error.message}`)
      })
      if (score) flagged.push(`${signs.email}:${score}`)
    }
    const list = flagged.length ? ` [${flagged.join(', ')}]` : ''
    const summary = `ok — scanned ${active.length}, alerts created ${flagged.length}${list}`
    if (failures.length) throw new Error(`${summary}; failed: ${failures.join('; ')}`)
    return summary
  },
} satisfies ServerFunction

/** Returns the trainee's score if their coach was alerted now, otherwise null. */
async function check(call: Call, signs: Signs): Promise<number | null> {
  const { email, coach_email: coach, alert: earlier } = signs
  if (!coach || !email || email === coach || !/^\S+@\S+\.\S+$/.test(email)) return null
  const { score, reasons } = scoreClient(silenceOf(signs))
  if (earlier !== null) {
    const news =
      score < ALERT_THRESHOLD && isBack(signs) ? { status: 'over' } : { risk_score: score, reasons }
    await read(call.sb.from('churn_alerts').update(news).eq('id', earlier))
    return null
  }
  if (score < ALERT_THRESHOLD) return null
  const trainee = traineeName({ email, name: signs.name })
  const message = await composeMessage(call, {
    coach: coachName({ name: signs.coach_name }),
    trainee,
    gender: signs.gender,
    goal: signs.goal,
    reasons,
  })
  const alert = await read(
    call.sb.rpc('add_churn_alert', {
      p_client: email,
      p_score: score,
      p_reasons: reasons,
      p_message: message,
    }),
  )
  if (alert === null) return null // another run was faster
  await recordFreeUse(call.sb, coach, 'churn', `התראת נטישה — ${trainee} (${score}%) · כלול במנוי`)
  return score
}

/**
 * Whether the trainee has logged something in the last days, or has just joined or come back from a freeze. Opening the
 * app isn't enough: otherwise, somebody who only looks in once a week would be reported again each time.
 */
function isBack({ active_since, workout, food, weigh_in }: Signs): boolean {
  return [active_since, workout, food, weigh_in].some((when) => daysSince(when) < 4)
}

function silenceOf(signs: Signs) {
  const tenure = daysSince(signs.active_since)
  const message = daysSince(signs.message_at)
  return {
    tenure,
    seen: signs.last_seen ? daysSince(signs.last_seen) : tenure,
    workout: daysSince(signs.workout),
    tracking: Math.min(daysSince(signs.food), daysSince(signs.weigh_in)),
    unanswered: signs.message_by === signs.coach_email && message < MESSAGE_DAYS ? message : NEVER,
  }
}

/** Returns the whole days from a date or time until now, or `NEVER` for null. */
function daysSince(when: string | null): number {
  const days = Math.floor((Date.now() - Date.parse(when ?? '')) / 86_400_000)
  return Number.isNaN(days) ? NEVER : days
}
