/**
 * Days and hours for roads, which pass on any day, late in the evening and when the clocks change. Node and the pages
 * both run in Israel's time zone.
 */
import type { Page } from '@playwright/test'
import { addDays, todayStr } from '../domain/calendar.ts'

/** `at(1, '10:00')` is ten o'clock tomorrow. */
export const at = (days: number, time: string): Date => new Date(`${addDays(todayStr(), days)}T${time}`)

/** Just after midnight this is the midnight, not yesterday. */
export const minutesAgo = (minutes: number): Date =>
  new Date(Math.max(Date.now() - minutes * 60_000, at(0, '00:00').getTime()))

/** Leaves a page open until the same hour of the next day, which is 23 or 25 hours away when the clocks change. */
export async function stayOpenOvernight(page: Page): Promise<void> {
  const evening = await page.evaluate(() => Date.now())
  const next = new Date(evening)
  next.setDate(next.getDate() + 1)
  await page.clock.fastForward(next.getTime() - evening)
}
