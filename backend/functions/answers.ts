/** Turns what a server function returns or throws into a response. */
import { HTTPException } from 'hono/http-exception'
import { FunctionError } from '../../functions/function.ts'

export const json = (record: object, status = 200) =>
  new Response(JSON.stringify(record), { status, headers: { 'content-type': 'application/json' } })

export function answerOf(result: object | string): Response {
  // Must come first: a Response is an object too, and `json` would lose its body, status and
  // headers.
  if (result instanceof Response) return result
  return typeof result === 'string' ? new Response(result) : json(result)
}

export function failureOf(error: unknown, asText: boolean): Response {
  const message = error instanceof Error ? error.message : String(error)
  // Only these two classes choose their own status, so `new FunctionError(404, …)` gives 404 and a
  // plain `Error` gives 500. The message is returned either way.
  const status = error instanceof FunctionError || error instanceof HTTPException ? error.status : 500
  return asText ? new Response(`error: ${message}`, { status }) : json({ error: message }, status)
}
