/** Adds CORS headers. The phone app serves the pages from its own URL scheme, so requests come from other origins. */
import type { Http2Bindings, HttpBindings } from '@hono/node-server'

export type Answerer = (request: Request, env: HttpBindings | Http2Bindings) => Response | Promise<Response>

/** Sets the headers on Node's own response, which is faster than rebuilding the part's `Response`. */
export function withCors(part: Answerer, methods = 'GET, POST, DELETE, OPTIONS'): Answerer {
  const headers = Object.entries({
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Allow-Headers': 'authorization, x-client-info, apikey, content-type',
    'Access-Control-Allow-Methods': methods,
    'Access-Control-Expose-Headers': 'server-time',
  })
  return (request, env) => {
    for (const [name, value] of headers) env.outgoing.setHeader(name, value)
    if (request.method !== 'OPTIONS') return part(request, env)
    return new Response('ok', { headers: { 'Access-Control-Max-Age': '86400' } })
  }
}
