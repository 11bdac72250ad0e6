/** The section for a trainee's debt: the balance, reported payments, and buttons to add charges and payments. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { debtStatusColor, debtStatusLabel, historyOf, isOverdue, openDebt } from '../../../../domain/debts.ts'
import { press } from '../../../ui/button.ts'
import { ago } from '../../../ui/dates.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { Card } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import { type Money, moneySection } from '../../money.ts'
import { openDebtChargeModal, openDebtPaymentModal } from './add.ts'
import { openDebtBreakdown } from './breakdown.ts'
import { claimsIn, waitingClaims } from './claim.ts'
import './debts.css'
import { approveDebtClaim, rejectDebtClaim, resetDebtBalance } from './decide.ts'

export const debtsSection = moneySection('debts', (card) => ({
  icon: '💳',
  title: 'מצב כספי',
  summary,
  // Opens by itself while a reported payment waits, because the buttons to answer it are in the
  // body and the summary doesn't mention it.
  startsOpen: ({ ledger }) => claimsIn(ledger).length > 0,
  body: (read) => debtCard(card, read),
}))

function summary({ balance }: Money): unknown {
  const label = debtStatusLabel(balance)
  // Without a debt, at zero or with a credit, the label says enough and no sum is shown.
  if (balance <= 0) return label
  // Drops the label's first word, up to and including the first space, because the sum takes its
  // place. A label "A bc de" has its space at index 1, so the slice from 2 leaves "bc de". Without
  // a space indexOf gives -1, and the slice from 0 keeps the whole label.
  return html`<b class=${`num tone ${debtStatusColor(balance)}`}>${inShekels(balance)}</b> · ${label.slice(label.indexOf(' ') + 1)}`
}

/**
 * The tone and the label follow the signed balance, while the key figure shows what openDebt makes
 * of it. The button for writing off the debt appears only above zero, the same limit at which
 * resetDebtBalance would return without asking.
 */
function debtCard(card: Card, read: Money): TemplateResult {
  const { balance } = read
  const { lastChangeAt } = historyOf(read.ledger)
  // Judged from all the money data and not from the balance alone, so it has a figure of its own
  // beside the debt.
  const overdue = isOverdue(read)
  const tone = debtStatusColor(balance)
  return html`
    ${waitingClaims(read.ledger, {
      approve: (claim) => approveDebtClaim(card, claim),
      reject: (claim) => rejectDebtClaim(card, claim),
    })}
    ${keyFigures(
      {
        value: inShekels(openDebt(balance)),
        label: html`יתרת חוב · <span class=${`tone ${tone}`}>${debtStatusLabel(balance)}</span>`,
        tone,
      },
      [
        { value: lastChangeAt ? ago(lastChangeAt) : '—', label: 'עודכן לאחרונה' },
        { value: overdue ? '⚠ בפיגור' : 'תקין', label: 'סטטוס תשלום', tone: overdue ? 'bad' : '' },
      ],
    )}
    ${
      mayEdit()
        ? html`<div class="buttons">
            <button class="button" @click=${() => openDebtChargeModal(card)}>➕ הוסף חיוב</button>
            <button class="button" @click=${() => openDebtPaymentModal(card)}>💰 הוסף תשלום</button>
          </div>`
        : nothing
    }
    <div class="row debt-more">
      <button class="button bare" @click=${() => openDebtBreakdown(card)}>📋 הצג פירוט</button>
      <span class="grow"></span>
      ${balance > 0 ? html`<button class="button bare" @click=${press(() => resetDebtBalance(card))}>↺ אפס חוב</button>` : nothing}
    </div>`
}
