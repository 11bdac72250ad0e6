/** Every hour: each booked class of the coming 24 hours takes one workout off its trainee's punch card. */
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
      // Booking, card and log change together or not at all; one that fails holds up no other and is due again next hour.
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

/** Only for the summary: does any class begin in the time that is punched? */
async function anyClass({ sb }: Pick<Call, 'sb'>): Promise<boolean> {
  const from = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString()
  const slots = sb.from('studio_slots').select('id').gte('slot_start', from(-3)).lte('slot_start', from(24))
  return (await read(slots.limit(1))).length > 0
}
