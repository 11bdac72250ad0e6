/** Freezes trainees' subscriptions, from the card or through the assistant. */
import { currentDay } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { ask } from '../../../ui/ask.ts'
import { date } from '../../../ui/dates.ts'
import { accepted } from '../../edit-rights.ts'

/** Trainees who ended a freeze themselves can't be frozen again for a month, unless the coach insists. */
export async function mayFreeze(email: string): Promise<boolean> {
  const answer = await sb.from('clients').select('freeze_blocked_until').eq('email', email).maybeOne()
  if (!accepted(answer)) return false
  const blocked = answer.data?.freeze_blocked_until
  if (!blocked || blocked < currentDay()) return true
  return ask(
    `הלקוח הפשיר את הליווי לאחרונה — הקפאה חסומה עד ${date(blocked)}.\nלהקפיא בכל זאת (עקיפת מאמן)?`,
    { yes: 'הקפא' },
  )
}

/** Freezes the trainee through the day `until`, or ends the freeze if it is null. Also moves the end of coaching. */
export const storeFreeze = (email: string, until: string | null) =>
  sb.rpc('set_freeze', { p_client: email, p_today: currentDay(), p_until: until })
