/** The button that reminds a trainee of the weekly check-in now. The server checks whether the user may do that. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'

/** One opening of the trainee's card. */
interface Opening {
  readonly email: string
}

/**
 * The label reads the card's own `isSending`, so it shows a running request without any argument
 * from the caller.
 */
export const remindButton = (card: Opening): TemplateResult => html`
  <button
    type="button" class="button" title="שולח עכשיו התראה למתאמן לעדכן משקל ולשלוח עדכון"
    @click=${press(() => sendCheckinReminder(card))}
  >${reminderOf(card).isSending ? 'שולח...' : '📲 שלח עכשיו'}</button>`

/**
 * The button and the sender both look the state up by the card, so they must be given the same one
 * to share it.
 */
const reminderOf = recordOf((_card: Opening) => ({ isSending: false }))

interface Reminded {
  ok?: boolean
  via?: 'push' | 'chat'
  reason?: string
  error?: string
}

/**
 * Switches the label around the request, then shows exactly one toast. `error` is tested before
 * `data` is read, and `already_today` before `ok`, so a second reminder on one day gets its own
 * words even if `ok` is unset.
 */
async function sendCheckinReminder(card: Opening): Promise<void> {
  update(reminderOf(card), { isSending: true })
  const { data, error } = await sb.call<Reminded>('checkin-reminder', { client_email: card.email })
  update(reminderOf(card), { isSending: false })
  if (error) toast(`לא נשלח: ${error.message}`, 'err')
  else if (data.reason === 'already_today') toast('כבר נשלחה לו תזכורת היום', 'err')
  else if (!data.ok) toast(`לא נשלח: ${data.error ?? 'לא נשלח'}`, 'err')
  else toast(data.via === 'push' ? '📲 התראה נשלחה למתאמן' : '💬 אין לו התראות — נשלח בצ׳אט')
}
