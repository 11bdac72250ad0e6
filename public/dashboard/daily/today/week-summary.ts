/** How this week goes against the last one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { weekStartSunday } from '../../../../domain/week.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { dayMonth } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { skeleton } from '../../../ui/loading.ts'
import { recordOf, type View } from '../../../ui/sections.ts'
import type { Place } from '../../place.ts'
import { app, asHim, type Today } from '../../state.ts'
import { compareWeeks, type Logged, lastWeekStart, type Measure } from './weeks.ts'
import './week-summary.css'

const loggedOf = recordOf((_today: Today): { rows: Omit<Logged, 'workouts'> | null } => ({ rows: null }))

export const weekSummaryCard: Place = { id: 'week-summary-card', view, load: renderWeekSummary }

function view(today: Today): View {
  const { rows } = loggedOf(today)
  if (!rows) return html`<section id="week-summary-card" class="card">${skeleton(4)}</section>`
  const measures = compareWeeks({ ...rows, workouts: app.workoutLogs }, today.date)
  return measures.length ? card(measures, today) : nothing
}

const card = (measures: readonly Measure[], { date }: Today): TemplateResult => html`
  <section id="week-summary-card" class="card">
    <header>
      <div class="row">
        <h2 class="grow">📊 הסיכום השבועי שלי</h2>
        <small class="quiet">${dayMonth(weekStartSunday(date))} – היום</small>
      </div>
      <small class="quiet">שיפור באחוזים מול השבוע שעבר (מתאפס ביום ראשון)</small>
    </header>
    <ul class="list">
      ${measures.map(
        ({ name, value, change, tone }) => html`
        <li>
          <span>${name}</span>
          <b class="num">${value}</b>
          ${tone ? html`<b class=${`tone ${tone}`} dir="ltr">${change}</b>` : html`<small class="quiet">${change}</small>`}
        </li>`,
      )}
    </ul>
  </section>`

/** What can't be read is left out, as if there were nothing, until the line is back. */
async function renderWeekSummary(today: Today): Promise<void> {
  const from = lastWeekStart(today.date)
  const [steps, habits, food] = await Promise.all([
    asHim((email) => sb.from('daily_steps').select('date,steps').eq('client_email', email).gte('date', from)),
    asHim((email) =>
      sb
        .from('daily_habits')
        .select('date,water,nutrition,sleep,activity')
        .eq('client_email', email)
        .gte('date', from),
    ),
    asHim((email) =>
      sb.from('food_logs').select('log_date,protein').eq('client_email', email).gte('log_date', from),
    ),
  ])
  loggedOf(today).rows = { steps: steps.data ?? [], habits: habits.data ?? [], food: food.data ?? [] }
  if (steps.error || habits.error || food.error) whenLineIsBack(() => renderWeekSummary(today))
  changed()
}
