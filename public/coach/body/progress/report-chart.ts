/** Calculates the report's weight chart, in SVG units. */
import { atNoon } from '../../../../domain/calendar.ts'

export const WIDE = 640
export const HIGH = 140
export const MARGIN = 28
const TOP = 14

/** Returns the points, spaced by time, and three grid lines (`steps`). `rows`: at least two, oldest first. */
export function curveOf(rows: readonly { date: string; weight: number }[]) {
  const weights = rows.map(({ weight }) => weight)
  const low = Math.floor(Math.min(...weights)) - 0.5
  const high = Math.ceil(Math.max(...weights)) + 0.5
  const times = rows.map(({ date }) => atNoon(date).getTime())
  const first = times[0]!
  const span = Math.max(1, times.at(-1)! - first)
  const y = (weight: number) => TOP + ((high - weight) * (HIGH - MARGIN)) / (high - low)
  return {
    points: rows.map(({ weight }, index) => ({
      x: MARGIN + ((times[index]! - first) * (WIDE - 2 * MARGIN)) / span,
      y: y(weight),
    })),
    steps: [high, (high + low) / 2, low].map((weight) => ({ y: y(weight), weight })),
  }
}
