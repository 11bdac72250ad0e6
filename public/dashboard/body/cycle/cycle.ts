/** Loads the trainee's current and past hormone cycles. The live workout needs the current one's goal. */
import type { Picked, Tables } from '../../../../backend/client/client.ts'
import { namedCompounds } from '../../../../domain/cycle.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { type App, app, asTrainee } from '../../state.ts'

const COLUMNS = 'status,goal,details,start_date,end_date,compounds'
export type PastCycle = Picked<Tables['cycle_history']['row'], typeof COLUMNS>

const NEWEST = 20

/** The current cycle. Null when the trainee is natural, undefined while it hasn't loaded: don't confuse them. */
export const cycle = reading((_: App) =>
  asTrainee((email) => sb.from('cycles').select().eq('client_email', email).maybeOne()),
)

/** Past cycles, sorted by their end, newest first. */
export const pastCycles = reading(async (_: App) =>
  mapAnswer(
    await asTrainee((email) => {
      const query = sb.from('cycle_history').select(COLUMNS).eq('client_email', email)
      return query.order('end_date', 'desc').limit(NEWEST)
    }),
    (past) => past.filter(saysSomething),
  ),
)

export const loadCycle = (): Promise<unknown> => cycle.load(app)
export const loadCycleHistory = (): Promise<unknown> => pastCycles.load(app)

/** Skips empty cycles: each change of status adds a past cycle, even for a natural period without notes. */
const saysSomething = ({ status, details, compounds }: PastCycle): boolean =>
  status !== 'natural' || !!details?.trim() || namedCompounds(compounds).length > 0
