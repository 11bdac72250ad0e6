/** Renders the weight report as black A4 pages: weigh-ins, then circumferences and a note. */
import { html, nothing, svg, type TemplateResult } from 'lit-html'
import { difference, leanMass } from '../../../../domain/body.ts'
import { date } from '../../../ui/dates.ts'
import { dateRange } from '../../../ui/range.ts'
import { printButton } from '../../printable.ts'
import type { Measurement, measurementColumns } from '../measurements/measurements.ts'
import { curveOf, HIGH, MARGIN, WIDE } from './report-chart.ts'
import type { WeighInType } from './weigh-ins.ts'

/**
 * One weigh-in as the report needs it. The type is already decided here, so the chart and table
 * only choose a shape or word by it.
 */
interface ReportRow {
  date: string
  weight: number
  body_fat_pct: number | null
  type: WeighInType
}

interface Report {
  app: string
  coachName: string
  logo: string
  color: string
  trainee: string
  note: string
  /** Oldest first, like `measurements`. */
  rows: readonly ReportRow[]
  /**
   * Matched to weigh-ins by date for the waist column, and listed by themselves on the last page.
   */
  measurements: readonly Measurement[]
  /**
   * The circumferences that apply to this trainee, as pairs of column and label.
   */
  cols: ReturnType<typeof measurementColumns>
}

/**
 * A page before it is numbered: `page` adds the header and footer around it.
 */
interface Sheet {
  title: string
  content: unknown
}

/**
 * Collects all pages first, because each footer states the total. Needs at least one weigh-in: the
 * header and the tiles read the first and the last row without a check.
 */
export function weighReport(report: Report): TemplateResult {
  const sheets = [...weighInSheets(report), ...measurementSheet(report)]
  return html`
    <div class="report" style=${`--ink: ${report.color}`}>
      ${printButton('🖨️ הדפס / שמור כ-PDF')}
      ${sheets.map((sheet, index) => page(report, sheet, `עמוד ${index + 1} מתוך ${sheets.length}`))}
    </div>`
}

/**
 * The period in the header spans the whole report, not just the rows on this page, so it is the
 * same on every page.
 */
const page = (
  { app, coachName, logo, trainee, rows }: Report,
  { title, content }: Sheet,
  number: string,
) => html`
  <section>
    <header>
      <div>
        <small>${[app, coachName].filter(Boolean).join(' · ')}</small>
        <h1>${title}</h1>
        <p>${trainee} · ${dateRange(date(rows[0]!.date), date(rows.at(-1)!.date))}</p>
      </div>
      <img src=${logo} alt="">
    </header>
    ${content}
    <footer><span>הופק מ-${app} · ${date(new Date())}</span><span>${number}</span></footer>
  </section>`

/**
 * Rows that fit on a page. The first holds fewer because the tiles, and with two or more weigh-ins
 * the chart, stand above its table.
 */
const ROWS_BELOW_CHART = 18
const ROWS_WITHOUT_CHART = 26
const ROWS_ON_NEXT_PAGES = 34

/** Splits the rows into pages, newest first. */
export function sheetsOf<Row>(rows: readonly Row[]): Row[][] {
  const newest = rows.toReversed()
  // A single weigh-in has no chart, which leaves more room. This has to agree with the condition
  // in `chart`.
  const first = rows.length > 1 ? ROWS_BELOW_CHART : ROWS_WITHOUT_CHART
  const sheets = [newest.slice(0, first)]
  // The first page is cut off above, so this adds pages only for what is left: with 45 rows it
  // starts at 18 and adds one page of 27.
  for (let from = first; from < newest.length; from += ROWS_ON_NEXT_PAGES)
    sheets.push(newest.slice(from, from + ROWS_ON_NEXT_PAGES))
  return sheets
}

/**
 * The tiles and the chart get all rows, oldest first, and only on the first page. Each table gets
 * its own page's rows, newest first.
 */
const weighInSheets = (report: Report): Sheet[] =>
  sheetsOf(report.rows).map((rows, index) => ({
    title: index ? 'דוח שקילות · המשך' : 'דוח שקילות',
    content: [index ? nothing : [tiles(report.rows), chart(report.rows)], table(rows, report.measurements)],
  }))

/** "+1.2", "-0.4", "0.0" */
const signed = (change: number): string => `${change > 0 ? '+' : ''}${change.toFixed(1)}`

function tiles(rows: readonly ReportRow[]): TemplateResult {
  const [first, last] = [rows[0]!.weight, rows.at(-1)!.weight]
  // The newest weigh-in that has a body fat value, which may be older than the last one. Null and
  // 0 are both passed over.
  const fat = rows.findLast(({ body_fat_pct }) => body_fat_pct)?.body_fat_pct
  const tile = (label: string, value: string, isLit = false) =>
    html`<div class=${isLit ? 'lit' : ''}><b dir="ltr">${value}</b><small>${label}</small></div>`
  return html`
    <div class="tiles">
      ${tile('משקל התחלה', `${first} ק״ג`)} ${tile('משקל נוכחי', `${last} ק״ג`)}
      ${tile('שינוי', `${signed(difference(first, last))} ק״ג`, true)}
      ${tile('אחוז שומן אחרון', fat ? `${fat}%` : '—')}
    </div>`
}

function chart(rows: readonly ReportRow[]): TemplateResult | typeof nothing {
  // `curveOf` needs two rows, as a single one has no time span to spread over.
  if (rows.length < 2) return nothing
  const { points, steps } = curveOf(rows)
  const line = points.map(({ x, y }) => `${x},${y}`).join(' ')
  // With `HIGH` at 140 this is 126, the height of the lowest grid line in `curveOf`, so the filled
  // area under the curve ends on that line.
  const floor = HIGH - 14
  return html`
    <figure>
      <svg viewBox=${`0 0 ${WIDE} ${HIGH}`} dir="ltr">
        ${steps.map(
          ({ y, weight }) => svg`
          <line x1=${MARGIN} x2=${WIDE - MARGIN} y1=${y} y2=${y} />
          <text x="22" y=${y + 3}>${weight.toFixed(1)}</text>`,
        )}
        <polygon points=${`${MARGIN},${floor} ${line} ${WIDE - MARGIN},${floor}`} />
        <polyline points=${line} />
        ${points.map(({ x, y }, index) =>
          rows[index]!.type === 'meeting'
            ? svg`<rect x=${x - 5} y=${y - 5} width="10" height="10" rx="2" />`
            : svg`<circle cx=${x} cy=${y} r="3.2" />`,
        )}
      </svg>
      <figcaption><i class="home"></i>שקילה ביתית <i class="meeting"></i>פגישה (משקל + היקפים)</figcaption>
    </figure>`
}

/**
 * The waist comes from a measurement on exactly the same date, otherwise the cell shows a dash.
 * Body fat from a home weigh-in is marked as an estimate.
 */
const table = (rows: readonly ReportRow[], measurements: readonly Measurement[]) => html`
  <table>
    <thead><tr><th>תאריך</th><th>סוג</th><th>משקל</th><th>% שומן</th><th>מסה רזה</th><th>מותן</th></tr></thead>
    <tbody>${rows.map(
      (row) => html`
      <tr>
        <td>${date(row.date)}</td>
        <td><span class=${row.type}>${row.type === 'meeting' ? 'פגישה' : 'שקילה ביתית'}</span></td>
        <td><b>${row.weight}</b></td>
        <td>${row.body_fat_pct ? html`${row.body_fat_pct}%${row.type === 'home' ? html`<small> משוער</small>` : nothing}` : '—'}</td>
        <td>${leanMass(row) ?? '—'}</td>
        <td>${measurements.find((measured) => measured.date === row.date)?.waist ?? '—'}</td>
      </tr>`,
    )}</tbody>
  </table>`

const MOST_DATES = 6

function measurementSheet({ measurements, cols, note }: Report): Sheet[] {
  // Leaves out circumferences that were not measured at all, so the table has no rows made up only
  // of missing values.
  const taken = cols.filter(([girth]) => measurements.some((row) => row[girth] !== null))
  if (!taken.length && !note) return []
  // Keeps the first measurement and the latest five, so the change still covers the whole period:
  // of nine, it shows the first and the fifth to ninth.
  const shown =
    measurements.length > MOST_DATES
      ? [measurements[0]!, ...measurements.slice(1 - MOST_DATES)]
      : measurements
  const change = (girth: (typeof cols)[number][0]) => {
    const [first, last] = [shown[0]![girth], shown.at(-1)![girth]]
    // Compares the two outer columns only. If either is missing, the change is a dash, even when
    // dates between them have values.
    return first === null || last === null ? '—' : signed(difference(first, last))
  }
  const girths = html`
    <table>
      <thead><tr><th>מדד (ס״מ)</th>${shown.map((row) => html`<th>${date(row.date)}</th>`)}<th>שינוי</th></tr></thead>
      <tbody>${taken.map(
        ([girth, label]) => html`
        <tr><td>${label}</td>${shown.map((row) => html`<td>${row[girth] ?? '—'}</td>`)}<td><b dir="ltr">${change(girth)}</b></td></tr>`,
      )}</tbody>
    </table>`
  // Built even without a note, but placed on the page only when there is one. A note alone is
  // enough for this page to exist.
  const word = html`<aside><h2>הערת המאמן</h2><p>${note}</p></aside>`
  return [{ title: 'היקפים בפגישות', content: [taken.length ? girths : nothing, note ? word : nothing] }]
}
