/*
 * Checks how stored sets and day titles reach the editor and return to storage. Sets are mostly
 * compared in a short form with only their ranges of repetitions. Titles make the round trip
 * through `toEditorDays` and `toStoredDays`, in some cases with an edit or a paste in between.
 */
import { expect, test } from 'vitest'
import { type Day, dayTitle } from '../../../domain/training/plan.ts'
import { parseSetsToArray, pasteDays, toEditorDays, toStoredDays } from './stored-days.ts'

const inShort = (spec: unknown) =>
  parseSetsToArray(spec)
    .map(({ reps_min, reps_max }) => `${reps_min}-${reps_max}`)
    .join(' ')
const defaultSets = '10-15 8-12 8-12 8-12'

// In "5x12/10" the list is shorter than the count, so sets three to five repeat the last number,
// 10. A listed 0 becomes 10, and counts above 10 are cut to 10. "3 x 10" fails the pattern because
// of its spaces, and gets the four default sets.
test.each([
  ['4×12-20', '12-20 12-20 12-20 12-20'],
  ['5×20/15/12/10/8', '20-20 15-15 12-12 10-10 8-8'],
  ['5x12/10', '12-12 10-10 10-10 10-10 10-10'],
  ['3X10', '10-10 10-10 10-10'],
  ['3x0', '10-10 10-10 10-10'],
  ['2', '8-12 8-12'],
  ['12', Array(10).fill('8-12').join(' ')],
  ['15×10', Array(10).fill('10-10').join(' ')],
  ['0', ''],
  ['0x10', ''],
  ['4x8-12 RPE 8', '8-12 8-12 8-12 8-12'],
  ['3 x 10', defaultSets],
  ['abc', defaultSets],
  ['', defaultSets],
  [undefined, defaultSets],
])('sets written as %s', (text, sets) => {
  expect(inShort(text)).toBe(sets)
  for (const set of parseSetsToArray(text)) expect(set).not.toHaveProperty('set_type')
})

test('times and sets in words are read as on the coaches’ pages', () => {
  expect(parseSetsToArray('2×45 שניות')).toMatchObject(Array(2).fill({ set_type: 'timed', work_seconds: 45 }))
  expect(inShort('2 סטים של 3')).toBe('3-3 3-3')
  expect(inShort('3 סטים עד כשל')).toBe(defaultSets)
})

test('a changed title is stored as `name`, which takes precedence over `day`, and an unchanged one stays as it was', () => {
  const days = toEditorDays([{ day: 'יום א׳' }, { day: 'ישן', name: 'חדש' }, { day: 'גב' }])
  expect(days.map(({ day }) => day)).toEqual(['יום א׳', 'חדש', 'גב'])
  // The spread keeps the stored title, which is under a symbol key. The JSON round trip drops a
  // `name` that is undefined, as in the database; otherwise the check for a missing `name` below
  // would fail.
  const written = JSON.parse(
    JSON.stringify(toStoredDays([...days.slice(0, 2), { ...days[2]!, day: 'גב וכתפיים' }])),
  )
  expect(written).toMatchObject([
    { day: 'יום א׳' },
    { day: 'ישן', name: 'חדש' },
    { day: 'גב', name: 'גב וכתפיים' },
  ])
  expect(written[0]).not.toHaveProperty('name')
  expect(written.map(dayTitle)).toEqual(['יום א׳', 'חדש', 'גב וכתפיים'])
})

test('pasted days are marked as copies in both titles, and a new day has only a name', () => {
  const [day] = toEditorDays([{ day: 'ישן', name: 'רגליים' }]) as [Day]
  expect(toStoredDays(pasteDays([day]))).toMatchObject([{ day: 'רגליים (עותק)', name: 'רגליים (עותק)' }])
  // A day that never came from storage has no stored title to restore, so `day` isn't written.
  expect(toStoredDays([{ day: 'חזה', muscles: [], exercises: [] }])).toEqual([
    { name: 'חזה', muscles: [], exercises: [] },
  ])
})
