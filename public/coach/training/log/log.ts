/** Loads a trainee's newest workouts, once for the weeks, the list, merging and the chart. */
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { redraw } from '../../../ui/draw.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { recordOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'

export type WorkoutLog = Tables['workout_logs']['row']

const NEWEST = 60

/** Newest first. */
export const workouts = reading((card: Card) =>
  sb
    .from('workout_logs')
    .select()
    .eq('client_email', card.email)
    .order('log_date', 'desc')
    .order('created_at', 'desc')
    .limit(NEWEST),
)

/** Empty until they have loaded. */
export const knownLogs = (card: Card): readonly WorkoutLog[] => workouts.of(card) ?? []

interface Shown {
  /** Ids of the workouts selected for merging. */
  picked: readonly number[]
  /** Id of the workout that shows its sets. */
  opened: number | null
  showsAll: boolean
}

export const logOf = recordOf((_card: Card): Shown => ({ picked: [], opened: null, showsAll: false }))

/** Opens the workout that a notice is about, unless it was deleted. The loaded ones may be older than the notice. */
export async function openWorkout(card: Card, id: unknown): Promise<void> {
  await workouts.load(card)
  const found = knownLogs(card).find((log) => log.id === id)
  if (!found || !card.isOpen()) return
  Object.assign(logOf(card), { opened: found.id, showsAll: true })
  redraw()
  jumpTo(`workout-${found.id}`)
}
