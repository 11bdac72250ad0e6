/** Compares this week with the last one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { weekStartSunday } from '../../../../domain/week.ts'
import { sb } from '../../../backend.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { dayMonth } from '../../../ui/dates.ts'
import { foldCard, inPieces } from '../../../ui/fold.ts'
import type { View } from '../../../ui/sections.ts'
import type { AppSection } from '../../parts.ts'
import { workoutLogs } from '../../read.ts'
import { asTrainee, type Today } from '../../state.ts'
import { compareWeeks, type Logged, lastWeekStart, type Measure } from './weeks.ts'
import './week-summary.css'

/**
 * Loads everything for the comparison except workouts, which the app already holds and `view`
 * adds.
 */
const logged = reading(({ date }: Today) =>
  asTrainee(async (email): Promise<Incomplete<Omit<Logged, 'workouts'>>> => {
    const { part, gathered } = parts()
    // The queries have a start but no end, so each brings last week and this week together.
    const from = lastWeekStart(date)
    const [steps, habits, food] = await Promise.all([
      sb.from('daily_steps').select('date,steps').eq('client_email', email).gte('date', from),
      sb
        .from('daily_habits')
        .select('date,water,nutrition,sleep,activity')
        .eq('client_email', email)
        .gte('date', from),
      sb
        .from('food_logs')
        .select('log_date,meal_type,protein')
        .eq('client_email', email)
        .gte('log_date', from),
    ])
    // A table that gave no rows becomes an empty list, so the others can still be compared. Its
    // label goes to `part` along with the answer.
    return gathered({
      steps: part('הצעדים', steps) ?? [],
      habits: part('ההרגלים', habits) ?? [],
      food: part('האוכל', food) ?? [],
    })
  }),
)

export const weekSummaryCard: AppSection = {
  id: 'week-summary-card',
  view,
  load: logged.load,
  waitsForData: true,
}

function view(today: Today): View {
  const rows = logged.of(today)
  // The workouts are joined at each draw, so a newly logged one counts without loading the three
  // tables again.
  const measures = rows ? compareWeeks({ ...rows, workouts: workoutLogs() }, today.date) : []
  // The card disappears only when everything was read and there is nothing to compare. While rows
  // are absent or a part is missing it stays, because its body is where a failure is shown.
  if (rows && !measures.length && !logged.missing(today).length) return nothing
  // The folded line names only the measures that have a tone; the others appear in the list
  // inside.
  return foldCard({
    id: 'week-summary-card',
    icon: '📊',
    title: 'הסיכום השבועי שלי',
    summary: logged.failure(today) ? 'לא נטען' : inPieces(measures.filter(({ tone }) => tone).map(gist)),
    body: () => comparison(measures, today),
  })
}

/** The emoji of a measure, and its change. */
const gist = ({ name, change, tone }: Measure): TemplateResult =>
  html`${name.split(' ')[0]} <b class=${`tone ${tone}`} dir="ltr">${change}</b>`

/**
 * `logged.view` gets a function that draws nothing, as it is needed only for the state of the
 * loading. The list below comes from `measures`, so it can show the parts that did load. A change
 * without a tone is set as quiet text.
 */
const comparison = (measures: readonly Measure[], today: Today): TemplateResult => html`
    <p class="quiet">
      <small>${dayMonth(weekStartSunday(today.date))} – היום · שיפור באחוזים מול השבוע שעבר (מתאפס ביום ראשון)</small>
    </p>
    ${logged.view(today, 'הסיכום השבועי לא נטען', () => nothing, 4)}
    <ul>
      ${measures.map(
        ({ name, value, change, tone }) => html`
        <li>
          <small class="quiet">${name}</small>
          <b class="num">${value}</b>
          ${tone ? html`<b class=${`tone ${tone}`} dir="ltr">${change}</b>` : html`<small class="quiet">${change}</small>`}
        </li>`,
      )}
    </ul>`
