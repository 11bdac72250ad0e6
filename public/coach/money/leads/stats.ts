/** The tab for statistics: income from sales and other sources (receipts don't count), and the number of plans. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { localPart } from '../../../../domain/address.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { SHORT_PERIODS } from '../../../../domain/sale-plans.ts'
import { sb } from '../../../backend.ts'
import { reading, together } from '../../../rows/reading.ts'
import { date, monthYear } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { listRow } from '../../../ui/list-row.ts'
import { loadFailed } from '../../../ui/loading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { memoized } from '../../../ui/records.ts'
import { recordOf } from '../../../ui/sections.ts'
import { cardIsOpen, openCard } from '../../card.ts'
import { isOnlyDeputy, knowsTrainees, panel } from '../../state.ts'
import { loadAllTrainees } from '../../trainees.ts'
import { openIncomeModal } from './income.ts'
import { loadLeads, type Sale, sales, sumOfSales } from './leads.ts'

/**
 * Combines two readings into the statistics tab: the sales that the leads tab shows too, and the
 * plans and menus of the coach's trainees. The trainees have to be loaded first, because their
 * emails are the filter for both tables; if that fails, its error becomes the failure of this
 * reading. The two fail separately, so missing plans leave the income on the screen with a retry
 * beside it. The income itself is filtered and sorted, cut to the rows shown, and then grouped
 * under month headings.
 */
const plans = reading(async (_opening: object) => {
  const trainees = await loadAllTrainees()
  if (trainees.error) return trainees
  const emails = panel.clients.map(({ email }) => email)
  const of = (table: 'training_plans' | 'nutrition_plans') =>
    sb.from(table).select('client_email').in('client_email', emails).notNull('plan')
  return together({ training: of('training_plans'), menus: of('nutrition_plans') })
})

/**
 * Both readings start side by side. This also runs after income was added by hand, so that the
 * figures and the list include it.
 */
export const loadStats = (opening: object): Promise<unknown> =>
  Promise.all([loadLeads(opening), plans.load(opening)])

/**
 * A lasting key for the income list in `firstFew`, since the array of income can be a new one
 * after a reload.
 */
const listOf = recordOf((_opening: object) => ({}))

/** A closed sale, or income that the coach entered by hand. */
type Income = Sale & { closed_at: string }

/** Returns the income, last closed first: a trainee may have asked long before. */
const incomeOf = memoized((rows: readonly Sale[]) =>
  rows
    .filter((sale): sale is Income => sale.closed_at !== null)
    .sort((one, other) => Date.parse(other.closed_at) - Date.parse(one.closed_at)),
)

export const statsTab = (opening: object, toLeads: () => void): unknown =>
  sales.view(opening, 'הנתונים לא נטענו', (rows) => {
    // Counts rows by their closing time and not by status, so sales and manual income both belong.
    // The filter makes a new array, so sorting it doesn't disturb the order of the rows that the
    // leads tab shares.
    const income = incomeOf(rows)
    const waiting = rows.filter(({ status }) => status === 'lead').length
    // Stays undefined until the plans are there, or if the trainees aren't known. The figures then
    // show a dash, which keeps "not known" apart from a true 0.
    const known = knowsTrainees() ? plans.of(opening) : undefined
    // The limit affects the list alone. The key figures and the sums of the months use the whole
    // income.
    const { shown, more } = firstFew(listOf(opening), income, 30)
    return html`
      ${keyFigures({ value: inShekels(sumOfSales(income)), label: 'הכנסות' }, [
        { value: knowsTrainees() ? number(panel.clients.length) : '—', label: 'מתאמנים' },
        { value: number(income.length), label: 'עסקאות' },
        { value: known ? number(known.training.length) : '—', label: 'תוכניות אימון' },
        { value: known ? number(known.menus.length) : '—', label: 'תפריטי תזונה' },
      ])}
      ${plans.failure(opening) ? loadFailed(() => plans.load(opening), 'התוכניות והתפריטים לא נטענו') : nothing}
      ${
        waiting
          ? html`<button class="item" @click=${toLeads}><span class="grow">⏳ ${counted(waiting, 'ליד אחד ממתין', 'לידים ממתינים')} לסגירה — עבור ל<b>לידים</b></span></button>`
          : nothing
      }
      <div class="row">
        <h3 class="grow">כל ההכנסות</h3>
        ${
          cardIsOpen() && openCard().isDeputy && isOnlyDeputy()
            ? nothing
            : html`<button class="button small" @click=${() => openIncomeModal(() => loadStats(opening))}>+ הוסף הכנסה</button>`
        }
      </div>
      <p class="quiet">
        מכירות והכנסות מזדמנות. את הקבלות שהנפקת סופר ניהול החשבונות.
        ${panel.isStudioOwner ? 'חבילות סטודיו לא נספרות כאן.' : nothing}
      </p>
      ${income.length ? html`<ul class="list">${byMonth(income, shown)}</ul>${more}` : html`<p class="quiet">אין הכנסות עדיין</p>`}`
  })

/** Groups the income by month. Each month's heading shows the same sum as the lobby. */
function byMonth(income: readonly Income[], shown: readonly Income[]): unknown {
  // Adds up all income before any row is drawn, not just the rows shown. If 35 sales closed in one
  // month and 30 are shown, its heading still carries the sum of all 35.
  const sums = new Map<string, number>()
  for (const { closed_at, plan_price } of income) {
    const month = monthYear(closed_at)
    sums.set(month, (sums.get(month) ?? 0) + (plan_price ?? 0))
  }
  return shown.map((sale, index) => {
    const month = monthYear(sale.closed_at)
    // A heading stands wherever the month differs from that of the row before. This relies on the
    // order by closing time: May, May, April gives headings at indexes 0 and 2, while mixed rows
    // would repeat a month.
    const isFirst = !index || monthYear(shown[index - 1]!.closed_at) !== month
    return [
      isFirst
        ? html`<li class="item quiet"><b class="grow">${month}</b><b class="num">${inShekels(sums.get(month)!)}</b></li>`
        : nothing,
      row(sale),
    ]
  })
}

/**
 * The entry for 0 serves closed sales that have no length, because `row` looks up null months as
 * 0.
 */
const lengths: Readonly<Record<number, string>> = { 0: 'הכנסה מזדמנת', ...SHORT_PERIODS }

function row(sale: Income): TemplateResult {
  const { status, client_name, client_email, plan_months, plan_price, closed_at } = sale
  const isManual = status === 'manual'
  // A length that the table doesn't know gives undefined, and the note then starts with the date.
  // Manual income gets no length, as its own label already says what it is.
  const length = isManual ? '' : lengths[plan_months ?? 0]
  return listRow({
    title: html`<bdi>${client_name || (isManual ? 'הכנסה מזדמנת' : localPart(client_email ?? ''))}</bdi>`,
    note: html`${length ? `${length} · ` : ''}${date(closed_at)} · <span class="tone good">${isManual ? '💵 מזדמן' : '✓ שולם'}</span>`,
    value: inShekels(plan_price ?? 0),
  })
}
