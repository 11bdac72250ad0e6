/** Shows the trainee's strength over time: the estimated one-rep maximum of one exercise, workout by workout. */
import { html, type TemplateResult } from 'lit-html'
import { lineChart } from '../../../ui/chart.ts'
import { shortDay } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { selectInput } from '../../../ui/field.ts'
import { workoutLogs } from '../../read.ts'
import { type Point, strengthSeries } from './progress.ts'
import './history.css'

/** The chosen exercise. Ignored while it has no curve. */
let shownExercise: string | null = null

/**
 * Recomputes the curves at each draw, so a workout that was just added or deleted counts at once.
 */
export function strengthChart(): TemplateResult {
  const series = strengthSeries(workoutLogs())
  // Without a valid choice, the first key is the exercise with the most points, because
  // `strengthSeries` sorts that way. A choice that lost its curve is kept, and applies again once
  // the curve is back. The result is undefined only if there are no curves at all.
  const chosen = shownExercise !== null && series.has(shownExercise) ? shownExercise : [...series.keys()][0]
  return html`
    <section class="card strength-chart">
      <h2>כוח לאורך זמן (1RM משוער)</h2>
      ${
        chosen === undefined
          ? html`<p class="quiet">תעד לפחות 2 אימונים לאותו תרגיל כדי לראות גרף כוח 📈</p>`
          : html`
            ${selectInput({
              label: 'תרגיל',
              value: chosen,
              choices: [...series].map(([name, points]) => [name, `${name} (${points.length})`] as const),
              change(name) {
                shownExercise = name
                changed()
              },
            })}
            ${strengthView(chosen, series.get(chosen)!)}`
      }
    </section>`
}

/**
 * Needs at least one point, oldest first. `strengthSeries` delivers two or more.
 */
function strengthView(exercise: string, points: readonly Point[]): TemplateResult {
  const values = points.map(({ value }) => value)
  const [first, last] = [values[0]!, values.at(-1)!]
  // Compares the newest workout with the oldest one, not with the one before it. No change counts
  // as good, with an upward arrow.
  const change = last - first
  // From 117 to 126 kg the change is 9, and 9 / 117 gives 8%. The check avoids a division by zero.
  const percent = first ? Math.round((change / first) * 100) : 0
  return html`
    <div class="row now">
      <p class="grow"><b class="num giant">${last}</b> ק״ג 1RM</p>
      <b class=${`tone ${change >= 0 ? 'good' : 'bad'}`}>${change >= 0 ? '▲' : '▼'} ${Math.abs(change)} ק״ג <bdi dir="ltr">(${percent >= 0 ? '+' : ''}${percent}%)</bdi></b>
    </div>
    ${lineChart({
      label: exercise,
      points: points.map(({ date }) => shortDay(date)),
      series: [
        {
          name: '',
          values,
          filled: true,
          toneAt: (index) => (index === values.length - 1 ? 'gold' : undefined),
        },
      ],
      hasLead: true,
      height: 170,
    })}
    <p class="quiet"><small>1RM משוער (נוסחת אפלי) · ${points.length} אימונים</small></p>`
}
