/*
 * Checks the words and the counts that sets get in each format a plan may store.
 */
import { expect, test } from 'vitest'
import { setCount, setLabel, setText } from './sets.ts'

const timed = { set_type: 'timed' }

// A weight of 0 is left out, equal limits show one number, a timed set ignores its repetitions,
// and an unknown type is its own label.
test.each([
  [{ set_type: 'warmup', reps_min: 10, reps_max: 10, recommended_kg: 0 }, 'חימום', '10 חז׳'],
  [{ set_type: '', reps_min: 8, reps_max: 12, recommended_kg: 60 }, 'עבודה', '8–12 חז׳ · 60 ק"ג'],
  [{ set_type: 'timed', work_seconds: 45, reps_min: 8 }, 'זמן', '⏱ 45 שנ׳'],
  [{ set_type: 'working', reps: 15 }, 'עבודה', '15 חז׳'],
  [{ set_type: 'cluster' }, 'cluster', ''],
])('%j reads %s %s', (set, label, text) => {
  expect([setLabel(set), setText(set)]).toEqual([label, text])
})

test.each([
  [[{ set_type: 'warm_up' }, timed], 2],
  ['4x8-12', 4],
  ['עד כשל', 0],
  [3, 3],
  [null, 0],
])('sets stored as %j count as %i', (sets, count) => expect(setCount(sets)).toBe(count))
