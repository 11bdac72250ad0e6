/*
 * Checks which combinations of techniques in a day give warnings, and their order.
 */
import { expect, test } from 'vitest'
import { techniqueWarnings } from './techniques.ts'

// The first case stays at the limit of two: `none` and undefined don't count, and the repeated
// `drop_set` counts once.
test.each([
  ['', ['none', undefined, 'drop_set', 'drop_set', 'myo_reps'], []],
  ['', ['vireziro', 'rozodu', 'rest_pause'], ['יותר מ-2', 'לא לשלב']],
  ['גב', ['rest_pause', 'drop_set'], ['שילוב רסט-פאוז']],
  ['כתפיים', ['rest_pause', 'drop_set'], []],
])('a day for %j with %j gives the warnings %j', (muscle, techniques, warnings) => {
  const day = { muscles: [muscle], exercises: techniques.map((technique) => ({ technique })) }
  const given = techniqueWarnings(day)
  expect(given).toHaveLength(warnings.length)
  warnings.forEach((start, i) => {
    expect(given[i]).toContain(start)
  })
})
