/** The cycle that he is on and his past ones, as his coach keeps them. His live workout reads the goal. */
import type { Tables } from '../../../../backend/client/client.ts'
import { namedCompounds } from '../../../../domain/cycle.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack, within } from '../../../device/line.ts'
import { changed } from '../../../ui/draw.ts'
import { app, type Reading } from '../../state.ts'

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
const PATIENCE = 15

export async function loadCycle(): Promise<void> {
  const own = sb.from('cycles').select().eq('client_email', app.currentEmail)
  const answer = await within(PATIENCE, own.maybeOne())
  cycles.now = answer && !answer.error ? 'read' : 'failed'
  if (answer && !answer.error) app.cycleData = answer.data
  else whenLineIsBack(loadCycle)
  changed()
}

export async function loadCycleHistory(): Promise<void> {
  const own = sb.from('cycle_history').select('status,goal,details,start_date,end_date,compounds')
  const newest = own.eq('client_email', app.currentEmail).order('end_date', 'desc').limit(NEWEST)
  const answer = await within(PATIENCE, newest)
  cycles.past = answer?.data ? 'read' : 'failed'
  if (answer?.data) cycles.history = answer.data.filter(saysSomething)
  else whenLineIsBack(loadCycleHistory)
  changed()
}

/** Each change of status leaves a past cycle, also a natural time in which nothing was noted. */
const saysSomething = ({ status, details, compounds }: PastCycle): boolean =>
  status !== 'natural' || !!details?.trim() || namedCompounds(compounds).length > 0
