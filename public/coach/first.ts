/** Sends the requests that the lobby waits for, while the rest of the panel's code is still loading. */
import { sb } from '../backend.ts'
import { prefetch } from '../rows/early.ts'

export const coachRow = prefetch((email) => sb.from('coaches').select().eq('email', email).maybeOne())

/** Exists if the coach is a trainee too. */
export const traineeRow = prefetch((email) =>
  sb.from('clients').select('email').eq('email', email).maybeOne(),
)

export const ownTeam = prefetch(() => sb.rpc('own_team'))
