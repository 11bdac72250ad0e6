import { expect, test } from 'vitest'
import { changedSet, coachSetLabel, computeSetNumbers, repsSet } from './sets.ts'

const sets = (...types: string[]) => types.map((set_type) => ({ set_type }))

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

test('a typed field becomes a number, with a comma for the point and nothing for 0', () => {
  const set = repsSet(8, 12)
  expect(changedSet(set, 'recommended_kg', '72,5').recommended_kg).toBe(72.5)
  expect(changedSet(set, 'reps_min', '').reps_min).toBe(0)
  expect(changedSet(set, 'recommended_kg', '-5').recommended_kg).toBe(0)
})

test('a set that becomes timed gets a minute, unless it has a time', () => {
  const timed = changedSet(repsSet(8, 12), 'set_type', 'timed')
  expect(timed.work_seconds).toBe(60)
  const longer = { ...changedSet(timed, 'set_type', 'working'), work_seconds: 90 }
  expect(changedSet(longer, 'set_type', 'timed').work_seconds).toBe(90)
})
