import { expect, test } from 'vitest'
import { daysOfMonth, leagueRows, type MonthRows, monthOf } from './league.ts'

/** One member's month: workout days with volume, days with a meal, check-ins, data of notices, and steps by day. */
interface Month {
  trained?: [day: number, volume?: number | null][]
  ate?: number[]
  checkins?: number
  records?: unknown[]
  steps?: (number | null)[]
}

const dateOf = (day: number) => `2026-12-${String(day).padStart(2, '0')}`

function leagueOf(team: Record<string, Month>) {
  const rows = <Row>(of: (month: Month) => readonly Row[]) =>
    Object.entries(team).flatMap(([name, month]) =>
      of(month).map((row) => ({ client_email: `${name}@example.test`, ...row })),
    )
  const logged = {
    workouts: rows(({ trained = [] }) =>
      trained.map(([day, total_volume = null]) => ({ log_date: dateOf(day), total_volume })),
    ),
    meals: rows(({ ate = [] }) => ate.map((day) => ({ log_date: dateOf(day) }))),
    checkins: rows(({ checkins = 0 }) => Array.from({ length: checkins }, () => ({}))),
    notices: rows(({ records = [] }) => records.map((data) => ({ data }))),
    steps: rows(({ steps = [] }) => steps.map((steps) => ({ steps }))),
  } satisfies MonthRows
  const members = Object.keys(team).map((name) => ({ email: `${name}@example.test`, name: null }))
  return leagueRows(members, logged)
}

test('a month earns points and medals', () => {
  const prs = (count: number) => ({ prs: Array.from({ length: count }, () => ({})) })
  const cases: [month: Month, points: number, told: object][] = [
    [{}, 0, { medal: null, titles: [], volume: 0 }],
    [{ trained: [[1], [2], [3], [20]] }, 55, { workouts: 4, streak: 3 }],
    [{ trained: [[9], [9]] }, 25, { workouts: 2, streak: 1 }],
    [{ ate: [4, 4, 4, 5] }, 10, { nutriDays: 2 }],
    [{ checkins: 2 }, 30, { checkins: 2 }],
    [{ records: [prs(2), prs(1), prs(0), { kind: 'new_lead' }, null, { prs: 7 }] }, 60, { prs: 3 }],
    [{ steps: [999] }, 0, { steps: 999 }],
    [{ steps: [999, 999, null] }, 1, { steps: 1998 }],
    [{ checkins: 6, steps: [9999] }, 99, { medal: null }],
    [{ checkins: 6, steps: [10_000] }, 100, { medal: 'bronze' }],
    [{ records: [prs(12)], steps: [10_000] }, 250, { medal: 'silver' }],
    [{ records: [prs(25)] }, 500, { medal: 'gold' }],
    [
      {
        trained: [
          [1, 1200.4],
          [3, 800.2],
          [5, Number.NaN],
        ],
      },
      35,
      { volume: 2001 },
    ],
  ]
  for (const [month, points, told] of cases)
    expect([month, leagueOf({ dana: month })[0]]).toEqual([
      month,
      expect.objectContaining({ points, ...told }),
    ])
})

test('each title goes to the highest value above its minimum, and on a tie to the member with more points', () => {
  const titles = (team: Record<string, Month>) =>
    leagueOf(team).map(({ name, titles }) => `${name}: ${titles.join(', ')}`)
  expect(
    titles({
      idle: { steps: [900] },
      walker: { steps: [10_000] },
      eater: { ate: [1, 2, 3, 4, 5], steps: [9000] },
      second: {
        trained: [
          [1, 90],
          [2, 90],
          [3, 90],
        ],
      },
      first: { trained: [[1, 50], [2, 50], [3, 50], [9]] },
    }),
  ).toEqual([
    'first: 🥇 אלוף/ת החודש, 🔥 רצף ברזל',
    'second: 🏋️ מפלצת נפח',
    'eater: 🥗 מלך/מלכת העקביות',
    'walker: 🚶 מלך/מלכת הצעדים',
    'idle: ',
  ])
  expect(titles({ b: {}, a: { steps: [999] } })).toEqual(['b: ', 'a: '])
  expect(titles({ a: { trained: [[1], [2]], ate: [1, 2, 3, 4], steps: [9999] } })).toEqual([
    'a: 🥇 אלוף/ת החודש',
  ])
})

test('an invalid month is replaced by the current one in UTC', () => {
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
  expect(daysOfMonth('2026-12')).toEqual({ from: '2026-12-01', until: '2027-01-01' })
  expect(daysOfMonth('2026-09')).toEqual({ from: '2026-09-01', until: '2026-10-01' })
})
