/** Shows what the trainee owes the coach, the payments and charges behind it, and a button to report a payment. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { debtStatusColor, debtStatusLabel, openDebt } from '../../../../domain/debts.ts'
import { movement } from '../../../shared/money/movement.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { coachFrozenReason, coachOrOwner, hasCoach, noCoach } from '../../coach.ts'
import { headCell } from '../../head-cell.ts'
import type { AppSection } from '../../parts.ts'
import { app } from '../../state.ts'
import { debts } from './debts.ts'
import { formerDebt, openPaidModal } from './report.ts'

type Rows = NonNullable<ReturnType<typeof debts.rows>>

export const debtCard: AppSection = { id: 'debt-card-client', view, load: debts.known, waitsForData: true }

/**
 * `goDebts` opens this cell by its id, so the id must stay the same in both places. The section
 * above uses it too.
 */
const cell = { id: 'debt-card-client', icon: '💳', title: 'מצב כספי' }

/**
 * Shows nothing while the account loads, a cell with the error if loading failed, and no cell at
 * all for an empty account. Only after these checks are the sums read.
 */
function view(): TemplateResult | typeof nothing | null {
  const rows = debts.rows()
  if (!rows) {
    if (!debts.failure()) return nothing
    return headCell({ ...cell, value: 'לא נטען', details: debts.missing })
  }
  if (!debts.isThere()) return null
  // Can't be null here: the balance and the rows come from the same loaded account, and the rows
  // were checked above.
  const balance = debts.balance()!
  // Reported payments don't lower the balance until they are approved, so they are summed
  // separately, for the hourglass and for the check below.
  const reported = pendingSum(rows)
  const sum = html`<span class=${`num tone ${debtStatusColor(balance)}`}>${inShekels(balance)}</span>`
  // Asks for payment only if the debt to the present coach is larger than what already awaits
  // approval. With a balance of 500, of which 200 belongs to former coaches, 300 remains: a report
  // of 100 still leaves the request, but a report of 300 removes it.
  const isAsked = balance - debts.former() > reported && canPay()
  return headCell({
    ...cell,
    value: html`${reported ? '⏳ ' : nothing}${balance > 0 ? sum : debtStatusLabel(balance)}`,
    asks:
      isAsked &&
      html`<span class="grow">${sum} <small class="quiet">יתרת חוב</small></span>${paidButton('small')}`,
    // Passed as a function, because the cell needs the details only while it is open.
    details: () => account(rows, balance),
  })
}

/** False without a coach, and while the coach isn't approved: nobody could approve the payment. */
const canPay = (): boolean => hasCoach() && !coachFrozenReason()

/** Returns the sum of the reported payments that await approval. Nobody approves those reported to a removed coach. */
const pendingSum = (rows: Rows): number =>
  rows
    .filter(({ status }) => status === 'pending')
    .filter(({ coach_email }) => hasCoach() || coach_email !== app.clientData?.coach_email)
    .reduce((sum, { amount }) => sum + amount, 0)

/**
 * `look` is an extra class: the line under the closed cell uses 'small', and the details use the
 * normal size.
 */
const paidButton = (look = ''): TemplateResult =>
  html`<button type="button" class=${`button ${look}`} @click=${openPaidModal}>💰 שילמתי</button>`

/**
 * The number of movements listed before the rest is left to `more`.
 */
const SHOWN_FIRST = 5

/** Renders the details, without rejected payment reports: they don't count towards the balance. */
function account(rows: Rows, balance: number): TemplateResult {
  // Pending reports stay in the list, so the trainee can see that a report has arrived, although
  // it doesn't change the balance yet.
  const countedRows = rows.filter(({ status }) => status !== 'rejected')
  const { shown, more } = firstFew(cell, countedRows, SHOWN_FIRST, 'תנועות')
  const sum = pendingSum(rows)
  // The pay button here doesn't depend on whether the cell asks for payment, so another payment
  // can be reported even when earlier reports cover the whole debt. The lines below the main
  // figure appear only when their sum isn't zero.
  return html`
    <div class="row wrap">
      <div class="grow">
        ${keyFigures({ value: inShekels(openDebt(balance)), label: `יתרת חוב · ${debtStatusLabel(balance)}`, tone: debtStatusColor(balance) })}
      </div>
      ${canPay() ? paidButton() : nothing}
    </div>
    ${hasCoach() ? nothing : html`<div class="row wrap">${noCoach()}</div>`}
    ${sum ? html`<p>⏳ ${inShekels(sum)} בבדיקה אצל ${coachOrOwner().the}</p>` : nothing}
    ${debts.openMonths() ? html`<p class="quiet">חודשי ליווי שעוד לא סומנו כשולמו · <span class="num">${inShekels(debts.openMonths())}</span></p>` : nothing}
    ${formerDebt()}
    ${debts.uncounted() ? html`<p class="quiet">${inShekels(debts.uncounted())} למאמן קודם שכבר לא עובד כאן לא נכללים ביתרה.</p>` : nothing}
    <ul class="list">${shown.map((row) => movement(row))}</ul>
    ${more}`
}
