/** The trainee's contact sheet: phone, mail, how they found the coach, their package, and a button to delete them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isFrozen } from '../../../../domain/calendar.ts'
import { packageEndOf, periodOf } from '../../../../domain/coaching-period.ts'
import { genderName } from '../../../../domain/genders.ts'
import { counted } from '../../../../domain/numbers.ts'
import { meetingsLeft, owed, packageStatus, paidFor } from '../../../../domain/packages.ts'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import { sb } from '../../../backend.ts'
import { lastChoice, SELECT_DELAY } from '../../../rows/last-choice.ts'
import { avatar } from '../../../ui/avatar.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { selectField } from '../../../ui/field.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { View } from '../../../ui/sections.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { openCard } from '../../card.ts'
import { accepted, mayChange, requireChange } from '../../edit-rights.ts'
import { money } from '../../money.ts'
import { changeTrainee, type Package, panel, type Trainee, traineeOf } from '../../state.ts'
import { deleteClientCoach, isSureToDelete } from './delete-trainee.ts'

/**
 * Pairs of the stored value and its label. The first value is null, so choosing "not specified"
 * clears `acq_source` instead of storing a word for it.
 */
const sources = [
  [null, '— לא צוין —'],
  ['friend', '🤝 חבר מביא חבר'],
  ['instagram', '📸 פנייה באינסטגרם'],
  ['gym', '🏋️ פנייה פיזית במכון הכושר'],
] as const

/** One opening of the sheet. A late answer changes only the opening that it belongs to. */
interface Contact {
  email: string
  /**
   * True from the second confirmation until the deletion has ended. Meanwhile the source field is
   * disabled and the delete button says that it is working.
   */
  isDeleting: boolean
}

/**
 * Does nothing for an email that isn't on the coach's list. Each call makes its own `Contact`, so
 * the state of a deletion isn't carried over to the next opening.
 */
export function openClientCard(email: string): void {
  if (!traineeOf(email)) return
  const contact: Contact = { email, isDeleting: false }
  // The inner function may name `sheet` before it has a value, because it runs only after a
  // deletion, long after `openSheet` has returned.
  const sheet = openSheet({ title: 'כרטיס קשר', layout: 'side' }, () => view(contact, () => sheet.close()))
}

function view(contact: Contact, close: () => unknown): View {
  const { email, isDeleting } = contact
  // Looked up again at each drawing rather than kept from the opening, so the sheet follows the
  // current list. `deleteClientCoach` reloads that list before `remove` closes the sheet, so a
  // drawing in between finds no trainee.
  const trainee = traineeOf(email)
  if (!trainee) return nothing // the trainee was just deleted
  const { name, phone, gender } = trainee
  const { plan_type, coaching_end } = periodOf(trainee)
  const number = internationalPhone(phone)
  // Built even when there is no usable number, but both places that use the link check `number`
  // first.
  const chat = chatLink(number)
  // The package is known only while the trainee's card is open.
  const bought = panel.activeEmail === email ? money.of(openCard())?.package : null
  // A deputy's change would be refused, and a coach who only reads has nothing to change.
  const isLocked = !mayChange(email)
  return html`
    <div class="row">${avatar(name, { size: 64 })}<h2 class="grow">${name?.trim() || 'ללא שם'}</h2></div>
    <dl class="facts">
      <dt>מייל</dt><dd><a href=${`mailto:${email}`}><bdi dir="ltr">${email}</bdi></a></dd>
      <dt>טלפון</dt><dd>${phoneLinks(phone, number, chat)}</dd>
      <dt>מסלול</dt><dd>${plan_type || '—'}</dd>
      <dt>ליווי עד</dt><dd>${coaching_end ? date(coaching_end) : '—'}</dd>
      <dt>מין</dt><dd>${genderName(gender) ?? '—'}</dd>
      ${gender === 'female' ? html`<dt>מחזור</dt><dd>${cyclePhase(trainee)}</dd>` : nothing}
    </dl>
    ${selectField({
      label: 'דרך הגעה',
      value: acquisitionSource.shown(email, trainee.acq_source),
      choices: sources,
      disabled: isLocked || isDeleting,
      change: (source) => acquisitionSource.choose(email, source),
    })}
    <div class="buttons">
      ${
        number
          ? html`<a class="button main" href=${chat} target="_blank" rel="noopener">WhatsApp</a>`
          : html`<span class="button" aria-disabled="true">WhatsApp</span>`
      }
      <a class="button" href=${`mailto:${email}`}>שלח מייל</a>
    </div>
    ${bought ? packageFacts(bought, trainee) : nothing}
    ${
      isLocked
        ? nothing
        : html`<button class="button bare danger" @click=${press(() => remove(contact, trainee, close))}>
            ${isDeleting ? 'מוחק...' : '🗑 מחק לקוח'}
          </button>`
    }`
}

/**
 * Shows the phone as it is stored, while the links use the international number. A phone that
 * gives no such number is still shown, as plain text without links, and a missing phone is a dash.
 */
function phoneLinks(phone: string | null, number: string, chat: string): unknown {
  const text = phone ? html`<bdi dir="ltr">${phone}</bdi>` : '—'
  if (!number) return text
  return html`
    <a href=${`tel:+${number}`}>${text}</a>
    <a class="button small" href=${chat} target="_blank" rel="noopener">💬 WA</a>`
}

function cyclePhase({ period_active, period_updated_at }: Trainee): string {
  // Comes first, so a date that remains from an earlier update isn't shown once the period is
  // inactive. An active period without a date is shown without one.
  if (!period_active) return '⚫ לא פעיל'
  return `🔴 מחזור פעיל${period_updated_at ? ` מ-${date(period_updated_at)}` : ''}`
}

function packageFacts(bought: Package, trainee: Trainee): TemplateResult {
  const end = packageEndOf(bought, trainee)
  // Null and 0 both mean that meetings aren't limited: the last row then says so. With a total of
  // 10, it gives the number of meetings left, out of 10.
  const total = bought.sessions_total ?? 0
  // The freeze is stored with the trainee and not with the package, so the status label needs
  // both.
  const { label, tone } = packageStatus(bought.status, isFrozen(trainee.frozen_until))
  return html`
    <section class="stack tight">
      <h3>📦 חבילת מנוי</h3>
      <dl class="facts">
        <dt>סטטוס:</dt><dd class=${`tone ${tone}`}>${label}</dd>
        <dt>סיום:</dt><dd>${end ? date(end) : '—'}</dd>
        <dt>שולם:</dt><dd>${inShekels(paidFor(bought))}</dd>
        <dt>נותר:</dt><dd>${inShekels(owed(bought))}</dd>
        <dt>פגישות:</dt><dd>${total ? `${counted(meetingsLeft(bought), 'נותרה אחת', 'נותרות')} מתוך ${total}` : 'ללא הגבלה'}</dd>
      </dl>
    </section>`
}

/** Saves each choice. If that fails, the field shows the stored value again. */
const acquisitionSource = lastChoice(async function saveAcquisition(email, source: string | null) {
  // Stops before anything is sent, so the stored value stays as it was.
  if (!requireChange(email)) return
  const change = sb.from('clients').update({ acq_source: source }).eq('email', email)
  // Asks for the email of each changed row, so the answer shows whether the update matched one.
  if (!accepted(await change.returning('email'), 'שגיאה בשמירת דרך ההגעה')) return
  // The list in memory changes only after the server has accepted the change. If this ran earlier,
  // a failed save would leave the new value here, and the field would have no old value to return
  // to.
  changeTrainee(email, { acq_source: source })
  toast('✓ דרך הגעה נשמרה')
}, SELECT_DELAY)

async function remove(contact: Contact, trainee: Trainee, close: () => unknown): Promise<void> {
  // The right to change is checked first, so a coach without it never gets the two questions. If
  // either answer is no, or the trainee's debts couldn't be read, the sheet stays as it was.
  if (!requireChange(trainee.email) || !(await isSureToDelete(trainee))) return
  update(contact, { isDeleting: true })
  // False means that the deletion wasn't accepted: the sheet stays open, and the next line makes
  // the button usable for another try.
  if (await deleteClientCoach(trainee)) await close()
  update(contact, { isDeleting: false })
}
