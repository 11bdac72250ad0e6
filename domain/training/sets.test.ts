/*
 * Checks how sets are numbered and how edits change a set's numbers and type. The tests build bare
 * sets that hold only a type, or start from `repsSet`, and compare what the functions return.
 */
import { expect, test } from 'vitest'
import { coachSetLabel, computeSetNumbers, repsSet, withNumber, withType } from './sets.ts'

const sets = (...types: string[]) => types.map((set_type) => ({ set_type }))

// A drop set before any main set counts from 0, hence 0.5. After five drops the tenths reach 10,
// so the sixth gets 1 + 10 / 10 = 2, the same number as the working set after it.
test.each([
  [
    ['working', 'drop', 'drop', 'working', 'drop'],
    ['1', '1.5', '1.6', '2', '2.5'],
  ],
  [
    ['drop', 'working'],
    ['0.5', '1'],
  ],
  [
    ['warmup', 'drop_set', 'failure', 'timed'],
    ['1', '1.5', '2', '3'],
  ],
  [
    ['working', ...Array(6).fill('drop'), 'working'],
    ['1', '1.5', '1.6', '1.7', '1.8', '1.9', '2', '2'],
  ],
])('drop sets are numbered after the set before them: %j', (types, labels) => {
  const list = sets(...types)
  expect(list.map((_, i) => coachSetLabel(list, i))).toEqual(labels)
  expect(computeSetNumbers(list)).toEqual(labels.map(Number))
})

test('an emptied number is 0, and numbers are never negative', () => {
  const set = repsSet(8, 12)
  expect([72.5, null, -5].map((typed) => withNumber(set, 'recommended_kg', typed).recommended_kg)).toEqual([
    72.5, 0, 0,
  ])
  // 10.5 rounds up to 11, because only `recommended_kg` keeps decimals.
  expect([10.5, null].map((typed) => withNumber(set, 'reps_max', typed).reps_max)).toEqual([11, 0])
})

test('a set that becomes timed lasts a minute, unless it already has a time', () => {
  const timed = withType(repsSet(8, 12), 'timed')
  expect(timed.work_seconds).toBe(60)
  const longer = { ...withType(timed, 'working'), work_seconds: 90 }
  expect(withType(longer, 'timed').work_seconds).toBe(90)
})
