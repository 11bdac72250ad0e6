/** The trainee's weekly check-ins, with their ratings and notes. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { date } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import { bar } from '../../../ui/progress.ts'
import type { Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import './checkins.css'

/**
 * A rating added to the table of ratings must be selected here too, or its value is missing from
 * the row.
 */
const COLUMNS = 'week_date,submitted_at,energy_level,sleep_quality,motivation,adherence,notes'
const NEWEST = 8

/**
 * Each entry holds a column, its label and the tone of its bar. The literal types from `as const`
 * let `checkin[name]` be checked against the selected columns.
 */
const RATINGS = [
  ['energy_level', '⚡ אנרגיה', 'accent'],
  ['sleep_quality', '😴 שינה', 'cold'],
  ['motivation', '🔥 מוטיבציה', 'good'],
  ['adherence', '✅ עמידה', 'warn'],
] as const

/**
 * The descending order has to come with the limit: together they keep the eight latest weeks, and
 * the summary takes the first row as the newest.
 */
const checkins = reading((card: Card) => {
  const rows = sb.from('checkins').select(COLUMNS).eq('client_email', card.email)
  return rows.order('week_date', 'desc').limit(NEWEST)
})
/**
 * One row of the answer, derived from the query so that it follows the selected columns.
 */
type Checkin = NonNullable<ReturnType<typeof checkins.of>>[number]

export const checkinsSection: Section<Card> = {
  id: 'checkins',
  jump: "📋 צ'ק-אין",
  view: (card) =>
    fold({
      id: 'checkins',
      icon: '📋',
      title: "צ'ק-אינים שבועיים",
      summary: checkins.gist(card, ([newest]) => newest && `שבוע ${date(newest.week_date)}`),
      editor: true,
      // `list` is declared further down, which works because this function runs only after the
      // module has been evaluated.
      body: () => checkins.view(card, "הצ'ק-אינים לא נטענו", list),
    }),
  load: checkins.load,
  follows: true,
}

/**
 * Reached with rows that did load, so an empty list means that nothing was sent, not that loading
 * failed.
 */
const list = (sent: readonly Checkin[]): TemplateResult =>
  sent.length
    ? html`<ul class="list">${sent.map(checkinView)}</ul>`
    : html`<p class="quiet">לא נשלחו צ'ק-אינים עדיין</p>`

/**
 * A missing rating is written as "—/10" while its bar gets 0, since a bar needs a number. A rating
 * of 0 has the same bar but reads "0/10".
 */
const checkinView = (checkin: Checkin): TemplateResult => html`
  <li class="stack">
    <header class="row">
      <b class="grow">שבוע ${date(checkin.week_date)}</b>
      <small class="quiet">${date(checkin.submitted_at)}</small>
    </header>
    <div class="ratings">
      ${RATINGS.map(([name, label, tone]) => {
        const value = checkin[name] ?? 0
        return html`
          <div class="stack tight">
            <b class="num"><bdi dir="ltr">${checkin[name] ?? '—'}/10</bdi></b>
            ${bar({ label, value, max: 10, tone })}
            <small class="quiet">${label}</small>
          </div>`
      })}
    </div>
    ${checkin.notes ? html`<p class="lines" dir="auto">${checkin.notes}</p>` : nothing}
  </li>`
