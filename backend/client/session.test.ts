/** The session of a browser: shared by its tabs, renewed in silence, gone when it should be. */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { type TestServer, testServer } from '../../tests/server.ts'
import { createAccount } from '../identity/accounts.ts'
import { standIns } from '../outside/stand-ins.ts'
import { type Client, connect, type Session } from './client.ts'

const dana = 'dana@example.test'
const password = '123456'

let db: TestDatabase
let server: TestServer
let isOffline = false
const asked: string[] = []

beforeAll(async () => {
  db = await testDatabase()
  server = await testServer(db.url)
  await createAccount(db.sql, dana, password)
})
afterAll(async () => {
  await server?.stop()
  await db.close()
})

class Storage extends Map<string, string> {
  getItem = (name: string) => this.get(name) ?? null
  setItem = (name: string, value: string) => this.set(name, value)
  removeItem = (name: string) => this.delete(name)
}

/** What the client uses of a browser. Its cookies and session storage end with it. */
function openBrowser(localStorage = new Storage(), address = `${server.url}/login/?x=1`) {
  const window = Object.assign(new EventTarget(), { localStorage })
  const history = {
    state: null,
    replaceState: (_: unknown, __: string, to: string) => goTo(new URL(to, address)),
  }
  const goTo = (url: URL) => vi.stubGlobal('location', url)
  for (const [name, value] of Object.entries({
    window,
    history,
    document: { cookie: '' },
    sessionStorage: new Storage(),
  })) {
    vi.stubGlobal(name, value)
  }
  goTo(new URL(address))
  return localStorage
}

/** A page's client with what it is told. Other tabs hear of a change through the browser's own event. */
function openTab(): Client & { events: string[] } {
  const sb = connect({
    url: server.url,
    key: server.settings.publishableKey,
    fetch: async (address, init) => {
      asked.push(new URL(String(address)).pathname)
      if (isOffline) throw new TypeError('Load failed')
      return fetch(address, init)
    },
  })
  const events: string[] = []
  sb.auth.onChange((event, session) => events.push(session ? `${event} ${session.email}` : event))
  return { ...sb, events }
}
const tellOtherTabs = () => window.dispatchEvent(Object.assign(new Event('storage'), { key: 'sb-session' }))

beforeEach(() => {
  isOffline = false
  openBrowser()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('tabs share who came and went, and never hear of a renewal', async () => {
  const [one, other] = [openTab(), openTab()]
  expect(await one.auth.session()).toBeNull()
  await one.auth.signIn(dana, password)
  tellOtherTabs()
  const renewals = await Promise.all([one.auth.renew(), one.auth.renew(), other.auth.renew()])
  expect(renewals.map(({ error }) => error)).toEqual([null, null, null])
  tellOtherTabs()
  expect((await other.from('coaches').select('email')).error).toBeNull()
  isOffline = true
  await one.auth.signOut()
  tellOtherTabs()
  expect(await other.auth.session()).toBeNull()
  const story = ['initial', `signed-in ${dana}`, 'signed-out']
  expect([one.events, other.events]).toEqual([story, story])
})

test('a token that runs out is renewed when it is next needed, and being offline signs nobody out', async () => {
  const tab = openTab()
  const { data: first } = await tab.auth.signIn(dana, password)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 16 * 60_000 })
  isOffline = true
  expect(await tab.from('coaches').select()).toEqual({
    data: null,
    error: { code: '', message: expect.stringContaining('אין חיבור לשרת'), status: 0 },
  })
  expect(await tab.auth.session()).toEqual(first)
  isOffline = false
  asked.length = 0
  await Promise.all([tab.from('coaches').select(), tab.from('clients').select()])
  expect(asked.sort()).toEqual(['/auth/v1/renew', '/rest/v1/clients/select', '/rest/v1/coaches/select'])
  expect((await tab.auth.session())?.access_token).not.toBe(first!.access_token)
})

test('a session that was ended elsewhere ends here at the next renewal', async () => {
  const tab = openTab()
  await tab.auth.signIn(dana, password)
  await db.sql`delete from identity.sessions`
  expect((await tab.auth.renew()).error?.status).toBe(401)
  expect(tab.events.at(-1)).toBe('signed-out')
})

test('"stay signed in" unticked: the session survives a change of page and ends with the browser', async () => {
  await openTab().auth.signIn(dana, password, false)
  expect((await openTab().auth.session())?.email).toBe(dana)
  const kept = openBrowser(window.localStorage as unknown as Storage)
  expect(await openTab().auth.session()).toBeNull()
  expect(kept.size).toBe(0)

  await openTab().auth.signIn(dana, password, true)
  openBrowser(kept)
  expect((await openTab().auth.session())?.email).toBe(dana)
})

test('a browser that forbids storage signs one in for this page, ticked or not', async () => {
  const forbid = () => {
    throw new DOMException('The operation is insecure', 'SecurityError')
  }
  Object.defineProperty(window, 'localStorage', { get: forbid })
  vi.stubGlobal('sessionStorage', { getItem: forbid, setItem: forbid })
  const sb = openTab()
  expect((await sb.auth.signIn(dana, password, false)).error).toBeNull()
  expect((await sb.auth.session())?.email).toBe(dana)
})

test('a page that a link opens waits for its session instead of finding nobody', async () => {
  await openTab().auth.sendLink('new@example.test', location.href)
  const { html } = standIns(server.settings).mail.sent.at(-1)!.body as { html: string }
  const link = /href="([^"]+)"/.exec(html)![1]!

  isOffline = true
  openBrowser(undefined, link)
  expect(await openTab().auth.session()).toBeNull()
  expect(location.href).toBe(link) // loading the page again can still succeed
  isOffline = false

  const tab = openTab()
  const session = (await tab.auth.session()) as Session
  expect(session.email).toBe('new@example.test')
  expect(location.href).toBe(`${server.url}/login/?x=1`)
  expect(tab.events.sort()).toEqual(['initial new@example.test', 'signed-in new@example.test'])

  openBrowser(undefined, link)
  const late = openTab()
  expect(await late.auth.session()).toBeNull()
  expect(late.events).toEqual(['initial'])
})
