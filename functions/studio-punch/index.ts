/** Every hour, takes one workout off the punch card for each booked class of the next 24 hours. */
import type { Call, ServerFunction } from '../function.ts'
import { read } from '../jobs/read.ts'

export default {
  admits: 'scheduler',
  async answer({ sb }) {
    const due = await read(sb.rpc('due_punches'))
    if (!due.length) return (await anyClass({ sb })) ? 'ok — nothing to punch' : 'ok — no slots in window'
    let punched = 0
    let frozen = 0
    const failures: string[] = []
    for (const booking of due) {
      // A booking, its card and its log change together. A failed one doesn't hold up others, and is due again next
      // hour.
      const { data, error } = await sb.rpc('punch_booking', { p_booking: booking })
      if (error) failures.push(`${booking}: ${error.message}`)
      else if (data === 'punched') punched++
      else if (data === 'frozen') frozen++
    }
    const summary = `punched ${punched}, skipped ${frozen} frozen`
    if (failures.length) throw new Error(`${summary}; not punched: ${failures.join('; ')}`)
    return `ok — ${summary}`
  },
} satisfies ServerFunction

const HOUR = 3_600_000

/** For the summary only: returns whether any class starts within the hours that are checked. */
async function anyClass({ sb }: Pick<Call, 'sb'>): Promise<boolean> {
  const from = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString()
  const slots = sb.from('studio_slots').select('id').gte('slot_start', from(-3)).lte('slot_start', from(24))
  return (await read(slots.limit(1))).length > 0
}
