/** Summarises a training cycle: how much the trainee lifts each week, and whether they need a deload. */
import { currentDay } from '../../../../domain/calendar.ts'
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
import { detectDeload, isRested } from '../../../../domain/training/decline.ts'
import type { Trainee } from '../../state.ts'

/** A deload is due in these weeks since the last one, or since the cycle started. */
export const DUE_FROM = 8
const DUE_UNTIL = 12

/** A week with at least one workout. */
export interface CycleWeek {
  week: number
  /** The volume of all its workouts, in whole kilograms. */
  volume: number
  /** In this week, the volume of a plan day fell for the second time in a row. */
  fell: boolean
}

export interface TrainingCycle {
  week: number
  weeks: CycleWeek[]
  deload: Deload | null
  /** There was a deload, and it has ended. */
  isDeloadOver: boolean
  /**
   * The trainee has trained for so many weeks that a deload is due. Ends after some more weeks: without a cycle of its
   * own, training counts from the first day of the coaching, and a warning that never ends is no longer read.
   */
  isDue: boolean
  /** Why the trainee should have a deload now. Null if nothing suggests it. */
  advice: string | null
}

/** Returns null if the cycle's first day is unknown. `logs`: newest first. */
export function trainingCycle(
  trainee: Cycle & Pick<Trainee, 'deload'>,
  logs: Parameters<typeof detectDeload>[0],
  today = currentDay(),
): TrainingCycle | null {
  const start = cycleStart(trainee, logs)
  if (!start) return null
  const ofCycle = logs.filter(({ log_date }) => log_date >= start)
  const volumes = new Map<number, number>()
  for (const { log_date, total_volume } of ofCycle) {
    const week = weekSince(start, log_date) + 1
    volumes.set(week, (volumes.get(week) ?? 0) + (total_volume ?? 0))
  }
  const decline = detectDeload(ofCycle, today)
  const fellIn = decline && weekSince(start, decline.date) + 1
  const weeks = [...volumes]
    .sort(([a], [b]) => a - b)
    .map(([week, volume]) => ({ week, volume: Math.round(volume), fell: week === fellIn }))

  const deload = deloadState(trainee.deload, today)
  const deloadBegan = deloadStart(trainee.deload)
  const hadDeload = deloadBegan > start
  const weekSinceRest = currentWeek(hadDeload ? deloadBegan : start, today)
  const isDue =
    !deload && !isRested(logs[0]?.log_date, today) && weekSinceRest >= DUE_FROM && weekSinceRest <= DUE_UNTIL
  return {
    week: currentWeek(start, today),
    weeks,
    deload,
    isDeloadOver: deloadBegan !== '' && weekSince(deloadBegan, today) >= DELOAD_FACTORS.length,
    isDue,
    advice:
      !deload && fellIn
        ? `ירידה בביצועים בשבוע ${fellIn}`
        : isDue
          ? `שבוע ${weekSinceRest}${hadDeload ? ' מאז הדילאוד האחרון' : ''} — חלון דילאוד 8-12`
          : null,
  }
}
