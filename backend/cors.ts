/** The phone app serves the pages from an address scheme of its own, so the backend answers other origins too. */
import type { Http2Bindings, HttpBindings } from '@hono/node-server'
import type { Hono } from 'hono'

export type Answerer = (request: Request, env: HttpBindings | Http2Bindings) => Response | Promise<Response>

const headers = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, x-client-info, apikey, content-type',
}
const preflight = {
  'Access-Control-Allow-Methods': 'GET, POST, DELETE, OPTIONS',
  'Access-Control-Max-Age': '86400',
}

/** Written to Node's own answer: to open the part's answer again for them would take longer. */
export const withCors =
  (part: Hono): Answerer =>
  (request, { outgoing }) => {
    for (const [name, value] of Object.entries(headers)) outgoing.setHeader(name, value)
    return request.method === 'OPTIONS' ? new Response('ok', { headers: preflight }) : part.fetch(request)
  }
