/** What the lobby waits for, asked before the rest of the panel's code has come. */
import { sb } from '../backend.ts'
import { early } from '../rows/early.ts'

export const coachRow = early((email) => sb.from('coaches').select().eq('email', email).maybeOne())

/** He may train as well. */
export const traineeRow = early((email) => sb.from('clients').select('email').eq('email', email).maybeOne())

export const ownTeam = early(() => sb.rpc('own_team'))
