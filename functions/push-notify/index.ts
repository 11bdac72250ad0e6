/**
 * Sends a notice that a page asks for: from a coach to his trainees, from a deputy to those he sees, and from a
 * trainee to his coach. One recipient who is none of these, and nobody hears of it.
 */
import { storedAddress } from '../../domain/address.ts'
import { type Call, Refusal, type ServerFunction, text } from '../function.ts'
import { push } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'

export default {
  admits: 'signed-in',
  async answer(call) {
    const { bodyOrEmpty: asked, caller, sb } = call
    const [title, body] = [text(asked.title), text(asked.body)]
    const to = addresses(asked.to)
    if (!to.length || !title || !body) throw new Refusal(400, 'bad input')
    const reached = await reachOf(sb, caller, to)
    if (!to.every((email) => reached.has(email))) throw new Refusal(403, 'forbidden')
    const sent = await push(call, to, { title, body })
    return { ok: sent > 0, sent }
  },
} satisfies ServerFunction

const addresses = (list: unknown): string[] =>
  Array.isArray(list) ? [...new Set(list.map((one) => storedAddress(text(one))))].filter(Boolean) : []

/** Of these, whom the caller may notify. */
async function reachOf(sb: Call['sb'], caller: string, to: string[]): Promise<Set<string | null>> {
  const [trainees, shown, himself] = await Promise.all([
    read(sb.from('clients').select('email').eq('coach_email', caller).in('email', to)),
    read(sb.rpc('threads_of_deputy', { p_deputy: caller })),
    read(sb.from('clients').select('coach_email').eq('email', caller).maybeOne()),
  ])
  return new Set([
    ...trainees.map(({ email }) => email),
    ...shown.map(({ client_email }) => client_email),
    himself?.coach_email ?? null,
  ])
}
