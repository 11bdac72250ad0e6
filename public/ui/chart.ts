/**
 * Renders a line chart over time. Time runs from left to right, as numbers do. The main scale is on the right, where
 * Hebrew readers start. The legend shows the values of the chosen point: the last one, until the user touches another.
 */
import { html, nothing, svg, type TemplateResult } from 'lit-html'
import { directive } from 'lit-html/async-directive.js'
import { number } from '../../domain/numbers.ts'
import {
  curve,
  type Point,
  passes,
  runsOf,
  type Scale,
  scaleOf,
  secondScale,
  xOf,
  yOf,
} from './chart-scale.ts'
import { PointedChart } from './pointed-chart.ts'

interface Series {
  name: string
  /** One value for each point of the chart, or null where nothing was measured. */
  values: readonly (number | null)[]
  /** Shown above the scale that the series determines. */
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
  /** Key figures above the chart show the newest values, so the legend shows values only for older points. */
  hasLead?: boolean
  /** Returns more text about the chosen point. */
  note?(index: number): unknown
  height?: number
}

class LineChart extends PointedChart<Chart> {
  names = ({ points }: Chart) => points

  /** The first and last points are on the edges, the others evenly between them. */
  pointAt = (part: number, count: number) => Math.round(part * (count - 1))

  view({ label, points, series, hasLead, note, height = 200 }: Chart, chosen: number): TemplateResult {
    // The first series on each scale determines its range. The others adapt to it.
    const leading = [false, true].map((second) => series.find((one) => !!one.second === second))
    const scales = leading.map((one) => scaleOf(one?.values ?? []))
    const scaleFor = (one: Series) => secondScale(scales[one.second ? 1 : 0]!, one.values)
    const isBelow = (one: Series) => !scales.includes(scaleFor(one))
    const values = series.map((one) => `${one.name} ${valueText(one, chosen)}`).join(', ')
    const isRepeated = hasLead && chosen === points.length - 1
    const key = (one: Series) => {
      const value = isRepeated ? null : one.values[chosen]
      if (!one.name && value == null) return nothing
      return html`
        <span class=${`key ${one.tone ?? 'accent'} ${one.dashed ? 'dashed' : ''}`}>
          ${one.name}${value == null ? nothing : html` <b class="num">${number(value)}</b>`}${one.name ? nothing : one.unit}
        </span>`
    }
    return html`
      <figure class="chart">
        <figcaption>
          <b class="num" dir="auto">${points[chosen]}</b>
          ${series.map(key)}
          ${note ? html`<span class="quiet">${note(chosen)}</span>` : nothing}
        </figcaption>
        <div class=${`frame ${series.some(isBelow) ? 'with-band' : ''}`} dir="ltr" style=${`--height: ${height}px`}>
          ${scales[1]!.steps.length ? steps(scales[1]!, `second ${leading[1]!.tone ?? ''}`, leading[1]!.unit) : nothing}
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
            ${series.map((one) => {
              const others = series.filter((other) => other !== one)
              const runs = others.flatMap((other) => runsOf(other.values, scaleFor(other), other.across))
              return [dots(one, scaleFor(one), chosen), ownValue(one, scaleFor(one), isBelow(one), runs)]
            })}
          </div>
          ${steps(scales[0]!, 'main', leading[0]?.unit)}
          <div class="days">${points.map((point, index) => day(point, index, points.length))}</div>
        </div>
      </figure>`
  }
}

export const lineChart = directive(LineChart)

const valueText = ({ values, unit }: Series, index: number) => {
  const value = values[index]
  if (value == null) return '—'
  return unit ? `${number(value)}${unit === '%' ? '' : ' '}${unit}` : number(value)
}

const steps = ({ steps }: Scale, className: string, unit = '') => html`
  <div class=${`steps ${className}`} aria-hidden="true">
    <span class="unit">${unit}</span>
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
    const tone = one.toneAt?.(index) ?? one.tone ?? 'accent'
    return html`<i class=${`point ${tone} ${index === chosen ? 'chosen' : ''}`} style=${position(one, index, scale)}></i>`
  })

const position = ({ values }: Series, index: number, { low, high }: Scale) =>
  `left: ${xOf(index, values.length)}%; bottom: ${((values[index]! - low) / (high - low)) * 100}%`

/**
 * Writes the newest value above its point, for a lone point and for a line without a scale at its side. If one of the
 * other lines passes there, the value is below the point.
 */
function ownValue(one: Series, scale: Scale, isBelow: boolean, others: readonly Point[][]): unknown {
  const known = one.values.filter((value) => value !== null)
  if (!known.length || one.values.length < 2 || (known.length > 1 && !isBelow)) return nothing
  const index = one.values.lastIndexOf(known.at(-1)!)
  const text = valueText(one, index)
  const x = xOf(index, one.values.length)
  const y = yOf(one.values[index]!, scale)
  // The size of the text and its distance from the point on a small phone, in percent of the plot.
  const [width, height, gap] = [8 * text.length, 11, 5]
  const left = x - (x * width) / 100
  const isFree = (top: number) =>
    !others.some((run) => passes(run, [left, left + width], [top, top + height]))
  const goesBelow = !isFree(y - gap - height) && y + gap + height <= 100 && isFree(y + gap)
  // Between the first and the last point, the text is centred. At the edges it stays within the plot.
  const style = `${position(one, index, scale)}; translate: -${x}% ${goesBelow ? 'calc(100% + 8px)' : '-8px'}`
  return html`<span class="own-value" style=${style} aria-hidden="true" dir="auto">${text}</span>`
}

/** Shows at most 12 labels on wide screens, 5 on phones and 2 with large text, counted from the newest. */
const day = (point: string, index: number, count: number) => {
  const fromEnd = count - 1 - index
  const shown = (most: number) => fromEnd % Math.ceil(count / most) === 0
  if (!shown(12)) return nothing
  const isClose = fromEnd % (3 * Math.ceil(count / 5)) !== 0
  return html`<span class=${shown(5) ? (isClose ? 'close' : '') : 'spare'} style=${`left: ${xOf(index, count)}%`} dir="auto">${point}</span>`
}
