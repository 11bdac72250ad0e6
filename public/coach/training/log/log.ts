/** The open trainee's newest workouts: one reading serves the weeks, the list, the merge and the chart. */
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'

export type WorkoutLog = Tables['workout_logs']['row']

const NEWEST = 60

interface TrainingLog {
  /** Newest first. */
  logs: WorkoutLog[] | 'loading' | 'failed'
  /** Ticked for a merge, by their ids. */
  picked: readonly number[]
  /** The one that shows its sets. */
  opened: number | null
  showsAll: boolean
}

export const logOf = recordOf(
  (_card: Card): TrainingLog => ({ logs: 'loading', picked: [], opened: null, showsAll: false }),
)

/** None until they are read. */
export function knownLogs(card: Card): WorkoutLog[] {
  const { logs } = logOf(card)
  return Array.isArray(logs) ? logs : []
}

const readings = new WeakMap<Card, object>()

/** What is shown stays until the answer comes. Of two readings the later one holds. */
export async function loadClientLogs(card: Card): Promise<void> {
  const reading = {}
  readings.set(card, reading)
  const { data } = await sb
    .from('workout_logs')
    .select()
    .eq('client_email', card.email)
    .order('log_date', 'desc')
    .order('created_at', 'desc')
    .limit(NEWEST)
  if (readings.get(card) !== reading) return
  Object.assign(logOf(card), { logs: data ?? 'failed', picked: [] })
  changed()
}
