/** The cycle that he is on and his past ones, as his coach keeps them. His live workout reads the goal. */
import type { Tables } from '../../../../backend/client/client.ts'
import { namedCompounds } from '../../../../domain/cycle.ts'
import { sb } from '../../../backend.ts'
import { made, reading } from '../../../rows/reading.ts'
import { type App, app, asHim } from '../../state.ts'

export type PastCycle = Pick<
  Tables['cycle_history']['row'],
  'status' | 'goal' | 'details' | 'start_date' | 'end_date' | 'compounds'
>

const NEWEST = 20

/** Null: he is natural. Not read is not natural. */
export const cycle = reading((_: App) =>
  asHim((email) => sb.from('cycles').select().eq('client_email', email).maybeOne()),
)

/** Newest end first. */
export const pastCycles = reading(async (_: App) =>
  made(
    await asHim((email) => {
      const own = sb.from('cycle_history').select('status,goal,details,start_date,end_date,compounds')
      return own.eq('client_email', email).order('end_date', 'desc').limit(NEWEST)
    }),
    (past) => past.filter(saysSomething),
  ),
)

export const loadCycle = (): Promise<unknown> => cycle.load(app)
export const loadCycleHistory = (): Promise<unknown> => pastCycles.load(app)

/** Each change of status leaves a past cycle, also a natural time in which nothing was noted. */
const saysSomething = ({ status, details, compounds }: PastCycle): boolean =>
  status !== 'natural' || !!details?.trim() || namedCompounds(compounds).length > 0
