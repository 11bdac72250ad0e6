/** The phone app serves the pages from an address scheme of its own, so every answer is open to other origins. */
import type { MiddlewareHandler } from 'hono'

const headers = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, x-client-info, apikey, content-type',
}

export const cors: MiddlewareHandler = async (c, next) => {
  if (c.req.path.startsWith('/functions/')) return next() // server functions say themselves whom they answer
  if (c.req.method === 'OPTIONS') {
    return c.body('ok', 200, {
      ...headers,
      'Access-Control-Allow-Methods': 'GET, POST, DELETE, OPTIONS',
      'Access-Control-Max-Age': '86400',
    })
  }
  await next()
  for (const [name, value] of Object.entries(headers)) c.res.headers.set(name, value)
}
