/** Types that every part of the backend shares: its settings and database, and the caller of a request. */
import type { Sql } from 'postgres'
import type { Settings } from './settings.ts'

export interface Backend {
  settings: Settings
  sql: Sql
}

/** Who sent a request: a guest, the person whose email address is in the verified token, or the server itself. */
export type Caller = (
  | { role: 'guest'; email: null }
  /** `session` is the id of the signed-in device, from the token. The database checks that it is still signed in. */
  | { role: 'signed_in'; email: string; session?: string }
  | { role: 'server'; email: null }
) & {
  /** The time limit for the transaction if it isn't the usual one. The server has none. */
  timeLimit?: string
}
