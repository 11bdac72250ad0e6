/** `sb` with the server key for the server functions: it asks the backend's own parts, and no network. */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { type Client, connect } from '../client/client.ts'
import { dataInterface } from '../data/routes.ts'
import { identityRoutes } from '../identity/routes.ts'
import { storageRoutes } from '../storage/routes.ts'

export function insideClient(backend: Backend): Client {
  const { siteUrl: url, serverKey: key } = backend.settings
  const answerData = dataInterface(backend)
  const others = new Hono().route('/', identityRoutes(backend)).route('/', storageRoutes(backend))
  return connect({
    url,
    key,
    fetch: async (address, init) => {
      const path = String(address).slice(url.length) // the site's own name is only for links
      const request = new Request(`http://inside${path}`, init)
      return path.startsWith('/rest/') ? answerData(request) : others.fetch(request)
    },
  })
}
