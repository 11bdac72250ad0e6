/** The phone app serves the pages from an address scheme of its own, so the backend answers other origins too. */
import type { Http2Bindings, HttpBindings } from '@hono/node-server'

export type Answerer = (request: Request, env: HttpBindings | Http2Bindings) => Response | Promise<Response>

/** Written to Node's own answer: to open the part's answer again for them would take longer. */
export function withCors(part: Answerer, methods = 'GET, POST, DELETE, OPTIONS'): Answerer {
  const headers = Object.entries({
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Allow-Headers': 'authorization, x-client-info, apikey, content-type',
    'Access-Control-Allow-Methods': methods,
  })
  return (request, env) => {
    for (const [name, value] of headers) env.outgoing.setHeader(name, value)
    if (request.method !== 'OPTIONS') return part(request, env)
    return new Response('ok', { headers: { 'Access-Control-Max-Age': '86400' } })
  }
}
