/** Starts the whole server on a free port over a test database, with clients that act as anybody. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Client, connect } from '../backend/client/client.ts'
import { type Server, startServer } from '../backend/server.ts'
import { readSettings, type Settings } from '../backend/settings.ts'
import { owner } from './people.ts'
import { signInAs } from './sign-in.ts'

export interface TestServer extends Server {
  settings: Settings
  /** Returns an `sb` client for an address, for a guest, or with the server key. */
  as(who: string): Client
  /** Returns the caller's bearer token. Signs a person in for it. */
  tokenOf(who: string): Promise<string>
  /** Posts a body that the client's types don't allow. */
  post(who: string, path: string, body: unknown): Promise<{ status: number; body: unknown }>
}

export async function testServer(databaseUrl: string): Promise<TestServer> {
  const dataDir = await mkdtemp(join(tmpdir(), 'coaching-server-'))
  const settings = readSettings({
    PORT: '0',
    DATA_DIR: dataDir,
    DATABASE_URL: databaseUrl,
    ADMIN_EMAIL: owner,
  })
  const server = await startServer(settings, undefined, { timetable: false })
  const keys: Record<string, string> = { guest: settings.publishableKey, server: settings.serverKey }
  const tokenOf = async (who: string) => keys[who] ?? signInAs(server.backend, who)
  return {
    ...server,
    settings,
    tokenOf,
    as(who) {
      let token: Promise<string> | undefined
      return connect({
        url: server.url,
        key: keys[who] ?? '',
        async fetch(address, init) {
          token ??= tokenOf(who)
          const headers = { authorization: `Bearer ${await token}`, ...init?.headers }
          return fetch(address, { ...init, headers })
        },
      })
    },
    async post(who, path, body) {
      const answer = await fetch(server.url + path, {
        method: 'POST',
        headers: { authorization: `Bearer ${await tokenOf(who)}`, 'content-type': 'application/json' },
        body: JSON.stringify(body),
      })
      const text = await answer.text()
      return { status: answer.status, body: text && JSON.parse(text) }
    },
    async stop() {
      await server.stop()
      await rm(dataDir, { recursive: true, force: true, maxRetries: 9 }) // cut-off uploads are still being cleared
    },
  }
}
