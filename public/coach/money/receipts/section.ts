/** The section for a trainee's receipts, newest first, with buttons to issue, print and cancel them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { date } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { listRow } from '../../../ui/list-row.ts'
import { menuButton } from '../../../ui/menu.ts'
import type { Card } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import { moneySection, type Receipt } from '../../money.ts'
import { cancelReceipt } from './cancel.ts'
import { openReceiptModal } from './issue.ts'
import { amountOn, printReceipt } from './print.ts'

/**
 * Turns the receipts of a card into a list with a count, a button that opens the issuing dialog,
 * and a menu on each line. The receipts come in as an argument and are shown in the order
 * received, so nothing is fetched or sorted here. Printing works from the row already at hand,
 * while issuing and cancelling are passed the card as well.
 */
export const receiptsSection = moneySection('receipts', (card) => ({
  icon: '🧾',
  title: 'קבלות',
  // A length of 0 is falsy, so an empty list shows the words and three receipts show 3.
  summary: ({ receipts }) => receipts.length || 'אין קבלות עדיין',
  tools: () => html`<button class="button small" @click=${() => openReceiptModal(card)}>+ הנפק קבלה</button>`,
  body({ receipts }) {
    if (!receipts.length) return html`<p class="quiet">אין קבלות עדיין</p>`
    const { shown, more } = firstFew(card, receipts, 6, 'קבלות')
    return html`<ul class="list">${shown.map((receipt) => line(card, receipt))}</ul>${more}`
  },
}))

/**
 * A cancelled receipt can still be printed but not cancelled again, and cancelling also needs
 * editing rights. `filter(Boolean)` drops a missing reason or description, so no separator is left
 * hanging.
 */
function line(card: Card, receipt: Receipt): TemplateResult {
  const { receipt_number, receipt_date, payment_method, description, amount } = receipt
  const { cancelled_at, cancelled_reason } = receipt
  return listRow({
    title: html`<bdi dir="ltr">${receipt_number}</bdi>${cancelled_at ? ' · מבוטלת' : nothing}`,
    note: `${date(receipt_date)}${payment_method ? ` · ${payment_method}` : ''}`,
    more: [cancelled_reason && `סיבה: ${cancelled_reason}`, description].filter(Boolean).join(' · '),
    value: amountOn(amount),
    gone: !!cancelled_at,
    actions: menuButton(`קבלה ${receipt_number}`, () => [
      { label: '🖨 הדפס', run: () => printReceipt(receipt) },
      ...(cancelled_at || !mayEdit()
        ? []
        : [{ label: '✕ בטל', danger: true, run: () => void cancelReceipt(card, receipt) }]),
    ]),
  })
}
