/** The monthly league of a coach's team: what a month of training, eating and walking is worth. */
import { shownName } from './address.ts'
import { addDays } from './calendar.ts'

export type Medal = 'gold' | 'silver' | 'bronze'

export interface LeagueRow {
  email: string
  name: string
  points: number
  workouts: number
  nutriDays: number
  checkins: number
  prs: number
  streak: number
  steps: number
  /** Kilograms. It earns a title and no points. */
  volume: number
  titles: string[]
  medal: Medal | null
}

/** Highest points first. */
export interface LeagueSummary {
  /** "2026-12". */
  month: string
  rows: LeagueRow[]
  /** The caller's address. */
  me: string
  /** Absent when the league has no members. */
  coach?: string
}

/** What the members logged in the month. */
export interface MonthRows {
  workouts: readonly { client_email: string; log_date: string; total_volume: number | null }[]
  meals: readonly { client_email: string; log_date: string }[]
  checkins: readonly { client_email: string }[]
  notices: readonly { client_email: string | null; data: unknown }[]
  steps: readonly { client_email: string; steps: number | null }[]
}

/** The month that was asked for, else the present one by the UTC clock. */
export const monthOf = (asked: unknown, now = new Date()): string =>
  typeof asked === 'string' && /^(?!0000)\d{4}-(0[1-9]|1[0-2])$/.test(asked)
    ? asked
    : now.toISOString().slice(0, 7)

/** Its first day, and the first one after it. */
export function daysOfMonth(month: string): { from: string; until: string } {
  const [year, number] = month.split('-').map(Number) as [number, number]
  const next = number === 12 ? `${year + 1}-01` : `${year}-${String(number + 1).padStart(2, '0')}`
  return { from: `${month}-01`, until: `${next.padStart(7, '0')}-01` }
}

export function leagueRows(
  members: readonly { email: string; name: string | null }[],
  month: MonthRows,
): LeagueRow[] {
  const [workouts, meals, checkins, notices, steps] = [
    byMember(month.workouts),
    byMember(month.meals),
    byMember(month.checkins),
    byMember(month.notices),
    byMember(month.steps),
  ]
  const rows = members.map(({ email, name }): LeagueRow => {
    const trained = workouts(email)
    const counts = {
      workouts: trained.length,
      nutriDays: new Set(meals(email).map(({ log_date }) => log_date)).size,
      checkins: checkins(email).length,
      prs: sum(notices(email).map(({ data }) => recordsIn(data))),
      streak: longestStreak(trained.map(({ log_date }) => log_date)),
      steps: sum(steps(email).map((day) => day.steps ?? 0)),
    }
    const points = pointsOf(counts)
    return {
      email,
      name: shownName({ name, email }),
      points,
      ...counts,
      volume: Math.round(sum(trained.map(({ total_volume }) => Number(total_volume) || 0))),
      titles: [],
      medal: medalOf(points),
    }
  })
  return withTitles(rows.sort((a, b) => b.points - a.points))
}

type Counts = Pick<LeagueRow, 'workouts' | 'nutriDays' | 'checkins' | 'prs' | 'streak' | 'steps'>

const pointsOf = ({ workouts, nutriDays, checkins, prs, streak, steps }: Counts): number =>
  10 * workouts + 5 * nutriDays + 15 * checkins + 20 * prs + 5 * streak + Math.floor(steps / 1000)

const medalOf = (points: number): Medal | null =>
  points >= 500 ? 'gold' : points >= 250 ? 'silver' : points >= 100 ? 'bronze' : null

/** Notices of other kinds have no such list. */
function recordsIn(data: unknown): number {
  const prs = (data as { prs?: unknown } | null)?.prs
  return Array.isArray(prs) ? prs.length : 0
}

/** Days in a row with a workout; two on one day are one day. */
function longestStreak(dates: readonly string[]): number {
  let [longest, run, last] = [0, 0, '']
  for (const date of [...new Set(dates)].sort()) {
    run = last && date === addDays(last, 1) ? run + 1 : 1
    longest = Math.max(longest, run)
    last = date
  }
  return longest
}

/** Each goes to the best of those who have points, and of equals to whoever stands higher. */
const TITLES: readonly [
  title: string,
  value: 'points' | 'streak' | 'volume' | 'nutriDays' | 'steps',
  least: number,
][] = [
  ['🥇 אלוף/ת החודש', 'points', 1],
  ['🔥 רצף ברזל', 'streak', 3],
  ['🏋️ מפלצת נפח', 'volume', 1],
  ['🥗 מלך/מלכת העקביות', 'nutriDays', 5],
  ['🚶 מלך/מלכת הצעדים', 'steps', 10_000],
]

function withTitles(rows: readonly LeagueRow[]): LeagueRow[] {
  const inPlay = rows.filter(({ points }) => points > 0)
  const winners = TITLES.map(([title, value, least]) => {
    const highest = Math.max(...inPlay.map((row) => row[value]))
    return { title, row: highest >= least ? inPlay.find((row) => row[value] === highest) : undefined }
  })
  return rows.map((row) => ({
    ...row,
    titles: winners.filter((winner) => winner.row === row).map(({ title }) => title),
  }))
}

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0)

function byMember<Row extends { client_email: string | null }>(rows: readonly Row[]) {
  const found = new Map<string | null, Row[]>()
  for (const row of rows) {
    const his = found.get(row.client_email)
    if (his) his.push(row)
    else found.set(row.client_email, [row])
  }
  return (email: string): readonly Row[] => found.get(email) ?? []
}
