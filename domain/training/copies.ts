/** Copying days of a training plan and pasting them into the same or another trainee's plan. */
import type { Day } from './plan.ts'

const COPY = ' (עותק)'

export const pastedDay = (copied: Day): Day => ({ ...structuredClone(copied), day: copied.day + COPY })

/** Adds the copied days after the current ones. Marks a day as a copy if its title is already taken. */
export function pastedPlan(current: readonly Day[], copied: readonly Day[]): Day[] {
  const taken = new Set(current.map((day) => day.day))
  const pasted = copied.map((day) => (taken.has(day.day) ? pastedDay(day) : structuredClone(day)))
  return [...current, ...pasted]
}
