/** `sb` with the server key for the server functions: it asks the backend's own routes, and no network. */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { type Client, connect } from '../client/client.ts'
import { dataRoutes } from '../data/routes.ts'
import { identityRoutes } from '../identity/routes.ts'
import { storageRoutes } from '../storage/routes.ts'

export function insideClient(backend: Backend): Client {
  const routes = new Hono()
  for (const part of [identityRoutes, dataRoutes, storageRoutes]) routes.route('/', part(backend))
  const { siteUrl: url, serverKey: key } = backend.settings
  return connect({ url, key, fetch: async (address, init) => routes.fetch(new Request(address, init)) })
}
