/** The open trainee's newest workouts: one reading serves the weeks, the list, the merge and the chart. */
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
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

/** None until they are read. */
export const knownLogs = (card: Card): readonly WorkoutLog[] => workouts.of(card) ?? []

interface Shown {
  /** Ticked for a merge, by their ids. */
  picked: readonly number[]
  /** The one that shows its sets. */
  opened: number | null
  showsAll: boolean
}

export const logOf = recordOf((_card: Card): Shown => ({ picked: [], opened: null, showsAll: false }))
