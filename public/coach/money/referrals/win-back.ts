/** The lobby's section for trainees who left some weeks ago. The coach can invite each of them back once. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { counted } from '../../../../domain/numbers.ts'
import { daysSinceEnd, isWorthWinningBack } from '../../../../domain/referrals.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { changeTrainee, panel, type Trainee } from '../../state.ts'
import { noticeTo } from '../../write-to-trainee.ts'

/**
 * Picks out the former trainees worth inviting back and sends each an offer that the coach can
 * edit first. Trainees shared by a senior coach are left out. The list is computed from the
 * panel's trainees on every draw, so the section needs no loading of its own. Sending stamps the
 * trainee's row and writes the notice in one call, then updates the panel's copy to match. Text
 * that could not be sent is kept in memory for the next try.
 */
const winBackList = (): Trainee[] =>
  panel.clients.filter((trainee) => !trainee.isSharedBySenior && isWorthWinningBack(trainee))

export const winBack: Section<object> = {
  id: 'win-back',
  view() {
    const trainees = winBackList()
    if (!trainees.length) return null
    return fold({
      id: 'win-back',
      icon: '🔄',
      title: 'שווה להחזיר — לקוחות שנטשו',
      summary: trainees.length,
      body: () => html`<ul class="list">${trainees.map(row)}</ul>`,
    })
  },
}

/**
 * The `!` relies on `isWorthWinningBack` having let through only trainees with an end date.
 */
const row = (trainee: Trainee): TemplateResult => html`
  <li class="item">
    <span class="grow"><b><bdi>${nameOf(trainee)}</bdi></b> <span class="quiet">· סיים לפני ${counted(daysSinceEnd(trainee.coaching_end!), 'יום אחד', 'ימים')}</span></span>
    <button class="button small" @click=${press(() => sendWinBack(trainee))}>🔄 שלח הצעת חזרה</button>
  </li>`

/** Offers that were edited but not sent, by the trainee's email. The dialog shows them again on the next try. */
const typedFor = new Map<string, string>()

async function sendWinBack(trainee: Trainee): Promise<void> {
  if (!requireEdit()) return
  const { email } = trainee
  // Takes the first word of the name. A missing name gives an empty string, as splitting "" yields
  // one empty part.
  const [firstName = ''] = (trainee.name ?? '').trim().split(/\s+/)
  const offer = `היי ${firstName}! 👋 מזמן לא התאמנו יחד — התגעגעתי. חזרתי אליך עם הצעה מיוחדת לחזרה לתהליך. מתי נוח לך לדבר? בוא נחזיר אותך לכושר 💪`
  const text = await askText('הודעת חזרה ללקוח (אפשר לערוך):', {
    value: typedFor.get(email) ?? offer,
    rows: 5,
    required: true,
  })
  // The kept text is used up once the dialog closes, even if the coach cancels. Only a failed send
  // stores it again.
  typedFor.delete(email)
  if (text === null) return
  // This device's time serves only the panel's copy; the stored row gets its own `now`.
  const now = new Date().toISOString()
  const answer = await once([
    sb
      .from('clients')
      .update({ winback_sent_at: 'now' })
      .eq('email', email)
      .eq('coach_email', panel.coachEmail)
      .isNull('winback_sent_at'), // another device may have sent one
    noticeTo(email, text),
  ])
  // Covers both an offer already sent from elsewhere and a failed request. The edited text goes
  // back into the map, so the coach needn't write it again.
  if (!succeeded(answer, 'כבר נשלחה הצעת חזרה')) return void typedFor.set(email, text)
  // Without this the panel would still hold the trainee as not yet invited.
  changeTrainee(email, { winback_sent_at: now })
  toast('הצעת חזרה נשלחה ✓')
}
