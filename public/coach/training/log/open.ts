/** From a notice to the workout that it tells of. */
import { redraw } from '../../../ui/draw.ts'
import { jumpTo } from '../../../ui/fold.ts'
import type { Card } from '../../card.ts'
import { knownLogs, logOf, workouts } from './log.ts'

/** The log may have been read before that workout was done. One that was deleted or merged leaves the log open. */
export async function openWorkout(card: Card, id: unknown): Promise<void> {
  await workouts.load(card)
  const found = knownLogs(card).find((log) => log.id === id)
  if (!found || !card.isOpen()) return
  Object.assign(logOf(card), { opened: found.id, showsAll: true })
  redraw()
  jumpTo(`workout-${found.id}`)
}
