/** Opens the workout that a notice is about. */
import { redraw } from '../../../ui/draw.ts'
import { jumpTo } from '../../../ui/fold.ts'
import type { Card } from '../../card.ts'
import { knownLogs, logOf, workouts } from './log.ts'

/** Reloads the workouts first, because they may be older than the notice. Does nothing if the workout was deleted. */
export async function openWorkout(card: Card, id: unknown): Promise<void> {
  await workouts.load(card)
  const found = knownLogs(card).find((log) => log.id === id)
  if (!found || !card.isOpen()) return
  Object.assign(logOf(card), { opened: found.id, showsAll: true })
  redraw()
  jumpTo(`workout-${found.id}`)
}
