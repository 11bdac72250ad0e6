/** Shows the trainee's current cycle with its protocol and the coach's notes, and the past ones. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { dayOf, daysBetween } from '../../../../domain/calendar.ts'
import {
  cycleGoalWord,
  cycleWeek,
  injectionsPerWeek,
  namedCompounds,
  statusWord,
} from '../../../../domain/cycle.ts'
import { counted } from '../../../../domain/numbers.ts'
import { date } from '../../../ui/dates.ts'
import { type Fold, fold } from '../../../ui/fold.ts'
import { CYCLE_SCOPE, where } from '../../go.ts'
import type { AppSection } from '../../parts.ts'
import { app, type Cycle } from '../../state.ts'
import { cycle, type PastCycle, pastCycles } from './cycle.ts'
import './cycle.css'

/** Starts open when the trainee came only for the cycle. The key keeps that state apart from the usual one. */
const line = (section: Fold): TemplateResult =>
  html`<div class="surface">${keyed(isScoped(), fold(section))}</div>`

/**
 * `present` and `earlierCycles` can be named before they appear because function declarations are
 * hoisted. Both return null when they have nothing to show.
 */
export const cycleSection: AppSection = { id: 'cycle-section', view: present }
export const cycleHistorySection: AppSection = { id: 'cycle-history-section', view: earlierCycles }

/** True when the trainee came only for the cycle, and sees nothing else. */
const isScoped = (): boolean => where.workoutScope === CYCLE_SCOPE

/**
 * The order of the checks matters, because undefined means not loaded and null means no cycle. A
 * trainee who came only for the cycle gets a card in each case; for others the section is left out
 * until there is a row.
 */
function present(): TemplateResult | null {
  const cycleData = cycle.of(app)
  // Has to come before the next check, which undefined would also pass: a trainee with a cycle
  // would then see the locked card until the row arrives.
  if (isScoped() && cycleData === undefined)
    return html`<section id="cycle-section" class="card">${cycle.view(app, 'הסייקל לא נטען', () => nothing, 3)}</section>`
  if (isScoped() && (!cycleData || cycleData.status === 'natural')) return locked
  // Covers both a cycle that hasn't loaded and one that doesn't exist. A row with the status
  // `natural` gets past this and is shown as an ordinary section.
  if (!cycleData) return null
  const week = weekWords(cycleData.start_date)
  return line({
    id: 'cycle-section',
    icon: '🔄',
    title: 'הסייקל שלי',
    summary: [statusWord(cycleData.status), week].filter(Boolean).join(' · '),
    startsOpen: isScoped(),
    body: () => details(cycleData),
  })
}

/**
 * Holds no changing values, so one template made at load serves every draw.
 */
const locked = html`
  <section id="cycle-section" class="card">
    <div class="state">
      <span class="emblem" aria-hidden="true">🔒</span>
      <h2>הסייקל שלי — נעול</h2>
      <p>הפיצ׳ר זמין למתאמנים בליווי סייקל.<br>אתה מוגדר כ־<b class="tone good">טבעי</b> 💪</p>
    </div>
  </section>`

/**
 * Has three results: empty without a start date, which the summary filters out together with its
 * separator; the week's number; or the word for starting when `cycleWeek` gives no week.
 */
const weekWords = (start: string | null): string => {
  if (!start) return ''
  const week = cycleWeek(start)
  return week ? `שבוע ${week}` : 'מתחיל'
}

const COLOURS: Readonly<Record<string, string>> = {
  natural: 'var(--good)',
  enhanced: '#60a5fa',
  trt: '#a78bfa',
  off_cycle: 'var(--bad)',
  cruise: '#fb923c',
  blast: 'var(--warn)',
}

/**
 * Hands the colour to the stylesheet as the custom property `--tone`. Current and past cycles
 * share this badge.
 */
const badge = (status: string) =>
  html`<span class="chip cycle-status" style=${`--tone: ${COLOURS[status]}`}>● ${statusWord(status)}</span>`

/**
 * Inside this function `details` is the coach's text, not the function itself. Notes of nothing
 * but spaces are left out; others are printed untrimmed, with their own line breaks and direction.
 */
const details = ({ status, goal, start_date, compounds, details }: Cycle) => html`
  <dl class="cycle-facts">
    <div><dt>סטטוס</dt><dd>${badge(status)}</dd></div>
    <div><dt>מטרה</dt><dd>${goal ? cycleGoalWord(goal) : 'לא הוגדר'}</dd></div>
    ${
      start_date
        ? html`<div><dt>מתחילת הסייקל</dt><dd>${weekWords(start_date)} <small class="quiet">· ${date(start_date)}</small></dd></div>`
        : nothing
    }
  </dl>
  ${protocol(compounds)}
  ${details?.trim() ? html`<div class="stack cycle-notes"><h3>📝 הערות מהמאמן</h3><p class="lines" dir="auto">${details}</p></div>` : nothing}`

/**
 * `stored` is untyped, so `namedCompounds` turns it into a list first. The table gets the stored
 * value, not that list, because it does the same conversion itself.
 */
function protocol(stored: unknown): TemplateResult | typeof nothing {
  const compounds = namedCompounds(stored)
  const injections = injectionsPerWeek(compounds)
  // Without a named compound the heading is dropped too, so no empty table appears.
  if (!compounds.length) return nothing
  return html`
    <div class="row wrap">
      <h3 class="grow">הפרוטוקול שלי</h3>
      ${injections ? html`<span class="quiet">💉 ${counted(injections, 'זריקה אחת', 'זריקות')} בשבוע</span>` : nothing}
    </div>
    ${table(stored)}`
}

/**
 * Used for the current protocol and for past ones. An empty dose, or 0 injections, is shown as a
 * dash.
 */
const table = (stored: unknown) => html`
  <div class="table">
    <table>
      <thead><tr><th>חומר</th><th>מינון</th><th>זריקות/שבוע</th></tr></thead>
      <tbody>${namedCompounds(stored).map(
        ({ name, dose, inj_per_week }) => html`
        <tr><td dir="auto">${name}</td><td><bdi>${dose || '—'}</bdi></td><td class="num">${inj_per_week || '—'}</td></tr>`,
      )}</tbody>
    </table>
  </div>`

function earlierCycles(): TemplateResult | null {
  // History that hasn't loaded counts as empty here, so the section stays away until there are
  // rows.
  const history = pastCycles.of(app) ?? []
  // Comes before the check for an empty list, which would otherwise hide the failure. A trainee
  // who sees the other sections too gets no message about it.
  if (pastCycles.failure(app) && isScoped())
    return html`<section id="cycle-history-section" class="card">${pastCycles.view(app, 'הסייקלים הקודמים לא נטענו', () => nothing)}</section>`
  if (!history.length) return null
  return line({
    id: 'cycle-history-section',
    icon: '🗂️',
    title: 'סייקלים קודמים',
    summary: history.length,
    startsOpen: isScoped(),
    body: () => html`<ul class="list">${history.map(pastCycle)}</ul>`,
  })
}

function pastCycle({ status, goal, details, start_date, end_date, compounds }: PastCycle): TemplateResult {
  // Reduces the end to a calendar day, so that the time of day doesn't affect the count of days
  // below.
  const end = end_date ? dayOf(new Date(end_date)) : null
  // Rounds to whole weeks: 45 days are 6.43 weeks and give 6, while 3 days give 0. A 0, also used
  // when a date is missing, leaves the duration out of the line.
  const weeks = start_date && end ? Math.round(daysBetween(start_date, end) / 7) : 0
  const named = namedCompounds(compounds)
  const injections = injectionsPerWeek(named)
  // Counts of 0 stay in this list as falsy entries and are filtered out before joining. A cycle
  // with notes but no compounds therefore has just the first word as its summary.
  const about = [
    'הפרוטוקול',
    named.length && counted(named.length, 'חומר אחד', 'חומרים'),
    injections && `💉 ${injections}/שבוע`,
  ]
  // The part that folds out needs a named compound or notes. A past cycle with neither can still
  // reach this list if its status isn't `natural`, and then shows its badge, goal and dates.
  return html`
    <li class="stack past-cycle">
      <div class="row wrap">${badge(status)}${goal ? html`<b>${cycleGoalWord(goal)}</b>` : nothing}</div>
      <p class="quiet">${start_date ? date(start_date) : '—'} ← ${end ? date(end) : '—'}${weeks > 0 ? ` · ${counted(weeks, 'שבוע אחד', 'שבועות')}` : ''}</p>
      ${
        named.length || details?.trim()
          ? html`
        <details>
          <summary>${about.filter(Boolean).join(' · ')}</summary>
          ${named.length ? table(compounds) : nothing}
          ${details?.trim() ? html`<p class="lines" dir="auto">📝 ${details}</p>` : nothing}
        </details>`
          : nothing
      }
    </li>`
}
