/** Estimates a trainee's strength in an exercise for each week. Volume can't show that, only whether they did more. */
import { type Cycle, cycleStart, weekSince } from '../../../../domain/training/cycle-weeks.ts'
import { type LoggedExercise, type LoggedSet, readExercises } from '../../../../domain/training/logged-set.ts'
import { strongestSet } from '../../../../domain/training/one-rep-max.ts'
import { setTypeOf } from '../../../../domain/training/sets.ts'
import type { WorkoutLog } from './log.ts'

type Logs = readonly Pick<WorkoutLog, 'log_date' | 'day_name' | 'exercises'>[]

/** Compound exercises, which use several joints, have one of these words in their name. */
// biome-ignore format: words
const COMPOUND = [
  'סקוואט', 'דדליפט', 'דדפליט', 'לחיצת חזה', 'לחיצת כתפיים', 'לחיצה צרפתית', 'מתח', 'חתירה', 'פולי עליון',
  'לחיצת רגליים', 'האק', 'היפ תראסט', 'היפ טראסט', 'מקבילים', 'שכיבות סמיכה', 'קלין', 'סנאץ', 'גוד מורנינג', 'לאנג',
  'עליית מדרגה', 'פרס', 'לחיצת רגל',
]
const isCompound = (name: string) => COMPOUND.some((word) => name.includes(word))

const distinct = (names: readonly (string | null)[]): string[] => [
  ...new Set(names.filter((name): name is string => !!name)),
]

/** Names of the logged training days, most recent first. */
export const loggedDays = (logs: Logs): string[] => distinct(logs.map(({ day_name }) => day_name))

/** Returns the day's compound exercises, or all if none is compound. `leavesOut`: the day has others too. */
export function exercisesToFollow(logs: Logs, day: string): { names: string[]; leavesOut: boolean } {
  const ofDay = logs.filter(({ day_name }) => day_name === day)
  const all = distinct(ofDay.flatMap(({ exercises }) => readExercises(exercises).map(({ name }) => name)))
  const compound = all.filter(isCompound)
  const names = compound.length ? compound : all
  return { names, leavesOut: names.length < all.length }
}

export interface StrengthWeek {
  week: number
  /** The estimated one-rep maximum, to one decimal. */
  kilos: number
  best: LoggedSet
  /** True if the estimate is lower than in the last week with this exercise. */
  fell: boolean
}

/** Returns the strongest working set of each week, and the newest of equal ones. `logs`: newest first. */
export function strengthByWeek(trainee: Cycle, logs: Logs, day: string, exercise: string): StrengthWeek[] {
  const start = cycleStart(trainee, logs)
  const weeks = new Map<number, { set: LoggedSet; kilos: number }>()
  for (const { log_date, day_name, exercises } of logs) {
    const week = start ? weekSince(start, log_date) + 1 : 0
    if (day_name !== day || week < 1) continue
    for (const logged of readExercises(exercises)) {
      const best = logged.name === exercise && strongestSet(workingSets(logged))
      if (best && best.kilos > (weeks.get(week)?.kilos ?? 0)) weeks.set(week, best)
    }
  }
  const points = [...weeks]
    .sort(([a], [b]) => a - b)
    .map(([week, { set, kilos }]) => ({ week, kilos: Math.round(kilos * 10) / 10, best: set }))
  return points.map((point, index) => ({ ...point, fell: point.kilos < (points[index - 1]?.kilos ?? 0) }))
}

const workingSets = ({ sets }: LoggedExercise) => sets.filter((set) => setTypeOf(set) === 'working')
