/**
 * Every morning, finds trainees who are likely to leave because they have been silent, and gives their coach a message
 * to win them back. Each silence has one alert, which is brought up to date until the trainee is back. Counts days in
 * UTC, up to the time of the run.
 */
import type { Procedures } from '../../backend/client/client.ts'
import type { Call, ServerFunction } from '../function.ts'
import { declaredBy } from '../jobs/declared.ts'
import { recordFreeUse } from '../jobs/free-use.ts'
import { coachName, startOf, traineeName } from '../jobs/names.ts'
import { read } from '../jobs/read.ts'
import { composeMessage, plainMessage } from './message.ts'
import { ALERT_THRESHOLD, NEVER, scoreClient } from './score.ts'

type Signs = Procedures['signs_of_life']['result'][number]
type Coached = Signs & { email: string; coach_email: string }

/** An older message no longer counts as waiting for an answer. */
const MESSAGE_DAYS = 14

/** How many messages the AI writes for one coach in a run. Further alerts get the plain one. */
const AI_MESSAGES = 50

export default {
  admits: 'scheduler',
  async answer(call) {
    const active = await read(call.sb.rpc('signs_of_life', {}))
    if (!active.length) return 'no active clients'
    const flagged: string[] = []
    const failures: string[] = []
    for (const { signs, turn } of inTurns(active.filter(needsCheck))) {
      // One failed alert must not hold up the rest.
      const score = await check(call, signs, turn < AI_MESSAGES).catch((error: Error) => {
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

/** Returns whether the trainee is silent, or the coach still has a warning about them. */
function needsCheck(signs: Signs): signs is Coached {
  const { email, coach_email: coach, alert } = signs
  if (!coach || !email || email === coach || !/^\S+@\S+\.\S+$/.test(email)) return false
  return alert !== null || scoreClient(silenceOf(signs)).score >= ALERT_THRESHOLD
}

/**
 * Lets the coaches take turns: first comes every coach's first trainee, then every coach's second. Otherwise, all others
 * would wait while the AI writes to the hundreds of silent trainees that one coach may have. Turns begin at 0. Trainees
 * with a warning take none, because the AI writes nothing for them.
 */
function inTurns(all: readonly Coached[]): { signs: Coached; turn: number }[] {
  const turns = new Map<string, number>()
  return all
    .map((signs) => {
      if (signs.alert !== null) return { signs, turn: 0 }
      const turn = turns.get(signs.coach_email) ?? 0
      turns.set(signs.coach_email, turn + 1)
      return { signs, turn }
    })
    .sort((a, b) => a.turn - b.turn)
}

/** Returns the trainee's score if their coach was alerted now, otherwise null. `byAi`: the AI may write the message. */
async function check(call: Call, signs: Coached, byAi: boolean): Promise<number | null> {
  const { email, coach_email: coach, alert: earlier } = signs
  const { score, reasons } = scoreClient(silenceOf(signs))
  if (earlier !== null) {
    const news =
      score < ALERT_THRESHOLD && isBack(signs) ? { status: 'over' } : { risk_score: score, reasons }
    await read(call.sb.from('churn_alerts').update(news).eq('id', earlier))
    return null
  }
  const trainee = traineeName({ email, name: signs.name })
  const away = {
    coach: coachName({ name: signs.coach_name }),
    trainee,
    gender: signs.gender,
    goal: signs.goal,
    reasons,
  }
  const message = byAi
    ? await composeMessage(call, { ...away, declared: await declaredOf(call.sb, email) })
    : plainMessage(trainee)
  const alert = await read(
    call.sb.rpc('add_churn_alert', {
      p_client: email,
      p_score: score,
      p_reasons: reasons,
      p_message: message,
    }),
  )
  if (alert === null) return null // another run was faster
  await recordFreeUse(
    call.sb,
    coach,
    'churn',
    `התראת נטישה — ${startOf(trainee, 100)} (${score}%) · כלול במנוי`,
  )
  return score
}

/** Loads what the trainee has declared about their health: after an operation, the message must not urge them to train. */
async function declaredOf(sb: Call['sb'], email: string): Promise<string> {
  return declaredBy(sb, await read(sb.from('clients').select('email,agreed_at').eq('email', email).one()))
}

/**
 * Whether the trainee has logged something or come to a class in the last days, or has just joined or come back from a
 * freeze. Opening the app isn't enough: otherwise, somebody who only looks in once a week would be reported again each time.
 */
function isBack({ active_since, workout, food, weigh_in }: Signs): boolean {
  return [active_since, workout, food, weigh_in].some((when) => daysSince(when) < 4)
}

function silenceOf(signs: Signs) {
  const tenure = daysSince(signs.active_since)
  const message = daysSince(signs.message_at)
  const workout = daysSince(signs.workout)
  return {
    tenure,
    // Members of a studio may come to its classes without opening the app.
    seen: Math.min(signs.last_seen ? daysSince(signs.last_seen) : tenure, workout),
    workout,
    tracking: Math.min(daysSince(signs.food), daysSince(signs.weigh_in)),
    unanswered: signs.message_by === signs.coach_email && message < MESSAGE_DAYS ? message : NEVER,
  }
}

/** Returns the whole days from a date or time until now, or `NEVER` for null. */
function daysSince(when: string | null): number {
  const days = Math.floor((Date.now() - Date.parse(when ?? '')) / 86_400_000)
  return Number.isNaN(days) ? NEVER : days
}
