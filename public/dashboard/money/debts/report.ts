/** Lets the trainee report a payment. It counts once the coach has approved it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { CLAIM_METHODS } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, update } from '../../../ui/draw.ts'
import { formEnd, moneyField, textField } from '../../../ui/field.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { coachOrOwner, hasCoach } from '../../coach.ts'
import { app, ownName } from '../../state.ts'
import { debts, loadDebtCard } from './debts.ts'

/**
 * The state of one open form. The fields change it through `update`, and the form reads it again
 * at each render.
 */
interface Claim {
  /**
   * Null until a sum is entered.
   */
  amount: number | null
  note: string
  isSending: boolean
  sheet?: Dialog
}

/** The payment method. The last one stays chosen. */
let method: string = CLAIM_METHODS[0]

/**
 * Each opening starts with an empty sum and note, while the method is kept from the last time. The
 * claim is created before the sheet, because the sheet's content needs it; `sheet` is therefore
 * optional and filled in afterwards.
 */
export function openPaidModal(): void {
  const claim: Claim = { amount: null, note: '', isSending: false }
  claim.sheet = openSheet({ title: '💰 דיווח תשלום' }, () => form(claim))
}

/**
 * While the report is being sent, the fieldset is disabled, so the values can't change under way.
 * The cancel button looks up `claim.sheet` when pressed, because the form may be rendered before
 * it is set.
 */
const form = (claim: Claim): TemplateResult => html`
  <form class="stack" novalidate @submit=${press(() => submitPaidClaim(claim))}>
    <p class="quiet">הדיווח יישלח ${coachOrOwner().to} לאישור, ויירד מהחוב רק לאחר ש${coachOrOwner().the} יאשר אותו.</p>
    ${formerDebt()}
    <fieldset class="stack" ?disabled=${claim.isSending}>
      ${moneyField({
        label: 'סכום ששולם (₪)',
        placeholder: '0',
        unit: '₪',
        autofocus: true,
        value: claim.amount,
        input: (amount) => update(claim, { amount }),
      })}
      ${choice({
        label: 'אופן תשלום',
        chosen: method,
        choices: CLAIM_METHODS.map((name) => [name as string, name]),
        choose(name) {
          method = name
          changed()
        },
      })}
      ${textField({
        label: 'הערה (אופציונלי)',
        placeholder: 'לדוגמה: תשלום עבור חודש יוני',
        value: claim.note,
        input: (note) => update(claim, { note }),
      })}
    </fieldset>
    ${formEnd(() => claim.sheet?.close(), 'שלח לאישור', null, claim.isSending && 'שולח...')}
  </form>`

/** Tells the trainee how to pay a debt to a former coach. */
export const formerDebt = (): TemplateResult | typeof nothing =>
  debts.former()
    ? html`<p class="quiet">${inShekels(debts.former())} מהחוב הם למאמן קודם: משלמים ישירות לו, והוא רושם את התשלום.</p>`
    : nothing

/**
 * Checks the input, saves the report as a pending payment, notifies the coach and then loads the
 * account again. Every early return leaves the sheet open with what was entered.
 */
async function submitPaidClaim(claim: Claim): Promise<void> {
  const { amount } = claim
  // Rounds to hundredths before comparing, so a sum that is less than half of one is refused:
  // 0.004 becomes 0, while 0.01 becomes 1 and passes. An empty field, zero and negative sums are
  // refused too.
  if (!amount || Math.round(amount * 100) <= 0) return toast('יש להזין סכום תקין', 'err')
  const coach_email = app.clientData?.coach_email
  // The address alone isn't enough: it can still be there after the coach was removed, and then
  // nobody could approve the payment.
  if (!coach_email || !hasCoach()) return toast('שגיאה: לא נמצא מאמן מקושר לחשבון', 'err')
  const show = (isSending: boolean) => update(claim, { isSending })
  show(true)
  const note = claim.note.trim()
  // 'pending' keeps the payment out of the balance until approval, and makes `loadDebtCard` check
  // again every half minute. A note of spaces is saved as null, and a missing or blank name is
  // replaced by the trainee's email.
  const row = {
    client_email: app.currentEmail,
    coach_email,
    type: 'payment',
    status: 'pending',
    category: method,
    amount,
    note: note || null,
    txn_date: currentDay(),
    created_by: app.clientData?.name?.trim() || app.currentEmail,
  }
  const answer = await once(sb.from('client_debt_transactions').insert(row))
  // Runs before the answer is checked, so that after a failure the form can be corrected and sent
  // again.
  show(false)
  if (!succeeded(answer, 'הדיווח לא נשלח')) return
  // Not awaited: the report is already saved, so a slow notification doesn't hold up the trainee.
  void sendPush(
    [coach_email],
    `${ownName()} דיווח על תשלום`,
    `${inShekels(amount)} (${method}) — מחכה לאישור`,
  )
  // The account is loaded again before the confirmation, so that the new report is already in the
  // list. This load also stores the report's id on the device, by which `tellApproved` later
  // recognizes the approval.
  await claim.sheet?.close()
  await loadDebtCard()
  toast(`✓ הדיווח נשלח ${coachOrOwner().to} לאישור`)
}
