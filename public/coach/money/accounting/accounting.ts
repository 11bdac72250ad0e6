/** The profit and loss account: compares the receipts and the expenses of a period. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import {
  ACCOUNTING_PERIODS,
  type AccountingPeriod,
  accountingPeriodStart,
  sumOf,
  sumsByPeriod,
} from '../../../../domain/accounting.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { signed } from '../../../shared/money/movement.ts'
import { ask } from '../../../ui/ask.ts'
import { barChart } from '../../../ui/bar-chart.ts'
import { press } from '../../../ui/button.ts'
import { date, shortDay, shortMonth } from '../../../ui/dates.ts'
import { changed, update } from '../../../ui/draw.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { fold } from '../../../ui/fold.ts'
import { deleteIcon } from '../../../ui/icons.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { listRow } from '../../../ui/list-row.ts'
import { inShekels, reportSum } from '../../../ui/numbers.ts'
import { recordOf } from '../../../ui/sections.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice, tabs } from '../../../ui/tabs.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { receiptMenu } from '../receipts/menu.ts'
import { businessDetails, loadBusinessDetails, mayLeaveDetails } from './business-details.ts'
import { expenseForm, newExpense } from './expense.ts'
import { type Expense, INCOME, type Income, printAccounting } from './printed.ts'
import './accounting.css'

/**
 * Loads receipts and expenses for a period, and shows their profit, a chart and one of the two
 * lists. Each choice of a period makes a new Sheet object, under which `accounts` keeps the rows
 * and `listsOf` the state of the lists. `openAccounting` holds the current one in a variable that
 * the render function reads anew each time, so replacing it switches the whole view. After an
 * expense is added or deleted, or the receipt menu calls back, the same Sheet loads again, and
 * `sumsOf` works out new sums from the new rows.
 */
type List = 'income' | 'expense'

/** The last choices. They are kept while the page is open. */
const chosen: { period: AccountingPeriod; list: List } = { period: '1m', list: 'income' }

/** One choice of a period. Its accounts load when it is chosen. */
interface Sheet {
  period: AccountingPeriod
}

/** Income or expenses are null if they failed to load. The other one is still shown, but the profit needs both. */
interface Accounts {
  /**
   * Travels with the rows, so that the sums, the chart and the printout use the period that was
   * queried.
   */
  period: AccountingPeriod
  income: Income[] | null
  expenses: Expense[] | null
}

/**
 * Sends both requests at once. Cancelled receipts are left out of the query and so count in no
 * sum. The second sort, by id, gives rows of the same day a fixed order.
 */
const accounts = reading(async (sheet: Sheet): Promise<Answer<Accounts> | Incomplete<Accounts>> => {
  const { period } = sheet
  const start = accountingPeriodStart(period)
  const { part, gathered } = parts()
  const [receipts, spent] = await Promise.all([
    sb
      .from('receipts')
      .select(INCOME)
      .eq('coach_email', panel.coachEmail)
      .isNull('cancelled_at')
      .gte('receipt_date', start)
      .order('receipt_date', 'desc')
      .order('id', 'desc'),
    sb
      .from('coach_expenses')
      .select()
      .eq('coach_email', panel.coachEmail)
      .gte('expense_date', start)
      .order('expense_date', 'desc')
      .order('id', 'desc'),
  ])
  // In a reload after a new expense, the old income is still right, but the old expenses aren't.
  const known = accounts.of(sheet)?.income
  // The whole reading fails only if there is nothing to show: both requests failed and no income
  // is known from an earlier load. An empty earlier list counts as known.
  if (receipts.error && spent.error && !known) return receipts
  // Only income gets a fallback. If the expenses fail to load again, they become null and the
  // profit a dash, instead of a sum that lacks the latest change.
  return gathered({ period, income: part('ההכנסות', receipts, known), expenses: part('ההוצאות', spent) })
})

/** Computed once, when the rows load: summing thousands of receipts on every render would slow down typing. */
const sumsOf = recordOf(({ period, income, expenses }: Accounts) => ({
  income: income && sumOf(income),
  expenses: expenses && sumOf(expenses),
  stretches:
    income &&
    expenses &&
    sumsByPeriod(
      period,
      income.map(({ receipt_date, amount }) => ({ day: receipt_date, amount })),
      expenses.map(({ expense_date, amount }) => ({ day: expense_date, amount })),
    ),
}))

export function openAccounting(): void {
  let sheet: Sheet = { period: chosen.period }
  // The draft and the details are made once for each opening, outside the render function, so a
  // redraw doesn't discard them.
  const draft = newExpense()
  const details = {}
  // Makes a new object instead of changing the old one: rows that arrive late for the former
  // period are then kept under the former object and can't appear under the new one.
  const choose = (period: AccountingPeriod) => {
    chosen.period = period
    sheet = { period }
    void accounts.load(sheet)
    changed()
  }
  void accounts.load(sheet)
  void loadBusinessDetails(details)
  const expense = () =>
    fold({
      id: 'new-expense',
      icon: '➕',
      title: 'רישום הוצאה חדשה',
      body: () =>
        expenseForm(draft, async () => {
          // Shows the list in which the new expense appears, if its date falls within the period.
          // The reload is awaited before scrolling, so that the new sums are there when they come
          // into view.
          chosen.list = 'expense'
          await accounts.load(sheet)
          // On a desktop, the sums and the list start above the form, so scroll up to them.
          if (matchMedia('(min-width: 900px)').matches)
            document.querySelector('.accounting')?.scrollIntoView({ block: 'start' })
        }),
    })
  openSheet(
    {
      title: '📒 ניהול חשבונות',
      note: 'מאזן רווח והפסד — הקבלות שהנפקת מול הוצאות העסק',
      layout: 'wide',
      mayClose: () => mayLeaveDetails(details),
    },
    () => {
      // Until the first rows have arrived, the tabs stand without a list or a print button.
      const known = accounts.of(sheet)
      return html`
      <div class="accounting">
        <div class="stack">
          ${choice<AccountingPeriod>({ label: 'תקופה', unseen: true, chosen: chosen.period, choices: ACCOUNTING_PERIODS, choose })}
          ${accounts.view(sheet, 'המאזן לא נטען', result, 4)}
          <div class="surface">${expense()}${businessDetails(details)}</div>
        </div>
        <div class="stack">
          ${tabs<List>({
            label: 'פירוט',
            chosen: chosen.list,
            choices: [
              ['income', '🧾 הכנסות'],
              ['expense', '💸 הוצאות'],
            ],
            choose: (list) => update(chosen, { list }),
          })}
          ${known ? [list(sheet, known), printSection(known)] : nothing}
        </div>
      </div>`
    },
  )
}

function result(read: Accounts): unknown {
  const { period } = read
  const { income, expenses, stretches } = sumsOf(read)
  // Compares with null, because 0 is a valid sum: a period without receipts still has a profit.
  // The profit is rounded from the exact sums, so it can differ by one from the figures beside it:
  // 100.4 less 50.5 shows 50, next to 100 and 51.
  const net = income === null || expenses === null ? null : income - expenses
  const shown = (sum: number | null) => (sum === null ? '—' : reportSum(Math.round(sum)))
  const tone = net === null ? undefined : net < 0 ? 'bad' : 'good'
  return [
    keyFigures({ value: shown(net), label: 'רווח נקי', tone, giant: true }, [
      { value: shown(income), label: html`הכנסות<br>קבלות מאז ${date(accountingPeriodStart(period))}` },
      { value: shown(expenses), label: 'הוצאות' },
    ]),
    stretches &&
      barChart({
        label: 'הכנסות והוצאות',
        bars: stretches.map(({ from, income, expenses }) => ({
          name: period === '1m' ? shortDay(from) : shortMonth(from),
          income,
          expenses,
        })),
      }),
  ]
}

/**
 * The empty objects tell `firstFew` which list it is dealing with, so they must stay the same
 * between renders. They belong to the Sheet and not to the Accounts, which a reload replaces.
 */
const listsOf = recordOf((_sheet: Sheet): Record<List, object> => ({ income: {}, expense: {} }))

function list(sheet: Sheet, { income, expenses }: Accounts): unknown {
  // Wraps each row in a function, so that templates are built only for the rows that `firstFew`
  // lets through, not for thousands of receipts.
  const lines =
    chosen.list === 'income'
      ? income?.map((receipt) => () => incomeRow(sheet, receipt))
      : expenses?.map((expense) => () => expenseRow(sheet, expense))
  // A list that failed to load is null and ends up here as undefined. An empty list goes on to the
  // next check and gets a different text.
  if (!lines)
    return html`<p class="quiet">${chosen.list === 'income' ? 'ההכנסות לא נטענו' : 'ההוצאות לא נטענו'}</p>`
  if (!lines.length)
    return html`<p class="quiet">${
      chosen.list === 'income' ? 'אין קבלות בתקופה זו' : 'אין הוצאות בתקופה זו — הוסף הוצאה למעלה'
    }</p>`
  const { shown, more } = firstFew(listsOf(sheet)[chosen.list], lines, 30)
  return html`<ul class="list">${shown.map((line) => line())}</ul>${more}`
}

function incomeRow(sheet: Sheet, receipt: Income): TemplateResult {
  const { client_name, receipt_date, receipt_number, description, amount } = receipt
  return listRow({
    title: html`<bdi>${client_name || '—'}</bdi>`,
    note: html`${date(receipt_date)} · <bdi dir="ltr">${receipt_number}</bdi>`,
    more: description ? html`<bdi>${description}</bdi>` : undefined,
    value: signed(amount),
    actions: receiptMenu(receipt, () => accounts.load(sheet)),
  })
}

/**
 * Expenses are stored as positive amounts, which is why the profit subtracts them. The sign is
 * turned for display only: 250 is passed on as -250.
 */
const expenseRow = (sheet: Sheet, expense: Expense): TemplateResult =>
  listRow({
    title: html`<bdi>${expense.category || 'הוצאה'}</bdi>`,
    note: html`${date(expense.expense_date)}${expense.description ? html` · <bdi>${expense.description}</bdi>` : nothing}`,
    value: signed(-expense.amount),
    actions: html`<button class="button bare icon" title="מחק" aria-label="מחק" @click=${press(() => deleteExpense(sheet, expense))}>${deleteIcon}</button>`,
  })

async function deleteExpense(sheet: Sheet, { id, amount }: Expense): Promise<void> {
  if (!requireEdit()) return
  if (!(await ask(`למחוק הוצאה זו?\n${inShekels(amount)}`, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const deletion = sb.from('coach_expenses').delete().eq('id', id)
  // The reload follows whatever `succeeded` returns, so an expense that was already deleted
  // elsewhere leaves the list too.
  succeeded(await once(deletion), 'ההוצאה כבר נמחקה')
  await accounts.load(sheet)
}

/** Renders the print button, but only if both lists have loaded. */
function printSection({ period, income, expenses }: Accounts): unknown {
  // Only a list that failed to load is null. An empty one passes, so a period without expenses can
  // be printed.
  if (!income || !expenses) return nothing
  const print = () => printAccounting(period, { income, expenses })
  return html`<button class="button bare" @click=${print}>🖨 הדפס / ייצא מאזן</button>`
}
