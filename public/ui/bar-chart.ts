/**
 * Renders a bar for each month or week. The bar's height is the income, its dark lower part the expenses, the rest the
 * profit. If the expenses are higher, the part above the income is red. Time runs from left to right.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { directive } from 'lit-html/async-directive.js'
import { inShekels } from './numbers.ts'
import { PointedChart } from './pointed-chart.ts'

interface Bar {
  /** The label below the bar: "דצמ׳". */
  name: string
  income: number
  expenses: number
}

interface BarChart {
  /** Describes the chart to screen readers. */
  label: string
  /** Oldest first. */
  bars: readonly Bar[]
}

class Bars extends PointedChart<BarChart> {
  names = ({ bars }: BarChart) => bars.map(({ name }) => name)
  pointAt = (part: number, count: number) => Math.floor(part * count)

  view({ label, bars }: BarChart, chosen: number): TemplateResult {
    const most = Math.max(...bars.map(({ income, expenses }) => Math.max(income, expenses)), 1)
    const hasLoss = bars.some(({ income, expenses }) => expenses > income)
    const left = ({ income, expenses }: Bar) => inShekels(income - expenses)
    const bar = (one: Bar, index: number) => {
      const { income, expenses } = one
      const part = (kind: string, size: number) =>
        size > 0 ? html`<i class=${kind} style=${`block-size: ${(size / most) * 100}%`}></i>` : nothing
      // Keeps the number inside the chart: at the edges it is aligned with the edge of its bar.
      const aside = (index / (bars.length - 1 || 1)) * 100
      const isLow = Math.max(income, expenses) < most * 0.9
      return html`
        <div class=${`bar-of ${index === chosen ? 'chosen' : ''} ${isLow ? 'low' : ''} ${(bars.length - index) % 2 ? '' : 'spare'}`}>
          <div class="parts">
            ${index === chosen ? html`<b class="num" dir="rtl" style=${`left: ${aside}%; translate: ${-aside}% 0`}>${left(one)}</b>` : nothing}
            ${part('upper', income - expenses)}${part('loss', expenses - income)}${part('cost', Math.min(expenses, income))}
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
        <figcaption><span class="upper">נשאר לך</span><span class="cost">הוצאות</span>${hasLoss ? html`<span class="loss">הפסד</span>` : nothing}</figcaption>
      </figure>`
  }
}

export const barChart = directive(Bars)
