/** How a training cycle goes: how much the trainee lifts from week to week, and whether he needs lighter weeks. */
import { todayStr } from '../../../../domain/calendar.ts'
import {
  type Cycle,
  currentWeek,
  cycleStart,
  DELOAD_FACTORS,
  type Deload,
  deloadStart,
  deloadState,
  weekSince,
} from '../../../../domain/training/cycle-weeks.ts'
import type { Trainee } from '../../state.ts'

/** From this week on it is time for lighter ones. */
export const DELOAD_WEEK = 8

/** A week in which he trained. */
export interface CycleWeek {
  week: number
  /** Whole kilograms, of all its workouts. */
  volume: number
  /** Less than in the trainee's last week with a workout before it. Never the running week, which isn't over. */
  fell: boolean
}

export interface TrainingCycle {
  week: number
  weeks: CycleWeek[]
  deload: Deload | null
  /** There was one, and it has run its course. */
  isDeloadOver: boolean
  /** Why he should have one now; null: nothing speaks for it. */
  advice: string | null
}

/** Null when nothing tells the cycle's first day. The logs come newest first. */
export function trainingCycle(
  trainee: Cycle & Pick<Trainee, 'deload'>,
  logs: readonly { log_date: string; total_volume: number | null }[],
  today = todayStr(),
): TrainingCycle | null {
  const start = cycleStart(trainee, logs)
  if (!start) return null
  const volumes = new Map<number, number>()
  for (const { log_date, total_volume } of logs) {
    const week = weekSince(start, log_date) + 1
    if (week > 0) volumes.set(week, (volumes.get(week) ?? 0) + (total_volume ?? 0))
  }
  const sums = [...volumes]
    .sort(([a], [b]) => a - b)
    .map(([week, volume]) => ({ week, volume: Math.round(volume) }))
  const week = currentWeek(start, today)
  const weeks = sums.map((sum, index) => ({
    ...sum,
    fell: sum.week < week && sum.volume < (sums[index - 1]?.volume ?? 0),
  }))

  const deload = deloadState(trainee.deload, today)
  const deloadBegan = deloadStart(trainee.deload)
  return {
    week,
    weeks,
    deload,
    isDeloadOver: deloadBegan !== '' && weekSince(deloadBegan, today) >= DELOAD_FACTORS.length,
    advice: deload
      ? null
      : adviceFor(
          week,
          weeks.findLast((past) => past.week < week),
        ),
  }
}

function adviceFor(week: number, last?: CycleWeek): string | null {
  if (last?.fell) return `ירידה בביצועים בשבוע ${last.week}`
  return week >= DELOAD_WEEK ? `שבוע ${week} — חלון דילאוד 8-12` : null
}
