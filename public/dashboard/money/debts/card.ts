/** What he owes his coach, how it came about, and "I have paid". */
import { html, nothing, type TemplateResult } from 'lit-html'
import { debtStatusColor, debtStatusLabel, getDebtInfo, openDebt } from '../../../../domain/debts.ts'
import { movement } from '../../../shared/money/movement.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { fold } from '../../../ui/fold.ts'
import { leads } from '../../../ui/leads.ts'
import { counted, money } from '../../../ui/numbers.ts'
import type { Place } from '../../place.ts'
import { debts } from './debts.ts'
import { openPaidModal } from './report.ts'

type Rows = NonNullable<ReturnType<typeof debts.rows>>

export const debtCard: Place = { id: 'debt-card-client', view }

const line = { id: 'debt-card-client', icon: '💳', title: 'מצב כספי' }

function view(): TemplateResult | typeof nothing | null {
  const rows = debts.rows()
  if (!rows) {
    if (!debts.failure()) return nothing
    return html`<div class="surface">${fold({ ...line, summary: 'לא נטען', body: debts.missing })}</div>`
  }
  if (!rows.length) return null
  const { balance } = getDebtInfo(rows)
  const waits = waiting(rows) > 0
  return html`<div class="surface">${fold({
    ...line,
    summary: html`${waits ? '⏳ ' : nothing}${balance > 0 ? html`<b class=${`num tone ${debtStatusColor(balance)}`}>${money(balance)}</b>` : debtStatusLabel(balance)}`,
    action: html`<button type="button" class="button small" @click=${openPaidModal}>💰 שילמתי</button>`,
    body: () => account(rows, balance),
  })}</div>`
}

const waiting = (rows: Rows): number =>
  rows.reduce((sum, { status, amount }) => sum + (status === 'pending' ? amount : 0), 0)

const IN_SIGHT = 5

/** What his coach rejected counts nowhere, and is not told here. */
function account(rows: Rows, balance: number): TemplateResult {
  const told = rows.filter(({ status }) => status !== 'rejected')
  const { shown, more } = firstFew(
    line,
    told,
    IN_SIGHT,
    (left) => `עוד ${counted(left, 'תנועה אחת', 'תנועות')}`,
  )
  const sum = waiting(rows)
  return html`
    ${leads({ value: money(openDebt(balance)), label: 'יתרת חוב', tone: debtStatusColor(balance) }, [
      {
        value: html`<span class=${`tone ${debtStatusColor(balance)}`}>${debtStatusLabel(balance)}</span>`,
        label: nothing,
      },
    ])}
    ${sum ? html`<p>⏳ ${money(sum)} בבדיקה אצל המאמן</p>` : nothing}
    <ul class="list">${shown.map((row) => movement(row))}</ul>
    ${more}`
}
