/** The form that adds a charge or a payment to a trainee's account. */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  DEBT_CHARGE_CATEGORIES,
  DEBT_PAYMENT_METHODS,
  debtStatusColor,
  isSameSum,
} from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { isUnanswered } from '../../../rows/answers.ts'
import { once, storedBefore } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, update } from '../../../ui/draw.ts'
import { bindInput, formEnd, moneyField, textField } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { recordOf } from '../../../ui/sections.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { type Money, money, paidMonths } from '../../money.ts'
import { panel } from '../../state.ts'
import { type Dated, dayField, dayToSave } from '../day-field.ts'
import { type Purpose, purposeField, purposeOn, purposeParameters } from '../purpose.ts'
import { asksForMonths, type Charge, chargedMonths } from './charged-months.ts'
import { claimsIn } from './claim.ts'

type Kind = 'charge' | 'payment'

/** The last choice of category and payment method. It is kept while the card is open. */
const chosenOn = recordOf(
  (_card: Card): Record<Kind, string> => ({
    charge: DEBT_CHARGE_CATEGORIES[0],
    payment: DEBT_PAYMENT_METHODS[0],
  }),
)

/**
 * The input of one opened sheet, gone when it closes; only the choice in chosenOn outlives it. For
 * `purpose` and `forMonths`, undefined means that the coach has not answered yet, and saving is
 * then refused.
 */
interface Draft extends Dated, Charge {
  kind: Kind
  amount: number | null
  description: string
  note: string
  /** What the payment is for. */
  purpose?: Purpose
  sheet?: Dialog
}

export const openDebtChargeModal = (card: Card): void => open(card, 'charge', '➕ הוסף חיוב')
export const openDebtPaymentModal = (card: Card): void => open(card, 'payment', '💰 הוסף תשלום')

/**
 * The draft is made once, outside the callback that draws the sheet, so redrawing keeps what was
 * typed. The callback gets the money data anew, so the form and its submit handler work with the
 * data last drawn. The sheet is kept in the draft because both the form's end and save() close it.
 */
function open(card: Card, kind: Kind, title: string): void {
  if (!requireEdit()) return
  const draft: Draft = {
    kind,
    amount: null,
    description: '',
    note: '',
    day: null,
  }
  draft.sheet = openSheet({ title }, () =>
    money.view(card, 'הנתונים הכספיים לא נטענו', (read) => form(card, read, draft)),
  )
}

/**
 * One form serves both kinds. A charge asks for a category, possibly months, and a description. A
 * payment shows the balance and any matching report, and asks for a method and a purpose.
 */
function form(card: Card, read: Money, draft: Draft): TemplateResult {
  const isCharge = draft.kind === 'charge'
  // Shared by all forms opened on this card and not part of the draft, so a new choice is written
  // straight into it and then announced with changed().
  const chosen = chosenOn(card)
  const { balance } = read
  // The amount goes through this function too, because the warning of waitingReport depends on it.
  const type = (change: Partial<Draft>) => update(draft, change)
  return html`
    <form class="stack" novalidate @submit=${press(() => save(card, read, draft))}>
      ${isCharge ? nothing : html`<p>יתרת חוב נוכחית: <b class=${`num tone ${debtStatusColor(balance)}`}>${inShekels(balance)}</b></p>`}
      ${moneyField({
        label: isCharge ? 'סכום (₪)' : 'סכום ששולם (₪)',
        placeholder: '0',
        unit: '₪',
        autofocus: true,
        hint: isCharge ? undefined : 'כבר הנפקת קבלה על הסכום הזה? היא רשמה גם את התשלום.',
        ...bindInput(draft, 'amount', type),
      })}
      ${isCharge ? nothing : waitingReport(read, draft)}
      ${choice({
        label: isCharge ? 'קטגוריה' : 'אופן תשלום',
        chosen: chosen[draft.kind],
        choices: (isCharge ? DEBT_CHARGE_CATEGORIES : DEBT_PAYMENT_METHODS).map((name) => [name, name]),
        choose(name) {
          chosen[draft.kind] = name
          changed()
        },
      })}
      ${isCharge ? (asksForMonths(card, read, chosen.charge) ? chargedMonths(card, read, draft, type) : nothing) : purposeField(read, draft, type)}
      ${isCharge ? textField({ label: 'תיאור', placeholder: 'תיאור קצר', ...bindInput(draft, 'description') }) : nothing}
      ${dayField(draft)}
      ${textField({ label: 'הערות', placeholder: 'הערה אופציונלית', ...bindInput(draft, 'note') })}
      ${formEnd(() => draft.sheet?.close(), 'שמור')}
    </form>`
}

/** Names a reported payment of the same sum: written down here too, it would count twice once it is approved. */
function waitingReport({ ledger }: Money, { amount }: Draft): unknown {
  // The test of `amount` comes first, so an empty or zero sum matches nothing. If several reports
  // have the same sum, only the first in the ledger is named.
  const claim = claimsIn(ledger).find((one) => amount && isSameSum(one.amount, amount))
  if (!claim) return nothing
  const text = `תשלום של ${inShekels(claim.amount)} דווח ב-${date(claim.txn_date)} ומחכה לאישור. אם זה אותו תשלום, אשר את הדיווח במקום לרשום אותו שוב.`
  return status(text, 'warn')
}

/** Stores the charge or payment. Safe to resend: it is stored only once. */
async function save(card: Card, read: Money, draft: Draft): Promise<void> {
  const { kind, amount, sheet } = draft
  if (!requireEdit()) return
  // Counts in hundredths, as the stored sum must be at least one of them: 0.004 gives 0.4, rounds
  // to 0 and is refused, while 0.01 gives 1 and passes. Negative sums are refused as well.
  if (!amount || Math.round(amount * 100) <= 0) return toast('הכנס סכום תקין', 'err')
  // Both helpers return undefined before they reach dayToSave if the question of what the entry is
  // for is still open. So a refused attempt does not yet pin the draft to today's date.
  const entry = kind === 'charge' ? chargeOf(card, read, draft) : paymentOf(card, read, draft)
  if (!entry) return toast('בחר על מה', 'err')
  const answer = await once(entry)
  if (storedBefore(answer) !== undefined) await sheet?.close() // the card shows the row, which can be deleted and written again
  // After a failure the sheet stays open with its draft, unless the line above has closed it, so
  // the coach can press again. The data is reloaded only if an answer came, since only then can it
  // tell of a change in the account.
  if (!accepted(answer)) return void (isUnanswered(answer) || money.load(card)) // the months may have changed
  toast(kind === 'charge' ? '✓ חיוב נוסף' : `✓ תשלום נוסף${paidMonths(card, answer.data)}`)
  await sheet?.close()
  await money.load(card) // months of the payment schedule may have changed too
}

/** Returns undefined until the coach has said what the payment is for. */
function paymentOf(card: Card, read: Money, draft: Draft) {
  const purpose = purposeOn(read, draft)
  return (
    purpose &&
    sb.rpc('add_payment', {
      p_client: card.email,
      p_amount: draft.amount,
      p_method: chosenOn(card).payment,
      p_date: dayToSave(draft),
      p_note: draft.note.trim() || null,
      ...purposeParameters(purpose),
    })
  )
}

/** Returns undefined until the coach has said what the charge is for. */
function chargeOf(card: Card, read: Money, draft: Draft) {
  const { amount, description, note } = draft
  const category = chosenOn(card).charge
  // Months picked under one category stay in the draft when the coach switches to another. If they
  // were [7, 8] and the new category doesn't ask for months, null is stored instead. An empty list
  // and null are both valid answers, hence the strict test for undefined below.
  const for_months = asksForMonths(card, read, category) ? draft.forMonths : null
  if (for_months === undefined) return undefined
  // The coach's own charge is stored as approved, so claimsIn, which looks for pending rows, never
  // offers it for a decision.
  return sb.from('client_debt_transactions').insert({
    client_email: card.email,
    coach_email: panel.coachEmail,
    type: 'charge',
    status: 'approved',
    category,
    amount: amount!,
    description: description.trim() || null,
    note: note.trim() || null,
    txn_date: dayToSave(draft),
    created_by: panel.coachName || panel.coachEmail,
    for_months,
  })
}
