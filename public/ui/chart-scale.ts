/** Computes the geometry of a line chart: a scale with round steps, a smooth line, and gaps for missing values. */

export interface Scale {
  low: number
  high: number
  /** Round values for the scale's labels, lowest first. */
  steps: number[]
}

/** Returns a scale that covers all values in three to five round steps. */
export function scaleOf(values: readonly (number | null)[]): Scale {
  const known = values.filter((value) => value !== null)
  const least = Math.min(...known)
  const most = Math.max(...known)
  if (!known.length) return { low: 0, high: 1, steps: [] }
  const span = most - least || Math.abs(most) * 0.1 || 1
  const step = roundStep(span / 3)
  const low = Math.floor(least / step) * step
  const high = Math.max(Math.ceil(most / step) * step, low + step)
  const count = Math.round((high - low) / step)
  const steps = Array.from({ length: count + 1 }, (_, index) => tidy(low + index * step))
  return { low: tidy(low), high: tidy(high), steps }
}

/** The height of a band below the plot, and its distance from the plot, as parts of the plot's height. */
const BAND = { height: 0.1, gap: 0.24 }

/**
 * Returns the scale for a further line in the same unit as the leading one. A line that doesn't fit on the leading scale
 * gets a narrow band of its own below the chart: beside the leading scale's labels, its values would be read wrong.
 */
export function secondScale(lead: Scale, values: readonly (number | null)[]): Scale {
  const known = values.filter((value) => value !== null)
  const least = Math.min(...known)
  const most = Math.max(...known)
  if (!known.length || (least >= lead.low && most <= lead.high)) return lead
  const span = (most - least || 1) / BAND.height
  const low = most + span * BAND.gap
  return { low, high: low + span, steps: [] }
}

/** Rounds up to 1, 2, 2.5 or 5 times a power of ten. */
function roundStep(rough: number): number {
  const power = 10 ** Math.floor(Math.log10(rough))
  return power * ([1, 2, 2.5, 5].find((step) => step * power >= rough * 0.999) ?? 10)
}

const tidy = (value: number) => Number(value.toPrecision(12))

export type Point = readonly [x: number, y: number]

/** Splits a series at its gaps, into points on a 100 × 100 square. `across` connects the line over gaps. */
export function runsOf(values: readonly (number | null)[], scale: Scale, across = false): Point[][] {
  const runs: Point[][] = [[]]
  values.forEach((value, index) => {
    if (value !== null) runs.at(-1)!.push([xOf(index, values.length), yOf(value, scale)])
    else if (!across) runs.push([])
  })
  return runs.filter((run) => run.length)
}

export const xOf = (index: number, count: number): number => (count < 2 ? 50 : (index / (count - 1)) * 100)
/** Returns the distance from the top of the plot. */
export const yOf = (value: number, { low, high }: Scale): number => 100 - ((value - low) / (high - low)) * 100

/** Tells whether a line passes through a rectangle. Takes it as straight between its points. */
export function passes(
  run: readonly Point[],
  [left, right]: readonly [number, number],
  [top, bottom]: readonly [number, number],
): boolean {
  return run.some(([toX, toY], index) => {
    const [fromX, fromY] = run[index - 1] ?? [toX, toY]
    if (toX < left || fromX > right) return false
    const heightAt = (x: number) => fromY + ((toY - fromY) * (x - fromX)) / (toX - fromX || 1)
    const ends = [heightAt(Math.max(left, fromX)), heightAt(Math.min(right, toX))]
    return Math.min(...ends) < bottom && Math.max(...ends) > top
  })
}

/** Returns the SVG path of a smooth line. It never goes above or below its points: a curve must not invent a record. */
export function curve(points: readonly Point[]): string {
  const slopes = points.slice(1).map(([x, y], index) => (y - points[index]![1]) / (x - points[index]![0]))
  const leanings = points.map((_, index) => {
    const before = slopes[index - 1]
    const after = slopes[index]
    if (before === undefined || after === undefined) return before ?? after ?? 0
    return before * after <= 0 ? 0 : (2 * before * after) / (before + after)
  })
  return points
    .map(([x, y], index) => {
      if (!index) return `M${x} ${round(y)}`
      const [fromX, fromY] = points[index - 1]!
      const third = (x - fromX) / 3
      const pull = [
        fromX + third,
        fromY + leanings[index - 1]! * third,
        x - third,
        y - leanings[index]! * third,
      ]
      return `C${pull.map(round).join(' ')} ${round(x)} ${round(y)}`
    })
    .join('')
}

const round = (value: number) => Math.round(value * 100) / 100
