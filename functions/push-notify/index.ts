/**
 * Sends a notice that a page asks for: from a coach to his trainees, from a deputy to those he sees, and from a
 * trainee to his coach. One recipient who is none of these, and nobody hears of it.
 */
import { storedAddress } from '../../domain/address.ts'
import { Often } from '../../domain/often.ts'
import { type Call, Refusal, type ServerFunction, text } from '../function.ts'
import { push } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'

/** From one person to another. After that the phone stays quiet: whoever is written to finds it all in the chat. */
const PER_MINUTE = 10
const notices = new Often(60_000)

export default {
  admits: 'signed-in',
  async answer(call) {
    const { bodyOrEmpty: asked, caller, sb } = call
    const [title, body] = [text(asked.title), text(asked.body)]
    const to = addresses(asked.to)
    if (!to.length || !title || !body) throw new Refusal(400, 'bad input')
    const reached = await reachOf(sb, caller)
    if (!to.every((email) => reached.has(email))) throw new Refusal(403, 'forbidden')
    const awake = to.filter((email) => notices.count(`${caller} ${email}`) <= PER_MINUTE)
    const sent = await push(call, awake, { title, body })
    return { ok: sent > 0, sent }
  },
} satisfies ServerFunction

const addresses = (list: unknown): string[] =>
  Array.isArray(list) ? [...new Set(list.map((one) => storedAddress(text(one))))].filter(Boolean) : []

/** Whom the caller may notify. */
async function reachOf(sb: Call['sb'], caller: string): Promise<Set<string | null>> {
  const [trainees, coach] = await Promise.all([
    read(sb.rpc('trainees_of', { p_coach: caller })),
    read(sb.rpc('coach_of', { p_trainee: caller })),
  ])
  return new Set([...trainees, coach])
}
