/**
 * Sends a notice that a page asks for: from a coach to their trainees, from a deputy to the trainees they see, or from
 * a trainee to their coach. If one recipient isn't allowed, nobody is notified.
 */
import { storedAddress } from '../../domain/address.ts'
import { EventCounter } from '../../domain/event-counter.ts'
import { type Call, FunctionError, type ServerFunction, text } from '../function.ts'
import { pushNotice } from '../jobs/push.ts'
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
    if (!to.length || !title || !body) throw new FunctionError(400, 'bad input')
    const reached = await reachOf(sb, caller)
    if (!to.every((email) => reached.has(email))) throw new FunctionError(403, 'forbidden')
    const awake = to.filter((email) => notices.count(`${caller} ${email}`) <= PER_MINUTE)
    const sent = await pushNotice(call, awake, { title, body })
    return { ok: sent > 0, sent }
  },
} satisfies ServerFunction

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
