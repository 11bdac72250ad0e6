/** Days copied on one trainee's card and pasted on the same or another's. */
import type { Day } from './plan.ts'

const COPY = ' (עותק)'

export const pastedDay = (copied: Day): Day => ({ ...structuredClone(copied), day: copied.day + COPY })

/** A pasted plan joins the current days; a day whose title is taken says that it is a copy. */
export function pastedPlan(current: readonly Day[], copied: readonly Day[]): Day[] {
  const taken = new Set(current.map((day) => day.day))
  const pasted = copied.map((day) => (taken.has(day.day) ? pastedDay(day) : structuredClone(day)))
  return [...current, ...pasted]
}
