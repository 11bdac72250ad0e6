/*
 * Checks that a peak week's amounts replace the daily targets on their own day alone, and that
 * excessive water or salt is named.
 */
import { expect, test } from 'vitest'
import { dangerIn, peakDayOn, peakTargets } from './peak-week.ts'

/**
 * These macros give 4×123 + 4×131 + 9×50 = 1466, not 1541, so calories recomputed without need
 * would show up.
 */
const daily = { calories: 1541, protein: 123, carbs: 131, fat: 50 }
/**
 * The entry stands at index 1, 2026-12-26; 2027-01-01 is index 7, just past the week.
 */
const row = (day: object) => ({ peak_week_start: '2026-12-25', stage_date: '2026-12-31', days: [{}, day] })

test.each([
  [
    { protein_g: '130', carbs_g: '280', fat_g: '25' },
    { calories: 1865, protein: 130, carbs: 280, fat: 25 },
  ],
  [
    { protein_g: '150', carbs_g: '0', fat_g: '' },
    { calories: 1050, protein: 150, carbs: 0, fat: 50 },
  ],
  [{ menu: 'אורז', water_l: '5' }, daily],
])('on its day, the entry %j gives the targets %j', (entry, targets) => {
  const on = (date: string) => peakTargets(daily, peakDayOn(date, row(entry))?.day)
  expect([on('2026-12-26'), on('2027-01-01')]).toEqual([targets, daily])
})

test.each([
  [{ water_l: '50' }, 'עד 10 ליטר מים ביום'],
  [{ water_l: '8', sodium_mg: '30,000' }, 'עד 10,000 מ״ג מלח ביום'],
  [{ water_l: '8', sodium_mg: '3000' }, undefined],
])('%j is refused with %j', (day, danger) => {
  expect(dangerIn(day)).toBe(danger)
})
