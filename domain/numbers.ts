/** Formats numbers and counts as people in Israel write them. */
import { onFirstUse } from './on-first-use.ts'

const grouped = onFirstUse(() => new Intl.NumberFormat('he-IL', { maximumFractionDigits: 2 }))

/** 6812 → "6,812". At most two decimals, or exactly `decimals` of them. */
export function number(value: number, decimals?: number): string {
  if (decimals !== undefined)
    return value.toLocaleString('he-IL', { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
  // Most numbers are small. For them, skip creating the formatter: on a phone it takes as long as rendering half a
  // screen.
  return Number.isInteger(value) && value >= 0 && value < 1000 ? String(value) : grouped().format(value)
}

/** "יום אחד", "3 ימים". */
export const counted = (count: number, one: string, many: string): string =>
  count === 1 ? one : `${number(count)} ${many}`
