/**
 * Dates and times for end-to-end tests, which must pass on any day, late in the evening, and when the clocks change.
 * Node and the pages both use Israel's time zone.
 */
import type { Page, TestInfo } from '@playwright/test'
import { addDays, currentDay } from '../domain/calendar.ts'

/** `at(1, '10:00')` is ten o'clock tomorrow. */
export const at = (days: number, time: string): Date => new Date(`${addDays(currentDay(), days)}T${time}`)

/** Returns a time earlier today. Shortly after midnight that is midnight itself, never yesterday. */
export const minutesAgo = (minutes: number): Date =>
  new Date(Math.max(Date.now() - minutes * 60_000, at(0, '00:00').getTime()))

/** Waits for the new day if a test would still be running at midnight, because its "today" would change on the way. */
export async function waitOutMidnight(test: TestInfo): Promise<void> {
  const left = at(1, '00:00').getTime() - Date.now()
  if (left > 120_000) return
  test.setTimeout(test.timeout + left)
  await new Promise((done) => setTimeout(done, left))
}

/** Leaves a page open until the same time tomorrow, which is 23 or 25 hours away when the clocks change. */
export async function stayOpenOvernight(page: Page): Promise<void> {
  const evening = await page.evaluate(() => Date.now())
  const next = new Date(evening)
  next.setDate(next.getDate() + 1)
  await page.clock.fastForward(next.getTime() - evening)
}
