/*
 * Builds days from numbers of ticks, then checks their share in percent and the tone for it.
 */
import { expect, test } from 'vitest'
import { adherence, adherenceTone, type HabitDay } from './habits.ts'

/**
 * Ticks habits in a fixed order, so `day(2)` has water and nutrition only.
 */
const day = (kept: number): HabitDay => ({
  water: kept > 0,
  nutrition: kept > 1,
  sleep: kept > 2,
  activity: kept > 3,
})

// 14 of 20 ticks is exactly 70, the least that is still good. 3 of 8 is 37.5, which rounds up to
// 38.
test.each([
  { reported: [4, 2], percent: 75, tone: 'good' },
  { reported: [4, 2, 2, 2, 4], percent: 70, tone: 'good' },
  { reported: [1, 2], percent: 38, tone: 'bad' },
  { reported: [2, 1, 2], percent: 42, tone: 'warn' },
  { reported: [0], percent: 0, tone: 'bad' },
])('days with $reported ticks give $percent%', ({ reported, percent, tone }) => {
  expect(adherence(reported.map(day))).toBe(percent)
  expect(adherenceTone(percent)).toBe(tone)
})

test('without reported days the adherence is unknown, not 0', () => {
  expect(adherence([])).toBeNull()
})
