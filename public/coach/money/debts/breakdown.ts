/** The window with all charges and payments behind a trainee's balance, newest first. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { debtStatusColor, historyOf, OPEN_MONTHS } from '../../../../domain/debts.ts'
import { movement } from '../../../shared/money/movement.ts'
import { press } from '../../../ui/button.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { checkIcon, closeIcon } from '../../../ui/icons.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { empty } from '../../../ui/loading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import type { Card } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import { type DebtTransaction, type Money, money } from '../../money.ts'
import { offerReceipt } from '../receipts/issue.ts'
import { approveDebtClaim, deleteDebtTransaction, rejectDebtClaim } from './decide.ts'

export function openDebtBreakdown(card: Card): void {
  // An object made once per opening and passed to firstFew as its key. It must be created outside
  // the drawing callback: a new object at each redraw would be a new key each time.
  const opening = {}
  openSheet({ title: '📋 פירוט חוב' }, () =>
    money.view(card, 'הנתונים הכספיים לא נטענו', (read) => renderDebtBreakdownBody(card, read, opening)),
  )
}

function renderDebtBreakdownBody(
  card: Card,
  { ledger, receipts, balance, open_months }: Money,
  opening: object,
): TemplateResult {
  if (!ledger.length) return empty({ icon: '📋', text: 'אין תנועות חוב עדיין' })
  // The totals come from the whole ledger and not from the rows on screen, so they stay the same
  // however many rows are shown.
  const { charged, paid } = historyOf(ledger)
  // Nothing is sorted here: the rows appear in the order in which the ledger holds them, at first
  // 30 of them.
  const { shown, more } = firstFew(opening, ledger, 30, 'תנועות')
  return html`
    ${keyFigures({ value: inShekels(balance), label: 'יתרה', tone: debtStatusColor(balance) }, [
      { value: inShekels(charged), label: 'סה"כ חיובים' },
      { value: inShekels(paid), label: 'סה"כ שולם' },
    ])}
    ${open_months ? html`<p class="quiet">${OPEN_MONTHS} · <span class="num">${inShekels(open_months)}</span></p>` : nothing}
    <ul class="list">${shown.map((row) => movement(row, actions(card, row), receiptOf(card, row, receipts)))}</ul>
    ${more}`
}

/** Names the receipt of a payment, unless its note does, or offers one. */
function receiptOf(card: Card, row: DebtTransaction, receipts: Money['receipts']): unknown {
  // Such a row gets no extra text, since its note names the receipt already. For other rows the
  // receipt is looked up by id. If none is found, offerReceipt is called, and that includes rows
  // that are charges or still pending.
  if (row.by_receipt) return undefined
  const receipt = receipts.find(({ id }) => id === row.receipt_id)
  return receipt ? html`קבלה <bdi dir="ltr">${receipt.receipt_number}</bdi>` : offerReceipt(card, row)
}

/**
 * A pending row can only be approved or rejected. Once it is decided it falls into the second
 * branch and can be deleted, provided the coach may edit. Answering a report does not depend on
 * mayEdit, here or in the section's list of waiting claims.
 */
const actions = (card: Card, row: DebtTransaction): unknown =>
  row.status === 'pending'
    ? html`
      <button class="button bare icon tone good" title="אשר" aria-label="אשר" @click=${press(() => approveDebtClaim(card, row))}>${checkIcon}</button>
      <button class="button bare icon" title="דחה" aria-label="דחה" @click=${press(() => rejectDebtClaim(card, row))}>${closeIcon}</button>`
    : mayEdit()
      ? html`<button class="button bare icon" title="מחק תנועה" aria-label="מחק תנועה" @click=${press(() => deleteDebtTransaction(card, row))}>${closeIcon}</button>`
      : nothing
