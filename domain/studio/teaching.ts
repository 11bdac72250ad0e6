/** The hours that each coach of a studio teaches in a month. */
import { addMonths } from '../calendar.ts'
import { studioDay, studioMoment } from './week.ts'

/** Returns the current month in Israel. `to` is exclusive. */
export function monthSpan(now = new Date()): { from: string; to: string } {
  const first = `${studioDay(now).slice(0, 7)}-01`
  return { from: studioMoment(first).toISOString(), to: studioMoment(addMonths(first, 1)).toISOString() }
}

interface Taught {
  coach_email: string | null
  slot_start: string
  slot_end: string | null
}

const HOUR = 3_600_000

/** Sums the hours by coach, rounded to one decimal. A class without an end time counts as one hour. */
export function hoursTaught(classes: readonly Taught[]): Map<string, number> {
  const sums = new Map<string, number>()
  for (const { coach_email: coach, slot_start, slot_end } of classes) {
    if (!coach) continue
    const hours = slot_end ? (Date.parse(slot_end) - Date.parse(slot_start)) / HOUR : 1
    sums.set(coach, (sums.get(coach) ?? 0) + hours)
  }
  return new Map([...sums].map(([coach, hours]) => [coach, Math.round(hours * 10) / 10]))
}
