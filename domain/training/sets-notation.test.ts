/*
 * Checks the notation in both directions: text to set records, and records back to short text or a
 * summary. The tables hold one input and its expected result per row. Untimed results are compared
 * through `short`, which drops weights and seconds, so separate checks cover the keys of a record
 * and the length of timed sets.
 */
import { expect, test } from 'vitest'
import type { SetRecord } from './sets.ts'
import { formatSetsDisplay, isSetsNotation, parseSetsToArray, setsInShort } from './sets-notation.ts'

/** Short form of sets: "w" marks a warm-up, all others are working sets; "8-12" is a range, "10" means 10 to 10. */
const short = (sets: SetRecord[]) =>
  sets
    .map((set) => {
      const reps = set.reps_min === set.reps_max ? `${set.reps_min}` : `${set.reps_min}-${set.reps_max}`
      return set.set_type === 'warm_up' ? `w${reps}` : reps
    })
    .join(' ')

const DEFAULTS = '10-15 8-12 8-12 8-12'
const repeated = (count: number, set: string) => Array(count).fill(set).join(' ')

/**
 * The order of the parser's attempts decides many rows. Warm-ups are cut off the front first, and
 * the rest is read as count and repetitions, as a bare count, with the count last, or as a list.
 * `0x10` is understood and gives no sets, while `0 חימום` leaves nothing to read and gives the
 * defaults. Counts stop at 12 sets and 5 warm-ups, and 0 repetitions become 10.
 */
const NOTATION: [text: unknown, sets: string][] = [
  // Texts that can't be parsed
  ['', DEFAULTS],
  ['   ', DEFAULTS],
  [null, DEFAULTS],
  ['לפי הרגשה', DEFAULTS],
  ['15/12/10 חימום', DEFAULTS],
  ['0 חימום', DEFAULTS],
  // Count and repetitions
  ['4x8-12', repeated(4, '8-12')],
  ['4×12-20', repeated(4, '12-20')],
  ['4 X 8 בעומס עולה', repeated(4, '8')],
  ['5×20/15/12/10/8', '20 15 12 10 8'],
  ['3x12-15/10-12', '12-15 10-12 10-12'],
  ['3x12-8', repeated(3, '12-8')],
  ['3x0', repeated(3, '10')],
  ['4x8–12', repeated(4, '8-12')],
  ['20x10', repeated(12, '10')],
  ['0x10', ''],
  // Lists without a count
  ['20/15/12/10/8', '20 15 12 10 8'],
  ['12, 10, 8', '12 10 8'],
  ['12-15/10-12', '12-15 10-12'],
  ['12 - 15 · 10 | 8', '12-15 10 8'],
  ['12–15/10–12', '12-15 10-12'],
  ['w12/10/8', 'w12 10 8'],
  ['w 12/10/8', 'w12 10 8'],
  ['12/חימום 10/8', '12 w10 8'],
  ['1/2/3/4/5/6/7/8/9/10/11/12/13', '1 2 3 4 5 6 7 8 9 10 11 12'],
  // Counts without repetitions
  ['5', repeated(5, '8-12')],
  [5, repeated(5, '8-12')],
  ['30', repeated(12, '8-12')],
  ['4 סטים', repeated(4, '8-12')],
  // In words
  ['5 סטים של 3', repeated(5, '3')],
  ['3 סטים, 8 עד 12 חזרות', repeated(3, '8-12')],
  ['סט אחד של 20', '20'],
  ['10-12 חזרות × 3 סטים', repeated(3, '10-12')],
  ['3 sets of 5', repeated(3, '5')],
  ['3×10, מנוחה 60 שניות', repeated(3, '10')],
  ['3x10 superset', repeated(3, '10')],
  // Leading warm-ups
  ['2 חימום + 3x10', 'w12-15 w12-15 10 10 10'],
  ['2 סטי חימום, 3x10', 'w12-15 w12-15 10 10 10'],
  ['חימום x2', 'w12-15 w12-15'],
  ['חימום ×2 · 2x8', 'w12-15 w12-15 8 8'],
  ['חימום 15/12/10', 'w12-15 15 12 10'],
  ['Warm-Up 3x10', 'w12-15 10 10 10'],
  ['8 warmup', repeated(5, 'w12-15')],
  ['חימום ואז לפי הרגשה', `w12-15 ${DEFAULTS}`],
]

test.each(NOTATION)('the notation %j means: %s', (text, sets) => {
  const read = parseSetsToArray(text)
  expect(short(read)).toBe(sets)
  // The keys must match in number and order, so an untimed set with `work_seconds` would fail.
  for (const set of read)
    expect(Object.keys(set)).toEqual(['set_type', 'reps_min', 'reps_max', 'recommended_kg'])
})

test('a list of sets is copied, and missing types are filled in', () => {
  const stored = [{ reps_min: 5 }, { set_type: 'drop_set', reps_min: 8, recommended_kg: 60 }]
  const read = parseSetsToArray(stored)
  // Only the type is filled in: the first set gets no `reps_max`.
  expect(read).toEqual([{ set_type: 'working', reps_min: 5 }, stored[1]])
  expect(read[1]).not.toBe(stored[1])
  // An empty list stays empty, whereas an empty text gives the default sets.
  expect(parseSetsToArray([])).toEqual([])
})

// Formatting drops repeated pieces at the end, and parsing repeats the last piece up to the count.
// So `3×12-15/10-12` becomes three sets and returns unchanged.
test.each(['4×8-12', '5×20/15/12/10/8', '3×12-15/10-12', '1×5'])(
  '%s stays the same when it is parsed and formatted',
  (text) => {
    expect(setsInShort(parseSetsToArray(text))).toBe(text)
  },
)

// A range counts with its upper end, so 30-45 gives 45. Words and 1.5 minutes are turned into
// seconds before the count is read, because repetitions may only contain digits, slashes and
// hyphens. In the last row, the mark before the slash is dropped, and the final one makes both
// pieces seconds.
test.each([
  ['3×45 שניות', [45, 45, 45]],
  ['3x30-45 שנ׳ לכל צד', [45, 45, 45]],
  ['2 סטים של דקה', [60, 60]],
  ['2×1.5 דקות', [90, 90]],
  ['2×2 דקות', [120, 120]],
  ['3 × חצי דקה', [30, 30, 30]],
  ['45 שניות × 2 סטים', [45, 45]],
  ['40 sec', [40]],
  ['2×45″/60″', [45, 60]],
])('%s are timed sets', (text, seconds) => {
  const read = parseSetsToArray(text)
  // An untimed set gives `false` here, which can't equal a number of seconds.
  expect(read.map((set) => set.set_type === 'timed' && set.work_seconds)).toEqual(seconds)
})

// A count followed by words that can't be read isn't enough: three sets to failure give false,
// although the text starts with a number.
test.each([
  ['3×45 שניות', true],
  ['2 חימום', true],
  ['עד כשל', false],
  ['3 סטים עד כשל', false],
  ['', false],
])('"%s" can be read: %s', (text, is) => expect(isSetsNotation(text)).toBe(is))

test('timed sets show their seconds', () => {
  // The second set has no seconds of its own and shows the default of 60.
  expect(setsInShort([{ set_type: 'timed', work_seconds: 45 }, { set_type: 'timed' }])).toBe('2×45″/60″')
  expect(setsInShort([])).toBe('')
})

const timed = { set_type: 'timed' }
const warmUp = { set_type: 'warm_up', reps_min: 12, reps_max: 15 }

// The first counted set speaks for all: 45 seconds followed by two empty sets give three times 45.
// Its lower end is shown before the upper one, so 8 to 12 becomes 8. With two warm-ups and three
// working sets, only the three count.
test.each([
  ['4x8-12', '4x8-12'],
  [4, '4 סטים'],
  [0, ''],
  [null, ''],
  [[], '0 סטים'],
  [[null], 'סט אחד'],
  [[timed, timed], '2×60שנ׳'],
  [[{ ...timed, work_seconds: 45 }, {}, {}], '3×45שנ׳'],
  [[{ reps_min: 8, reps_max: 12 }, {}], '2×8'],
  [[{ reps_max: 12 }, timed], '2×12'],
  [[{ reps: '10' }], '1×10'],
  // Warm-ups only count alone.
  [[warmUp, warmUp, ...Array(3).fill({ reps_min: 6, reps_max: 8 })], '3×6'],
  [[{ ...warmUp, set_type: 'warmup' }, timed], '1×60שנ׳'],
  [[warmUp, warmUp], '2×12'],
])('sets stored as %j are summarised as "%s"', (sets, text) => expect(formatSetsDisplay(sets)).toBe(text))
