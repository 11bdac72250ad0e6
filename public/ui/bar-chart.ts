/**
 * Renders a bar for each month or week. The bar's height is the income, its dark lower part the costs, the rest the
 * profit. If the costs are higher, the part above the income is red. Time runs from left to right.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { directive } from 'lit-html/async-directive.js'
import { inShekels } from './numbers.ts'
import { PointedChart } from './pointed-chart.ts'

interface Bar {
  /** The label below the bar: "דצמ׳". */
  name: string
  /** The income. */
  value: number
  /** The costs. */
  foot?: number
}

interface BarChart {
  /** Describes the chart to screen readers. */
  label: string
  /** Oldest first. */
  bars: readonly Bar[]
  /** The legend's names for the upper part, the lower part, and a loss, which is shown only if there is one. */
  parts?: readonly [string, string, string]
  /** Formats the difference shown above the chosen bar. In shekels by default. */
  text?(left: number): string
}

class Bars extends PointedChart<BarChart> {
  names = ({ bars }: BarChart) => bars.map(({ name }) => name)
  pointAt = (part: number, count: number) => Math.floor(part * count)

  view({ label, bars, parts, text = inShekels }: BarChart, chosen: number): TemplateResult {
    const most = Math.max(...bars.map(({ value, foot = 0 }) => Math.max(value, foot)), 1)
    const hasLoss = bars.some(({ value, foot = 0 }) => foot > value)
    const left = ({ value, foot = 0 }: Bar) => text(value - foot)
    const bar = (one: Bar, index: number) => {
      const { value, foot = 0 } = one
      const part = (kind: string, size: number) =>
        size > 0 ? html`<i class=${kind} style=${`block-size: ${(size / most) * 100}%`}></i>` : nothing
      // Keeps the number inside the chart: at the edges it is aligned with the edge of its bar.
      const aside = (index / (bars.length - 1 || 1)) * 100
      const isLow = Math.max(value, foot) < most * 0.9
      return html`
        <div class=${`bar-of ${index === chosen ? 'chosen' : ''} ${isLow ? 'low' : ''} ${(bars.length - index) % 2 ? '' : 'spare'}`}>
          <div class="parts">
            ${index === chosen ? html`<b class="num" dir="rtl" style=${`left: ${aside}%; translate: ${-aside}% 0`}>${left(one)}</b>` : nothing}
            ${part('upper', value - foot)}${part('loss', foot - value)}${part('cost', Math.min(foot, value))}
          </div>
          <small>${one.name}</small>
        </div>`
    }
    return html`
      <figure class="bar-chart">
        <div
          class="bars" role="slider" tabindex="0" aria-label=${label} aria-valuemin="1" aria-valuemax=${bars.length}
          aria-valuenow=${chosen + 1} aria-valuetext=${`${bars[chosen]!.name}: ${left(bars[chosen]!)}`}
          @pointerdown=${this.touch} @pointermove=${this.touch} @keydown=${this.key}
        >${bars.map(bar)}</div>
        ${parts ? html`<figcaption><span class="upper">${parts[0]}</span><span class="cost">${parts[1]}</span>${hasLoss ? html`<span class="loss">${parts[2]}</span>` : nothing}</figcaption>` : nothing}
      </figure>`
  }
}

export const barChart = directive(Bars)
