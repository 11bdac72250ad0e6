/*
 * Checks week counting, deload states and the sets a light week keeps. Fixed days sit on both
 * sides of each edge, so no result depends on the current date. Some spans cross the clock change,
 * where a day lasts 23 hours.
 */
import { expect, test } from 'vitest'
import { currentWeek, cycleStart, deloadCutSets, deloadState, weekSince } from './cycle-weeks.ts'

// Israel's clocks changed on 27 March 2026.

test('a cycle starts on the coach’s date, else with the first coaching period, else with the oldest log', () => {
  const logs = [{ log_date: '2026-03-20' }, { log_date: '2026-03-01' }]
  const coaching_start = '2026-02-01'
  const row = { training_cycle_start: null, coached_since: null, coaching_start: null }
  expect(cycleStart({ ...row, training_cycle_start: '2026-03-08', coaching_start }, logs)).toBe('2026-03-08')
  expect(cycleStart({ ...row, coaching_start }, logs)).toBe(coaching_start)
  expect(cycleStart({ ...row, coached_since: '2025-11-01', coaching_start }, logs)).toBe('2025-11-01')
  expect(cycleStart(row, logs)).toBe('2026-03-01')
  expect(cycleStart(row, [])).toBeUndefined()
})

// Rounding goes down, not towards zero: one day before the start is -1/7, so index -1, and the
// shown week stays at 1.
test.each([
  ['2026-03-22', '2026-03-28', 0, 1],
  ['2026-03-22', '2026-03-29', 1, 2],
  ['2026-03-22', '2026-03-21', -1, 1],
  ['2026-03-22', '2026-03-01', -3, 1],
])('from %s to %s the week index is %i, shown as %i', (start, day, index, shown) => {
  expect(weekSince(start, day)).toBe(index)
  expect(currentWeek(start, day)).toBe(shown)
})

// 25 April is day 34, so index 4, the last factor. Day 35 gives index 5, which has no factor and
// ends the deload.
test.each([
  ['2026-03-22', '2026-03-28', [0, 76, true]],
  ['2026-03-22', '2026-03-29', [1, 85, false]],
  ['2026-03-22', '2026-04-25', [4, 100, false]],
  ['2026-03-22', '2026-04-26', undefined],
  ['2026-03-22', '2026-03-21', undefined],
  ['soon', '2026-03-28', undefined],
  [null, '2026-03-28', undefined],
])('a deload that started on %s has on %s the state %j', (start_date, today, state) => {
  const deload = deloadState({ start_date }, today)
  expect(deload ? [deload.week, deload.pct, deload.cutSets] : undefined).toEqual(state)
})

// Five working sets keep 2, three keep round(1.2) = 1, and one keeps 1 although 0.4 rounds to 0.
// Warm-ups move to the front, and don't count towards the 40 %.
test.each([
  ['wwwww', 'ww'],
  ['wwww', 'ww'],
  ['www', 'w'],
  ['w', 'w'],
  ['wwwwwwwwww', 'wwww'],
  ['uwuwwfd', 'uuww'],
  ['uu', 'uu'],
])('the light week cuts the sets %s to %s', (before, after) => {
  const types: Record<string, string> = { u: 'warmup', w: 'working', f: 'failure', d: 'drop' }
  const sets = [...before].map((letter) => ({ letter, set_type: types[letter]! }))
  expect(deloadCutSets(sets).map(({ letter }) => letter)).toEqual([...after])
})
