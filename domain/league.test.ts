/*
 * Checks the league of a team from the sums of one month: points, medals, titles, order of rows
 * and the limits of months. Members are described by only what they logged, and `leagueOf`
 * completes them to the sums that `leagueRows` expects.
 */
import { expect, test } from 'vitest'
import { daysOfMonth, leagueRows, type MonthSums, monthOf } from './league.ts'

const dateOf = (day: number) => `2026-12-${String(day).padStart(2, '0')}`

/** One member's month. `trained` holds days of December. */
type Month = Partial<Omit<MonthSums, 'email' | 'trained'>> & { trained?: number[] }

const nothing = { workouts: 0, volume: 0, nutri_days: 0, checkins: 0, prs: 0, steps: 0 }

/**
 * `workouts` defaults to the number of days trained, but a month may override it, as with two
 * workouts on one day. Names are null, so rows show a name made from the address.
 */
const leagueOf = (team: Record<string, Month>) =>
  leagueRows(
    Object.keys(team).map((name) => ({ email: `${name}@example.test`, name: null })),
    Object.entries(team).map(([name, { trained = [], ...month }]) => ({
      ...nothing,
      workouts: trained.length,
      ...month,
      email: `${name}@example.test`,
      trained: trained.map(dateOf),
    })),
  )

test('a month earns points and medals', () => {
  // Four workouts on days 20, 3, 1 and 2 give 40 points, and the streak of 3 adds 15, whatever the
  // order of the dates. Steps count in full thousands: 6 check-ins and 9,999 steps make 90 + 9 =
  // 99, one short of bronze.
  const cases: [month: Month, points: number, told: object][] = [
    [{}, 0, { medal: null, titles: [], volume: 0 }],
    [{ trained: [20, 3, 1, 2] }, 55, { workouts: 4, streak: 3 }],
    [{ trained: [9], workouts: 2 }, 25, { workouts: 2, streak: 1 }],
    [{ nutri_days: 2 }, 10, { nutriDays: 2 }],
    [{ checkins: 2 }, 30, { checkins: 2 }],
    [{ prs: 3 }, 60, { prs: 3 }],
    [{ steps: 999 }, 0, { steps: 999 }],
    [{ steps: 1998 }, 1, { steps: 1998 }],
    [{ checkins: 6, steps: 9999 }, 99, { medal: null }],
    [{ checkins: 6, steps: 10_000 }, 100, { medal: 'bronze' }],
    [{ prs: 12, steps: 10_000 }, 250, { medal: 'silver' }],
    [{ prs: 25 }, 500, { medal: 'gold' }],
    [{ trained: [1, 3, 5], volume: 2000.6 }, 35, { volume: 2001 }],
  ]
  // The month stands on both sides so that a failure shows which case it was.
  for (const [month, points, told] of cases)
    expect([month, leagueOf({ dana: month })[0]]).toEqual([
      month,
      expect.objectContaining({ points, ...told }),
    ])
})

test('each title goes to the highest value above its minimum, and on a tie to the member with more points', () => {
  const titles = (team: Record<string, Month>) =>
    leagueOf(team).map(({ name, titles }) => `${name}: ${titles.join(', ')}`)
  // `first` has 40 + 15 = 55 points and `second` 30 + 15 = 45. Their streaks are equal, so the
  // title goes to `first`, whose row comes earlier after sorting.
  expect(
    titles({
      idle: { steps: 900 },
      walker: { steps: 10_000 },
      eater: { nutri_days: 5, steps: 9000 },
      second: { trained: [1, 2, 3], volume: 270 },
      first: { trained: [1, 2, 3, 9], volume: 150 },
    }),
  ).toEqual([
    'first: 🥇 אלוף/ת החודש, 🔥 רצף ברזל',
    'second: 🏋️ מפלצת נפח',
    'eater: 🥗 מלך/מלכת העקביות',
    'walker: 🚶 מלך/מלכת הצעדים',
    'idle: ',
  ])
  // Members with 0 points can't win titles, and equal points keep the order in which the members
  // were given.
  expect(titles({ b: {}, a: { steps: 999 } })).toEqual(['b: ', 'a: '])
  // A streak of 2, 4 days of nutrition and 9,999 steps each miss their minimum by one, so even the
  // only member gets just the title for points.
  expect(titles({ a: { trained: [1, 2], nutri_days: 4, steps: 9999 } })).toEqual(['a: 🥇 אלוף/ת החודש'])
})

test('an invalid month is replaced by the current one in UTC', () => {
  // In UTC this is still 23:00 on 31 December 2026, so the fallback is December and not January.
  const now = new Date('2027-01-01T01:00:00+02:00')
  for (const asked of [
    undefined,
    '',
    202611,
    '2026-13',
    '2026-00',
    '0000-05',
    '2026-1',
    '2026-11-01',
    ' 2026-11',
  ])
    expect([asked, monthOf(asked, now)]).toEqual([asked, '2026-12'])
  expect(monthOf('2026-11', now)).toBe('2026-11')
  // `until` is the first day after the month, so December has to move on to the next year.
  expect(daysOfMonth('2026-12')).toEqual({ from: '2026-12-01', until: '2027-01-01' })
  expect(daysOfMonth('2026-09')).toEqual({ from: '2026-09-01', until: '2026-10-01' })
})
