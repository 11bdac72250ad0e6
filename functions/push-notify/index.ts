/**
 * Sends a notice that a page asks for: from a coach to their trainees, from a deputy to the trainees they see, or from
 * a trainee to their coach. If one recipient isn't allowed, nobody is notified.
 *
 * A scheduled message (`message`, its id, and `day`) counts as sent once everybody with notifications has it. `left` is how
 * many devices still wait for it. Sent again, it goes only to them.
 */
import { storedAddress } from '../../domain/address.ts'
import { EventCounter } from '../../domain/event-counter.ts'
import { type Call, FunctionError, type ServerFunction, text } from '../function.ts'
import { pushNotice, pushTo } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'

/** From one person to another. Beyond that the phone stays quiet: the recipient finds everything in the chat. */
const PER_MINUTE = 10
const notices = new EventCounter(60_000)

export default {
  admits: 'signed-in',
  async answer(call) {
    const { bodyOrEmpty: asked, caller, sb } = call
    const [title, body] = [text(asked.title), text(asked.body)]
    const to = addresses(asked.to)
    const isScheduled = asked.message !== undefined
    if (!(to.length || isScheduled) || !title || !body) throw new FunctionError(400, 'bad input')
    const reached = await reachOf(sb, caller)
    if (!to.every((email) => reached.has(email))) throw new FunctionError(403, 'forbidden')
    const awake = to.filter((email) => notices.count(`${caller} ${email}`) <= PER_MINUTE)
    if (isScheduled) return sendScheduled(call, to, awake, { title, body })
    const sent = await pushNotice(call, awake, { title, body })
    return { ok: sent > 0, sent }
  },
} satisfies ServerFunction

async function sendScheduled(
  call: Call & { caller: string },
  to: string[],
  awake: string[],
  notice: { title: string; body: string },
): Promise<{ ok: boolean; sent: number; left: number | null }> {
  const { message, day } = call.bodyOrEmpty
  if (!Number.isSafeInteger(message) || !/^\d{4}-\d\d-\d\d$/.test(text(day)))
    throw new FunctionError(400, 'bad input')
  const about = { p_message: message as number, p_day: text(day) }
  // People whose phone stays quiet for a minute get this message at the next attempt.
  const quiet = to.filter((email) => !awake.includes(email))
  const later = quiet.length ? (await read(call.sb.rpc('devices_of', { p_people: quiet }))).length : 0
  const devices = await read(
    call.sb.rpc('begin_sending', { ...about, p_coach: call.caller, p_people: awake }),
  )
  if (!devices) return { ok: false, sent: 0, left: null } // sent already, or another panel is sending it
  let taken: string[] = []
  let left = devices.length + later
  try {
    const delivery = await pushTo(call, devices, notice)
    taken = delivery.taken
    left = delivery.waiting.length + later
  } finally {
    await read(call.sb.rpc('end_sending', { ...about, p_taken: taken, p_is_done: !left }))
  }
  return { ok: taken.length > 0, sent: taken.length, left }
}

const addresses = (list: unknown): string[] =>
  Array.isArray(list) ? [...new Set(list.map((one) => storedAddress(text(one))))].filter(Boolean) : []

/** Returns the addresses that the caller may notify. */
async function reachOf(sb: Call['sb'], caller: string): Promise<Set<string | null>> {
  const [trainees, coach] = await Promise.all([
    read(sb.rpc('trainees_of', { p_coach: caller })),
    read(sb.rpc('coach_of', { p_trainee: caller })),
  ])
  return new Set([...trainees, coach])
}
