/**
 * Renders a chart of recent values, as small as a word, with the last value highlighted. Show the numbers elsewhere.
 */
import { html, nothing, svg, type TemplateResult } from 'lit-html'

const WIDE = 96
const HIGH = 28

export function trend(
  values: readonly number[],
  kind: 'line' | 'bars' = 'line',
): TemplateResult | typeof nothing {
  // A single value would make `x` divide 0 by 0, and an empty list has no last point.
  if (values.length < 2) return nothing
  const low = kind === 'bars' ? 0 : Math.min(...values)
  // If every value equals `low`, the 1 prevents 0 / 0 in `y`, and all points land at 24.
  const range = Math.max(...values) - low || 1
  // `low` maps to 24 and the maximum to 4, leaving room for the circle's radius of 4. A bar for 0
  // still stands 4 high.
  const y = (value: number) => HIGH - 4 - ((value - low) / range) * (HIGH - 8)
  const x = (index: number) => 5 + (index / (values.length - 1)) * (WIDE - 10)
  const points = values.map((value, index) => [x(index), y(value)] as const)
  const [lastX, lastY] = points.at(-1)!
  return html`
    <svg class=${`trend ${kind}`} viewBox=${`0 0 ${WIDE} ${HIGH}`} aria-hidden="true">
      ${
        kind === 'line'
          ? svg`<path d=${`M${points.join('L')}`} /><circle cx=${lastX} cy=${lastY} r="4" />`
          : points.map(([x, y]) => svg`<path d=${`M${x} ${HIGH}V${y}`} class=${x === lastX ? 'now' : ''} />`)
      }
    </svg>`
}
