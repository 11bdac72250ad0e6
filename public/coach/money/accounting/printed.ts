/** Prints the profit and loss account of a period, with exact sums. */
import { html, type TemplateResult } from 'lit-html'
import type { Picked, Tables } from '../../../../backend/client/client.ts'
import { ACCOUNTING_PERIODS, type AccountingPeriod, sumOf } from '../../../../domain/accounting.ts'
import { signed } from '../../../shared/money/movement.ts'
import { date } from '../../../ui/dates.ts'
import { reportSum } from '../../../ui/numbers.ts'
import { openPrintable, printButton } from '../../printable.ts'
import { panel } from '../../state.ts'
import paper from './paper.css?inline'

/**
 * `Income` takes its fields from this text, so a column added here appears in the type too.
 * Annotating the constant as `string` would break that link, because the type needs the literal.
 */
export const INCOME = 'id,receipt_number,client_email,client_name,amount,receipt_date,description'
export type Income = Picked<Tables['receipts']['row'], typeof INCOME>
export type Expense = Tables['coach_expenses']['row']

/**
 * Does no filtering: the period only supplies the heading, so the rows passed in must already
 * belong to it.
 */
export function printAccounting(
  period: AccountingPeriod,
  { income, expenses }: { income: readonly Income[]; expenses: readonly Expense[] },
): void {
  const [came, went] = [sumOf(income), sumOf(expenses)]
  // The net is added up by the same `sumOf` as the two totals, with expenses as a negative amount:
  // 1000 and 300 become 1000 + -300 = 700. A bare subtraction can leave floating-point remainders,
  // as 0.3 - 0.1 does.
  const net = sumOf([{ amount: came }, { amount: -went }])
  // A net of exactly zero takes the tone of income.
  const tone = net < 0 ? 'out' : 'in'
  // Each expense is negated for its table row, so 300 is passed to `signed` as -300, while the
  // totals use the sum without negating it. The period must be a key of `ACCOUNTING_PERIODS`, or
  // the lookup in the heading throws.
  openPrintable({
    title: 'מאזן רווח והפסד',
    sheet: paper,
    content: html`
      <h1>📒 מאזן רווח והפסד — <bdi>${panel.coachName || panel.coachEmail}</bdi></h1>
      <p>תקופה: ${ACCOUNTING_PERIODS.find(([key]) => key === period)![1]} · הופק ${date(new Date())}</p>
      <div class="figures">
        <p>הכנסות<b class="in">${reportSum(came)}</b></p>
        <p>הוצאות<b class="out">${reportSum(went)}</b></p>
        <p>רווח נקי<b class=${tone}>${reportSum(net)}</b></p>
      </div>
      <h2>🧾 הכנסות (${income.length})</h2>
      ${table(
        ['תאריך', 'לקוח', 'מס׳ קבלה', 'סכום'],
        income.map((row) => [
          date(row.receipt_date),
          row.client_name || '—',
          html`<bdi dir="ltr">${row.receipt_number}</bdi>`,
          signed(row.amount),
        ]),
        'אין הכנסות',
      )}
      <p class="sum">סה״כ הכנסות: ${reportSum(came)}</p>
      <h2>💸 הוצאות (${expenses.length})</h2>
      ${table(
        ['תאריך', 'קטגוריה', 'תיאור', 'סכום'],
        expenses.map((row) => [
          date(row.expense_date),
          row.category || 'הוצאה',
          row.description ?? '',
          signed(-row.amount),
        ]),
        'אין הוצאות',
      )}
      <p class="sum">סה״כ הוצאות: ${reportSum(went)}</p>
      <p class=${`sum ${tone}`}>רווח נקי: ${reportSum(net)}</p>
      ${printButton('🖨 הדפס')}`,
  })
}

/**
 * Cells must follow the order of `names`, and may be text or templates. Without rows, a single
 * cell spans all the columns and shows `none`.
 */
const table = (names: readonly string[], rows: readonly unknown[][], none: string): TemplateResult => html`
  <table>
    <thead><tr>${names.map((name) => html`<th>${name}</th>`)}</tr></thead>
    <tbody>${
      rows.length
        ? rows.map((cells) => html`<tr>${cells.map((cell) => html`<td>${cell}</td>`)}</tr>`)
        : html`<tr><td colspan=${names.length}>${none}</td></tr>`
    }</tbody>
  </table>`
