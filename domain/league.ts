/** The monthly league of a coach's team: points, medals and titles for training, nutrition and steps. */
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
  /** Total weight lifted, in kg. Earns a title, but no points. */
  volume: number
  titles: string[]
  medal: Medal | null
}

/** One month's league. Rows are sorted by points, highest first. */
export interface LeagueSummary {
  /** "2026-12". */
  month: string
  rows: LeagueRow[]
  /** The email address of the user who asked for the league. */
  me: string
  /** Absent when the league has no members. */
  coach?: string
}

/** What one member logged in the month, as the database adds it up. */
export interface MonthSums extends Pick<LeagueRow, 'email' | 'workouts' | 'checkins' | 'prs' | 'steps'> {
  nutri_days: number
  /** The days with a workout, each once. */
  trained: readonly string[]
  /** In kg. */
  volume: number
}

/** Returns the requested month if it is valid, or else the current month in UTC. */
export const monthOf = (asked: unknown, now = new Date()): string =>
  typeof asked === 'string' && /^(?!0000)\d{4}-(0[1-9]|1[0-2])$/.test(asked)
    ? asked
    : now.toISOString().slice(0, 7)

/** Returns the month's first day, and the first day of the next month. */
export function daysOfMonth(month: string): { from: string; until: string } {
  const [year, number] = month.split('-').map(Number) as [number, number]
  const next = number === 12 ? `${year + 1}-01` : `${year}-${String(number + 1).padStart(2, '0')}`
  return { from: `${month}-01`, until: `${next.padStart(7, '0')}-01` }
}

export function leagueRows(
  members: readonly { email: string; name: string | null }[],
  sums: readonly MonthSums[],
): LeagueRow[] {
  const sumsOf = new Map(sums.map((month) => [month.email, month]))
  const rows = members.map(({ email, name }): LeagueRow => {
    const { trained, volume, workouts, nutri_days, checkins, prs, steps } = sumsOf.get(email)!
    const counts = { workouts, nutriDays: nutri_days, checkins, prs, streak: longestStreak(trained), steps }
    const points = pointsOf(counts)
    return {
      email,
      name: shownName({ name, email }),
      points,
      ...counts,
      volume: Math.round(volume),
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

/** Returns the most consecutive days. */
function longestStreak(dates: readonly string[]): number {
  let [longest, run, last] = [0, 0, '']
  for (const date of dates.toSorted()) {
    run = last && date === addDays(last, 1) ? run + 1 : 1
    longest = Math.max(longest, run)
    last = date
  }
  return longest
}

/** Each title goes to the member with the highest value, if it reaches `least`. On a tie, more points win. */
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
