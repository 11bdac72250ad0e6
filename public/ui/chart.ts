/**
 * Renders a line chart over time. Time runs from left to right, as numbers do. The main scale is on the right, where
 * Hebrew readers start. The legend shows the values of the chosen point: the last one, until the user touches another.
 */
import { html, nothing, svg, type TemplateResult } from 'lit-html'
import { directive } from 'lit-html/async-directive.js'
import { number } from '../../domain/numbers.ts'
import { curve, runsOf, type Scale, scaleOf, secondScale, xOf } from './chart-scale.ts'
import { PointedChart } from './pointed-chart.ts'

interface Series {
  name: string
  /** One value for each point of the chart, or null where nothing was measured. */
  values: readonly (number | null)[]
  unit?: string
  /** good, warn, bad, cold or plum. The accent colour by default. */
  tone?: string
  filled?: boolean
  dashed?: boolean
  /** Uses a second scale, on the left. */
  second?: boolean
  /** Connects the line over gaps. */
  across?: boolean
  /** Returns a different colour for single points, such as decreases. */
  toneAt?(index: number): string | undefined
}

interface Chart {
  /** Describes the chart to screen readers. */
  label: string
  /** The labels below the points, oldest first. */
  points: readonly string[]
  series: readonly Series[]
  /** Returns more text about the chosen point. */
  note?(index: number): unknown
  height?: number
}

class LineChart extends PointedChart<Chart> {
  names = ({ points }: Chart) => points

  /** The first and last points are on the edges, the others evenly between them. */
  pointAt = (part: number, count: number) => Math.round(part * (count - 1))

  view({ label, points, series, note, height = 200 }: Chart, chosen: number): TemplateResult {
    // The first series on each scale determines its range. The others adapt to it.
    const leading = [false, true].map((second) => series.find((one) => !!one.second === second))
    const scales = leading.map((one) => scaleOf(one?.values ?? []))
    const scaleFor = (one: Series) => secondScale(scales[one.second ? 1 : 0]!, one.values)
    const values = series.map((one) => `${one.name} ${valueText(one, chosen)}`).join(', ')
    return html`
      <figure class="chart">
        <figcaption>
          <b class="num" dir="auto">${points[chosen]}</b>
          ${series.map(
            (one) => html`
            <span class=${`key ${one.tone ?? 'accent'} ${one.dashed ? 'dashed' : ''}`}>
              ${one.name} <b class="num">${valueText(one, chosen)}</b>
            </span>`,
          )}
          ${note ? html`<span class="quiet">${note(chosen)}</span>` : nothing}
        </figcaption>
        <div class="frame" dir="ltr" style=${`block-size: ${height}px`}>
          ${scales[1]!.steps.length ? steps(scales[1]!, 'second') : nothing}
          <div
            class="plot" role="slider" tabindex="0" aria-label=${label} aria-valuemin="1" aria-valuemax=${points.length}
            aria-valuenow=${chosen + 1} aria-valuetext=${`${points[chosen]}: ${values}`}
            @pointerdown=${this.touch} @pointermove=${this.touch} @keydown=${this.key}
          >
            ${scales[0]!.steps.map((_, index, all) => html`<hr style=${`inset-block-end: ${(index / (all.length - 1)) * 100}%`}>`)}
            <hr class="cursor" style=${`left: ${xOf(chosen, points.length)}%`}>
            <svg class="areas" viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
              ${series.filter((one) => one.filled).map((one) => areas(one, scaleFor(one)))}
            </svg>
            <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
              ${series.map((one) => lines(one, scaleFor(one)))}
            </svg>
            ${series.map((one) => dots(one, scaleFor(one), chosen))}
          </div>
          ${steps(scales[0]!, 'main')}
          <div class="days">${points.map((point, index) => day(point, index, points.length))}</div>
        </div>
      </figure>`
  }
}

export const lineChart = directive(LineChart)

const valueText = (one: Series, index: number) => {
  const value = one.values[index] ?? null
  return value === null ? '—' : `${number(value)}${one.unit ? ` ${one.unit}` : ''}`
}

const steps = ({ steps }: Scale, className: string) => html`
  <div class=${`steps ${className}`} aria-hidden="true">
    ${steps.toReversed().map((step) => html`<span>${number(step)}</span>`)}
  </div>`

const lines = (one: Series, scale: Scale) =>
  runsOf(one.values, scale, one.across).map(
    (run) =>
      svg`<path class=${`line ${one.tone ?? 'accent'} ${one.dashed ? 'dashed' : ''}`} d=${curve(run)} />`,
  )

const areas = (one: Series, scale: Scale) =>
  runsOf(one.values, scale, one.across).map(
    (run) => svg`<path class=${`area ${one.tone ?? 'accent'}`} d=${`${curve(run)}V100H${run[0]![0]}Z`} />`,
  )

const dots = (one: Series, scale: Scale, chosen: number) =>
  one.values.map((value, index) => {
    if (value === null) return nothing
    const position = `left: ${xOf(index, one.values.length)}%; bottom: ${((value - scale.low) / (scale.high - scale.low)) * 100}%`
    return html`<i class=${`point ${one.toneAt?.(index) ?? one.tone ?? 'accent'} ${index === chosen ? 'chosen' : ''}`} style=${position}></i>`
  })

/** Shows at most 12 labels on wide screens and 5 on phones, counted from the newest. */
const day = (point: string, index: number, count: number) => {
  const fromEnd = count - 1 - index
  const shown = (most: number) => fromEnd % Math.ceil(count / most) === 0
  if (!shown(12)) return nothing
  return html`<span class=${shown(5) ? '' : 'spare'} style=${`left: ${xOf(index, count)}%`} dir="auto">${point}</span>`
}
