/** Error responses: `{ code, message }` with the matching HTTP status. */
import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import postgres from 'postgres'

export class Refusal extends HTTPException {
  constructor(status: ContentfulStatusCode, code: string, message: string, more?: object) {
    super(status, { message, res: Response.json({ code, message, ...more }, { status }) })
  }
}

export const noSuchTable = (name: unknown) =>
  new Refusal(404, 'PGRST205', `Could not find the table "${name}" in the schema`)
export const noSuchColumn = (table: string, name: unknown) =>
  new Refusal(400, '42703', `column "${name}" of relation "${table}" does not exist`)
export const noSuchProcedure = (name: unknown) =>
  new Refusal(404, 'PGRST202', `Could not find the function "${name}" with these arguments in the schema`)
export const nothingHere = (address: string) => new Refusal(404, 'PGRST125', `There is nothing at ${address}`)
export const malformed = (message: string) => new Refusal(400, 'PGRST100', message)

const statuses: Record<string, ContentfulStatusCode> = {
  '42501': 403,
  '42P01': 404,
  '42883': 404,
  '23503': 409,
  '23505': 409,
  '55P03': 504,
  '57014': 504,
}

/**
 * Turns any error into a response. Keeps PostgreSQL's code and message, because pages check them and procedures raise
 * messages meant for users. Drops its details, because they quote rows that the caller may not be allowed to read.
 */
export function refusalOf(error: unknown): HTTPException {
  if (error instanceof HTTPException) return error
  if (isOutage(error)) return new Refusal(503, '08006', 'The database does not answer')
  if (!(error instanceof postgres.PostgresError)) return new Refusal(500, 'XX000', 'The server failed')
  if (isEndedToken(error)) return new Refusal(401, 'PGRST301', error.message)
  const isOurFault = /^(53|58|XX)/.test(error.code)
  return new Refusal(statuses[error.code] ?? (isOurFault ? 500 : 400), error.code, error.message)
}

/** Whether the database rejected a token because its device was signed out, or its account or address is gone. */
export const isEndedToken = (error: unknown): boolean => (error as { code?: unknown })?.code === 'TOKEN'

/**
 * Whether the error means that the database server is stopping, starting or unreachable. After a restart, the driver may
 * still use a prepared statement that the new server doesn't know (26000).
 */
export function isOutage(error: unknown): boolean {
  const code = String((error as { code?: unknown })?.code)
  return /^(26000|57P0[1-3]|08\w{3}|CONNECT\w+|ECONN\w+|EPIPE|ETIMEDOUT|EHOSTUNREACH|ENOTFOUND)$/.test(code)
}
