/** Shows the trainee's strength over time: the estimated one-rep maximum of one exercise, workout by workout. */
import { html, nothing, svg, type TemplateResult } from 'lit-html'
import { dayAndMonth } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { selectInput } from '../../../ui/field.ts'
import { workoutLogs } from '../../read.ts'
import { type Point, strengthSeries } from './progress.ts'
import './history.css'

/** The chosen exercise. Ignored while it has no curve. */
let shownExercise: string | null = null

export function strengthChart(): TemplateResult {
  const series = strengthSeries(workoutLogs())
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

function strengthView(exercise: string, points: readonly Point[]): TemplateResult {
  const [first, last] = [points[0]!.value, points.at(-1)!.value]
  const change = last - first
  const percent = first ? Math.round((change / first) * 100) : 0
  return html`
    <div class="row now">
      <p class="grow"><b class="num giant">${last}</b> ק״ג 1RM</p>
      <b class=${`tone ${change >= 0 ? 'good' : 'bad'}`}>${change >= 0 ? '▲' : '▼'} ${Math.abs(change)} ק״ג <bdi dir="ltr">(${percent >= 0 ? '+' : ''}${percent}%)</bdi></b>
    </div>
    ${curve(exercise, points)}
    <p class="quiet"><small>1RM משוער (נוסחת אפלי) · ${points.length} אימונים</small></p>`
}

const [LEFT, WIDTH, BOTTOM, HEIGHT] = [34, 276, 146, 132]

function curve(exercise: string, points: readonly Point[]): TemplateResult {
  const values = points.map(({ value }) => value)
  const [min, max] = [Math.min(...values), Math.max(...values)]
  const x = (i: number) => (LEFT + (i / (points.length - 1)) * WIDTH).toFixed(1)
  const y = (value: number) => (BOTTOM - ((value - min) / (max - min || 1)) * HEIGHT).toFixed(1)
  const line = points.map(({ value }, i) => `${x(i)},${y(value)}`).join(' ')
  const end = points.length - 1
  const dated = [...new Set([0, Math.floor(end / 2), end])]
  const scale = [...new Set([max, min])]
  return html`
    <svg viewBox="0 0 320 180" role="img" aria-label=${`${exercise}: ${values[0]} עד ${values[end]} ק״ג`}>
      <defs><linearGradient id="strength-fill" x1="0" y1="0" x2="0" y2="1"><stop class="top" /><stop class="foot" offset="1" /></linearGradient></defs>
      <line class="ground" x1=${LEFT} x2=${LEFT + WIDTH} y1=${BOTTOM} y2=${BOTTOM} />
      ${scale.map((value) => svg`<text x="28" y=${y(value)} dy="3" text-anchor="end">${value}</text>`)}
      <polygon points=${`${LEFT},${BOTTOM} ${line} ${LEFT + WIDTH},${BOTTOM}`} fill="url(#strength-fill)" />
      <polyline points=${line} />
      ${points.map(({ value }, i) => svg`<circle class=${i === end ? 'last' : nothing} cx=${x(i)} cy=${y(value)} r="3" />`)}
      ${dated.map((i) => svg`<text x=${x(i)} y="170" text-anchor="middle">${dayAndMonth(points[i]!.date)}</text>`)}
    </svg>`
}
