/** The report on lifetime value (income per trainee) and on retention, by the month in which trainees joined. */
import { html, type TemplateResult } from 'lit-html'
import { localPart } from '../../../../domain/address.ts'
import { type Cohort, lifetimeValue } from '../../../../domain/lifetime-value.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { parts, reading } from '../../../rows/reading.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { reportSum } from '../../../ui/numbers.ts'
import { bar } from '../../../ui/progress.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { panel } from '../../state.ts'
import { loadAllTrainees } from '../../trainees.ts'
import './business.css'
import { tile } from './tile.ts'

/** Income by trainee. Null if part of it failed to load: the report then shows only what the list of trainees says. */
const revenues = reading(async (_opening: object) => {
  const { part, gathered } = parts()
  // Only sales marked paid or manual count as income, and only package orders that were applied.
  const [trainees, sold, ordered] = await Promise.all([
    loadAllTrainees(),
    sb
      .from('coach_sales')
      .select('client_email,plan_price')
      .eq('coach_email', panel.coachEmail)
      .in('status', ['paid', 'manual']),
    sb
      .from('studio_package_orders')
      .select('client_email,price')
      .eq('owner_email', panel.coachEmail)
      .eq('applied', true),
  ])
  // The whole report is built on the list of trainees, so its failure fails the report. A failure
  // in sales or orders only hides the income.
  if (trainees.error) return trainees
  const sales = part('מכירות הליווי', sold)
  const orders = part('חבילות הסטודיו', ordered)
  // Brings both sources to one shape, with `amount` as the price. If either is null the result is
  // null, since half of the income would look like a real but lower figure. Two empty lists still
  // give an empty list, which means a known income of zero.
  const rows = sales &&
    orders && [
      ...sales.map(({ client_email, plan_price }) => ({ client_email, amount: plan_price })),
      ...orders.map(({ client_email, price }) => ({ client_email, amount: price })),
    ]
  return gathered({ rows })
})

export function openLifetimeValue(): void {
  const opening = {}
  void revenues.load(opening)
  // The callback gets both the rows, or an empty list in their place, and whether they are known.
  // Without that flag, income that failed to load would show as zero.
  openSheet({ title: '📊 דוח LTV + שימור לקוחות', layout: 'side' }, () =>
    revenues.view(
      opening,
      'הדוח לא נטען',
      ({ rows }) => report(lifetimeValue(panel.clients, rows ?? []), !!rows),
      6,
    ),
  )
}

/**
 * Returns a whole percentage, and 0 for an empty whole instead of dividing by zero: 7 of 9 is
 * 77.8, so 78.
 */
const percent = (part: number, whole: number): number => (whole ? Math.round((part / whole) * 100) : 0)

function report(
  { trainees, revenue, months, active, cohorts, top }: ReturnType<typeof lifetimeValue>,
  knowsRevenue: boolean,
): TemplateResult {
  // Every income figure in the tiles and the cohort table goes through this, so they all turn into
  // dashes together when income is unknown.
  const sum = (amount: number) => (knowsRevenue ? reportSum(Math.round(amount)) : '—')
  const count = trainees.length
  const stay = percent(active, count)
  // Bars in the top list are measured against its first entry, which therefore has to be the
  // largest. The fallback of 1 keeps the scale above zero when the list is empty or its first
  // income is 0.
  const most = top[0]?.revenue || 1
  // Averages per trainee divide by `count || 1`, so a coach without trainees sees 0: 9000 over 4
  // trainees is 2250, and 0 over none is 0. Retention is good from 60 percent, and has no colour
  // when there is nobody to count.
  return html`
    ${keyFigures({ value: sum(revenue / (count || 1)), label: 'LTV ממוצע ללקוח', giant: true })}
    <div class="figures">
      ${tile('הכנסה ממוצעת / חודש-לקוח', sum(months ? revenue / months : 0))}
      ${tile('משך ליווי ממוצע (חודשים)', number(months / (count || 1), 1))}
      ${tile('שימור נוכחי (פעילים)', `${stay}%`, count ? (stay >= 60 ? 'good' : 'bad') : undefined)}
    </div>
    <p class="quiet">מבוסס על ${counted(count, 'לקוח אחד', 'לקוחות')} · הכנסה כוללת ${sum(revenue)} (מכירות ליווי + חבילות סטודיו שהופעלו)</p>
    <h3>📅 שימור לפי קוהורט (חודש הצטרפות)</h3>
    <div class="table">
      <table class="cohorts">
        <thead><tr><th>קוהורט</th><th class="only-desk">גודל</th><th>פעילים</th><th>שימור</th><th>הכנסה</th><th>LTV ממוצע</th></tr></thead>
        <tbody>${cohorts.length ? cohorts.map((cohort) => cohortRow(cohort, sum)) : html`<tr><td colspan="6">אין נתוני קוהורט</td></tr>`}</tbody>
      </table>
    </div>
    <h3>🏆 5 הלקוחות המובילים ב-LTV</h3>
    ${
      top.length && knowsRevenue
        ? html`<ol class="list top-trainees">${top.map(
            ({ name, email, revenue, isActive }, index) => html`
            <li class="item">
              <span class="num quiet">${index + 1}.</span>
              <span class="text"><b><bdi>${name || localPart(email)}</bdi></b><small class=${isActive ? 'tone good' : 'quiet'}>${isActive ? '● פעיל' : '○ לא פעיל'}</small></span>
              ${bar({ label: name || localPart(email), value: revenue, max: most })}
              <b class="num">${reportSum(Math.round(revenue))}</b>
            </li>`,
          )}</ol>`
        : html`<p>—</p>`
    }`
}

/**
 * A cohort of 10 is still drawn as dots; from 11 it becomes a number with a bar.
 */
const MOST_DOTS = 10

/**
 * Expects a cohort of at least one trainee, because the last column divides its income by `size`.
 */
function cohortRow(
  { month, size, active, revenue }: Cohort,
  sum: (amount: number) => unknown,
): TemplateResult {
  const stay = percent(active, size)
  // Noon on the 15th, in local time, keeps the date well inside its month. A bare year and month
  // would be read as midnight UTC on the 1st, which is still the previous month in time zones
  // behind UTC.
  const name = new Date(`${month}-15T12:00`).toLocaleDateString('he-IL', { month: 'short', year: '2-digit' })
  // With 3 active of 5, the dots are three full and two hollow, and 60% gets the warning tone:
  // good starts at 70 and warning at 40. `active` can't exceed `size`, since `repeat` throws on a
  // negative count.
  return html`
    <tr>
      <th>${name}</th>
      <td class="num only-desk">${size}</td>
      <td>${
        size > MOST_DOTS
          ? html`<span class="num">${active}</span> ${bar({ label: 'פעילים', value: active, max: size })}`
          : html`<span class="dots" role="img" aria-label=${`${active} מתוך ${size}`}>${'●'.repeat(active)}<i>${'○'.repeat(size - active)}</i></span>`
      }</td>
      <td class=${`num tone ${stay >= 70 ? 'good' : stay >= 40 ? 'warn' : 'bad'}`}>${stay}%</td>
      <td class="num">${sum(revenue)}</td>
      <td class="num">${sum(revenue / size)}</td>
    </tr>`
}
