/** How this week goes against the last one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { weekStartSunday } from '../../../../domain/week.ts'
import { sb } from '../../../backend.ts'
import { reading, together } from '../../../session/reading.ts'
import { dayMonth } from '../../../ui/dates.ts'
import type { View } from '../../../ui/sections.ts'
import type { Place } from '../../place.ts'
import { workoutLogs } from '../../read.ts'
import { asHim, type Today } from '../../state.ts'
import { compareWeeks, type Logged, lastWeekStart, type Measure } from './weeks.ts'
import './week-summary.css'

const logged = reading(({ date }: Today) =>
  asHim((email): Promise<Answer<Omit<Logged, 'workouts'>>> => {
    const from = lastWeekStart(date)
    return together({
      steps: sb.from('daily_steps').select('date,steps').eq('client_email', email).gte('date', from),
      habits: sb
        .from('daily_habits')
        .select('date,water,nutrition,sleep,activity')
        .eq('client_email', email)
        .gte('date', from),
      food: sb.from('food_logs').select('log_date,protein').eq('client_email', email).gte('log_date', from),
    })
  }),
)

export const weekSummaryCard: Place = { id: 'week-summary-card', view, load: logged.load }

function view(today: Today): View {
  const rows = logged.of(today)
  if (!rows)
    return html`<section id="week-summary-card" class="card">${logged.view(today, 'הסיכום השבועי לא נטען', () => nothing, 4)}</section>`
  const measures = compareWeeks({ ...rows, workouts: workoutLogs() }, today.date)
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
