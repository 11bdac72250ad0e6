/** The phone app serves the pages from an address scheme of its own, so the backend answers other origins too. */
import type { Hono } from 'hono'

export type Answerer = (request: Request) => Response | Promise<Response>

const headers = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, x-client-info, apikey, content-type',
}
const preflight = {
  ...headers,
  'Access-Control-Allow-Methods': 'GET, POST, DELETE, OPTIONS',
  'Access-Control-Max-Age': '86400',
}

export const withCors =
  (part: Hono): Answerer =>
  async (request) => {
    if (request.method === 'OPTIONS') return new Response('ok', { headers: preflight })
    const answer = await part.fetch(request)
    for (const [name, value] of Object.entries(headers)) answer.headers.set(name, value)
    return answer
  }
