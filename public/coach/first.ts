/** Sends the requests that the lobby waits for, while the rest of the panel's code is still loading. */
import { sb } from '../backend.ts'
import { early } from '../rows/early.ts'

export const coachRow = early((email) => sb.from('coaches').select().eq('email', email).maybeOne())

/** Exists if the coach is a trainee too. */
export const traineeRow = early((email) => sb.from('clients').select('email').eq('email', email).maybeOne())

export const ownTeam = early(() => sb.rpc('own_team'))
