/** From a notice to the workout that it tells of. */
import { redraw } from '../../../ui/draw.ts'
import { jumpTo } from '../../../ui/fold.ts'
import type { Card } from '../../card.ts'
import { knownLogs, logOf, type WorkoutLog, workouts } from './log.ts'

interface Told {
  /** The day of the plan, as the notice names it. */
  day: unknown
  /** When the coach was told: at once, or when the trainee's line was back. */
  told: string
}

/** The log may have been read before that workout was done. One that was deleted or merged leaves the log open. */
export async function openWorkout(card: Card, told: Told): Promise<void> {
  await workouts.load(card)
  const found = workoutOf(knownLogs(card), told)
  if (!found || !card.isOpen()) return
  Object.assign(logOf(card), { opened: found.id, showsAll: true })
  redraw()
  jumpTo(`workout-${found.id}`)
}

/** The same day of the plan comes again a week later, or some days earlier. */
const NEAR = 2 * 86_400_000

/** Of the workouts of that day of the plan, the one that was stored nearest to the notice. */
export function workoutOf<Log extends Pick<WorkoutLog, 'day_name' | 'created_at'>>(
  logs: readonly Log[],
  { day, told }: Told,
): Log | undefined {
  const away = ({ created_at }: Log) => Math.abs(Date.parse(created_at) - Date.parse(told))
  return logs
    .filter((log) => log.day_name === day && away(log) < NEAR)
    .toSorted((a, b) => away(a) - away(b))[0]
}
