/** What every part of the backend is given: its settings, the database, and who asks. */
import type { Sql } from 'postgres'
import type { Settings } from './settings.ts'

export interface Backend {
  settings: Settings
  sql: Sql
}

/** Who a request speaks for: the address of its verified token, nobody, or the server itself. */
export type Caller =
  | { role: 'guest'; email: null }
  /** `session`: the signed-in device, as the token names it. The database asks whether it still is. */
  | { role: 'signed_in'; email: string; session?: string }
  | { role: 'server'; email: null }
