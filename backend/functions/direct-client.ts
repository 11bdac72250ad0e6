/** Creates the server functions' client `sb`. It has the server key, and calls the backend directly, not by network. */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { type Client, connect } from '../client/client.ts'
import { dataInterface } from '../data/routes.ts'
import { identityRoutes } from '../identity/routes.ts'
import { storageRoutes } from '../storage/routes.ts'

/**
 * In seconds. Longer than any request takes: after a timeout, the function would report a failure, although the database
 * goes on and finishes the work.
 */
const A_DAY = 86_400

export function directClient(backend: Backend): Client {
  const { siteUrl: url, serverKey: key } = backend.settings
  const answerData = dataInterface(backend)
  const others = new Hono().route('/', identityRoutes(backend)).route('/', storageRoutes(backend))
  return connect({
    url,
    key,
    timeout: A_DAY,
    fetch: async (address, init) => {
      const path = String(address).slice(url.length) // the client needs the site's URL only to build links
      const request = new Request(`http://inside${path}`, init)
      return path.startsWith('/rest/') ? answerData(request) : others.fetch(request)
    },
  })
}
