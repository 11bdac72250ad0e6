/*
 * Pins down which text a volume or a change in volume gets, with tables of cases on both sides of
 * each limit they test. Results of `comparedWith` go straight into `motivation`, as in the report,
 * so the two are tested together.
 */
import { expect, test } from 'vitest'
import { comparedWith, motivation, volumeMilestone } from './words.ts'

// A milestone starts at its own limit: 399 still gets the first one, 400 the next. Above the last
// limit, the last one stays.
test.each([
  [0, '🌱'],
  [399, '🌱'],
  [400, '🐄'],
  [40_000, '🐋'],
  [90_000, '🐋'],
])('a volume of %i kg is compared to %s', (volume, emoji) => {
  expect(volumeMilestone(volume).emoji).toBe(emoji)
})

// 1004 after 1000 is 0.4 percent, which rounds to 0 but still counts as up. From 10 percent, the
// line comes from the `big` list.
test.each([
  [1000, 1100, 'up', 10, 'אלוף אמיתי! 🏆'],
  [1000, 1090, 'up', 9, 'אתה בדרך הנכונה 👏'],
  [1000, 1004, 'up', 0, 'אתה בדרך הנכונה 👏'],
  [1000, 1000, 'same', 0, 'יציבות זו כוח — שמור על הקצב'],
  [1000, 500, 'down', 50, 'יום פחות? קורה לאלופים 💪 הבא שלך'],
  [0, 500, 'first', 0, 'התחלה מצוינת! מכאן רק עולים 🚀'],
  [1000, 0, null, 0, ''], // the sets were ticked off without numbers
  [0, 0, null, 0, ''], // also last time: this isn't the first workout
] as const)('after %i kg, %i kg count as %s by %i percent', (previous, volume, trend, trendPercent, line) => {
  const change = comparedWith([previous, volume])
  expect(change).toEqual({ trend, trendPercent })
  // A chance of 0 picks the first line of each list.
  expect(motivation(change, 0)).toBe(line)
})

test('nothing is said about workouts that have nothing to compare', () => {
  expect(comparedWith(null)).toEqual({ trend: null, trendPercent: 0 })
})
