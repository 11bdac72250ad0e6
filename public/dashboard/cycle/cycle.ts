/** The cycle that he is on and his past ones, as his coach keeps them. His live workout reads the goal. */
import type { Tables } from '../../../backend/client/client.ts'
import { namedCompounds } from '../../../domain/cycle.ts'
import { sb } from '../../backend.ts'
import { changed } from '../../ui/draw.ts'
import { app, type Reading } from '../state.ts'

export type PastCycle = Pick<
  Tables['cycle_history']['row'],
  'status' | 'goal' | 'details' | 'start_date' | 'end_date' | 'compounds'
>

export const cycles = {
  /** Not read is not natural: only a row that was looked for and is missing says so. */
  now: 'loading' as Reading,
  past: 'loading' as Reading,
  /** Newest end first. */
  history: [] as PastCycle[],
}

const NEWEST = 20

export async function loadCycle(): Promise<void> {
  const answer = await sb.from('cycles').select().eq('client_email', app.currentEmail).maybeOne()
  cycles.now = answer.error ? 'failed' : 'read'
  if (!answer.error) app.cycleData = answer.data
  changed()
}

export async function loadCycleHistory(): Promise<void> {
  const { data } = await sb
    .from('cycle_history')
    .select('status,goal,details,start_date,end_date,compounds')
    .eq('client_email', app.currentEmail)
    .order('end_date', 'desc')
    .limit(NEWEST)
  cycles.past = data ? 'read' : 'failed'
  if (data) cycles.history = data.filter(saysSomething)
  changed()
}

/** Each change of status leaves a past cycle, also a natural time in which nothing was noted. */
const saysSomething = ({ status, details, compounds }: PastCycle): boolean =>
  status !== 'natural' || !!details?.trim() || namedCompounds(compounds).length > 0
