/** Tests a browser's session: how tabs share it, how it is renewed, and when it ends. */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { type TestServer, testServer } from '../../tests/server.ts'
import { createAccount } from '../identity/accounts.ts'
import { standIns } from '../outside/stand-ins.ts'
import { type Client, connect, type Session } from './client.ts'

const dana = 'dana@example.test'
const password = '123456'

/**
 * The database and server are shared by all the tests here, so accounts and rows last from one
 * test to the next. Tests that change dana's address or use up her sign-in tries put that right
 * before they end.
 */
let db: TestDatabase
let server: TestServer
/** Answers all requests in place of the server. */
let answerInstead: (() => Response) | null = null
/**
 * Throws what `fetch` gives when there is no network. It returns no value, so it fits the type of
 * `answerInstead`.
 */
const offline = () => {
  throw new TypeError('Load failed')
}
/**
 * Holds the paths requested through `openTab` clients, including requests that `answerInstead`
 * then fails. Nothing clears it between tests, so a test sets its length to 0 just before the part
 * it counts.
 */
const asked: string[] = []

beforeAll(async () => {
  db = await testDatabase()
  server = await testServer(db.url)
  await createAccount(db.sql, dana, password, dana)
})
afterAll(async () => {
  // `server` is still undefined if `beforeAll` failed before starting it, hence the `?.`.
  await server?.stop()
  await db.close()
})

class Storage extends Map<string, string> {
  /**
   * Gives null for a missing name, as the browser's own storage does, where a `Map` gives
   * undefined.
   */
  getItem = (name: string) => this.get(name) ?? null
  setItem = (name: string, value: string) => this.set(name, value)
  removeItem = (name: string) => this.delete(name)
}

/** Fakes the browser features that the client uses. A new browser has no cookies and no session storage. */
function openBrowser(localStorage = new Storage(), address = `${server.url}/login/?x=1`) {
  // Passing in an earlier `localStorage` acts out closing and reopening the same browser: that
  // storage survives, while cookies and `sessionStorage` start empty. `window` is a real
  // `EventTarget`, so tests can dispatch `storage` and `pageshow` to the clients.
  const window = Object.assign(new EventTarget(), { localStorage })
  const history = {
    state: null,
    replaceState: (_: unknown, __: string, to: string) => goTo(new URL(to, address)),
  }
  // The address is a plain `URL` object that gets replaced as a whole, so tests can read
  // `location.href` and `location.hash` after the client calls `replaceState`.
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

/** Opens a page's client and records its events. Other tabs learn of changes through the browser's `storage` event. */
function openTab(
  mayReplace?: (here: string, coming: string) => Promise<boolean>,
): Client & { events: string[] } {
  const sb = connect({
    mayReplace,
    url: server.url,
    key: server.settings.publishableKey,
    // `answerInstead` is read at each request, so a test can cut off or restore the network for a
    // tab that is already open.
    fetch: async (address, init) => {
      asked.push(new URL(String(address)).pathname)
      return answerInstead?.() ?? fetch(address, init)
    },
  })
  const events: string[] = []
  sb.auth.onChange((event, session) => events.push(session ? `${event} ${session.email}` : event))
  return { ...sb, events }
}
/**
 * All tabs of a test share one `window`, so the tab that made the change hears this too, unlike in
 * a real browser. It must not report its own change twice.
 */
const tellOtherTabs = () => window.dispatchEvent(Object.assign(new Event('storage'), { key: 'sb-session' }))

/** This browser sends no cookies, like the phone app. */
const guess = () =>
  fetch(`${server.url}/auth/v1/sign-in`, {
    method: 'POST',
    headers: { apikey: server.settings.publishableKey },
    body: JSON.stringify({ email: dana, password: 'wrong one' }),
  })

beforeEach(() => {
  answerInstead = null
  openBrowser()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('all tabs are told about sign-ins and sign-outs, but not about renewals', async () => {
  const [one, other] = [openTab(), openTab()]
  expect(await one.auth.session()).toBeNull()
  await one.auth.signIn(dana, password)
  tellOtherTabs()
  // Three renewals overlap, two of them in the same tab, and none may fail because another one got
  // there first.
  const renewals = await Promise.all([one.auth.renew(), one.auth.renew(), other.auth.renew()])
  expect(renewals.map(({ error }) => error)).toEqual([null, null, null])
  tellOtherTabs()
  expect((await other.from('coaches').select('email')).error).toBeNull()
  // Signing out has to work in this browser even when the server can't be reached.
  answerInstead = offline
  await one.auth.signOut()
  // No `storage` event is sent after the sign-out, so `pageshow` is the only thing that can tell
  // the other tab.
  window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true })) // restored by the back button
  expect(await other.auth.session()).toBeNull()
  const story = ['initial', `signed-in ${dana}`, 'signed-out']
  expect([one.events, other.events]).toEqual([story, story])
})

test('an expired token is renewed when it is next needed, and being offline signs nobody out', async () => {
  const tab = openTab()
  const { data: first } = await tab.auth.signIn(dana, password)
  // Moves the clock 16 minutes ahead. Only `Date` is faked, because real timers are still needed
  // for requests to finish.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 16 * 60_000 })
  answerInstead = offline
  expect(await tab.from('coaches').select()).toEqual({
    data: null,
    error: { code: '', message: expect.stringContaining('אין חיבור לשרת'), status: 0 },
  })
  expect(await tab.auth.session()).toEqual(first)
  answerInstead = null
  asked.length = 0
  await Promise.all([tab.from('coaches').select(), tab.from('clients').select()])
  // Two requests at once share a single renewal. The paths are sorted because parallel requests
  // have no fixed order.
  expect(asked.sort()).toEqual(['/auth/v1/renew', '/rest/v1/clients/select', '/rest/v1/coaches/select'])
  expect((await tab.auth.session())?.access_token).not.toBe(first!.access_token)
})

test('a session ended on another device ends here with the next request of any kind', async () => {
  for (const ask of [
    (tab: Client) => tab.from('coaches').select(),
    (tab: Client) => tab.call('admin'),
    (tab: Client) => tab.storage('client-files').upload('feed/x/1.txt', new Blob(['x'])),
  ]) {
    const tab = openTab()
    await tab.auth.signIn(dana, password)
    // Ends the session on the server only. The tab still holds its token and learns of the end
    // from the 401, so each round needs a new sign-in.
    await db.sql`delete from identity.sessions`
    expect((await ask(tab)).error?.status).toBe(401)
    expect(tab.events.at(-1)).toBe('signed-out')
  }
})

test('while a person has to sign in again, requests wait, and are never sent as anybody else', async () => {
  const tab = openTab()
  await tab.auth.signIn(dana, password, false)
  await db.sql`delete from identity.sessions`
  // `waitFor` is called as soon as the tab reports the sign-out, so `late`, already under way by
  // then, is held back just like `later`, which is made afterwards.
  tab.auth.onChange((event) => event === 'signed-out' && tab.auth.waitFor(dana))
  const late = tab.rpc('caller_email').then()
  await vi.waitFor(() => expect(tab.events.at(-1)).toBe('signed-out'), 20_000)
  const later = tab.rpc('caller_email').then()
  const patient = tab.call('none-such', {}, 0.2)
  // People take longer than any request to find their password.
  const waited = new Promise((done) => setTimeout(done, 300, 'still waiting'))
  expect(await Promise.race([patient, waited])).toBe('still waiting')
  asked.length = 0
  const next = 'after-her@example.test'
  await createAccount(db.sql, next, password, next)
  await tab.auth.signIn(next, password)
  // Another person's sign-in releases nothing: the sign-in itself is the only request. The held
  // ones go out after dana returns, and both answer with her address.
  expect(asked).toEqual(['/auth/v1/sign-in'])
  await tab.auth.signIn(dana, password)
  expect([(await late).data, (await later).data]).toEqual([dana, dana])
  await patient
  openBrowser(window.localStorage as unknown as Storage)
  expect(await openTab().auth.session()).toBeNull() // "Stay signed in" was not ticked
})

test('after a change of address, requests are sent again with a new token, and every tab gets both addresses', async () => {
  const [one, other] = [openTab(), openTab()]
  const told: string[] = []
  one.auth.onNewAddress((old, current) => told.push(`one: ${old} is ${current}`))
  other.auth.onNewAddress((old, current) => told.push(`other: ${old} is ${current}`))
  await one.auth.signIn(dana, password)
  tellOtherTabs()
  // A copy, because `one.events` keeps growing. The comparison below shows that a change of
  // address is not reported as a sign-in or sign-out.
  const events = [...one.events]

  const moved = 'dana.cohen@example.test'
  await db.sql`update identity.accounts set email = ${moved} where email = ${dana}`
  asked.length = 0
  const answers = await Promise.all([1, 2, 3].map(() => one.rpc('caller_email')))
  expect(answers.map(({ data }) => data)).toEqual([moved, moved, moved])
  // All three requests need a new token, but they must share one renewal.
  expect(asked.filter((path) => path.endsWith('renew'))).toHaveLength(1)
  tellOtherTabs()
  expect(told).toEqual([`one: ${dana} is ${moved}`, `other: ${dana} is ${moved}`])
  expect(one.events).toEqual(events)
  // Later tests sign in with dana's old address, so it has to be restored.
  await db.sql`update identity.accounts set email = ${dana} where email = ${moved}`
})

test('a request is never sent again as the next person who signs in', async () => {
  const next = 'next@example.test'
  await createAccount(db.sql, next, password, next)
  const sb = connect({
    url: server.url,
    key: server.settings.publishableKey,
    async fetch(address, init) {
      const answer = await fetch(address, init)
      // Signs the next person in before the client sees the 401. By the time it handles that
      // answer, the current session belongs to somebody else, so repeating the request would send
      // dana's call under the wrong name.
      if (answer.status === 401) await sb.auth.signIn(next, password)
      return answer
    },
  })
  await sb.auth.signIn(dana, password)
  await db.sql`delete from identity.sessions`
  expect((await sb.rpc('caller_email')).error?.status).toBe(401)
  expect((await sb.rpc('caller_email')).data).toBe(next)
})

test('without "Stay signed in", the session lasts across pages until the browser closes', async () => {
  await openTab().auth.signIn(dana, password, false)
  expect((await openTab().auth.session())?.email).toBe(dana)
  // Reopens the browser with the same `localStorage` but an empty `sessionStorage`, which is where
  // an unticked session must have been.
  const kept = openBrowser(window.localStorage as unknown as Storage)
  expect(await openTab().auth.session()).toBeNull()
  expect(kept.has('sb-session')).toBe(false)

  await openTab().auth.signIn(dana, password, true)
  openBrowser(kept)
  expect((await openTab().auth.session())?.email).toBe(dana)
})

test('in a browser that forbids storage, a session lasts for one page', async () => {
  const forbid = () => {
    throw new DOMException('The operation is insecure', 'SecurityError')
  }
  // Merely reading `window.localStorage` throws here, whereas `sessionStorage` can be reached but
  // throws when used. The client has to survive both and keep the session in memory.
  Object.defineProperty(window, 'localStorage', { get: forbid })
  vi.stubGlobal('sessionStorage', { getItem: forbid, setItem: forbid })
  const sb = openTab()
  expect((await sb.auth.signIn(dana, password, false)).error).toBeNull()
  expect((await sb.auth.session())?.email).toBe(dana)
})

test('in a browser whose storage is full, a session lasts until the tab closes', async () => {
  await openTab().auth.signIn(dana, password)
  // Only writing fails; the session from the first sign-in is still there to be read. Signing out
  // must therefore leave no copy behind, or the last page opened would find the old one.
  window.localStorage.setItem = () => {
    throw new DOMException('The quota has been exceeded', 'QuotaExceededError')
  }
  expect((await openTab().auth.signIn(dana, password)).error).toBeNull()
  const next = openTab()
  expect((await next.auth.session())?.email).toBe(dana)
  await next.auth.signOut()
  expect(await openTab().auth.session()).toBeNull()
})

test('a page opened by a sign-in link waits for the session before it reports who is signed in', async () => {
  await openTab().auth.sendLink('new@example.test', location.href)
  const { html } = standIns(server.settings).mail.sent.at(-1)!.body as { html: string }
  const link = /href="([^"]+)"/.exec(html)![1]!

  // Neither a lost connection nor a 503 may use up the link or remove it from the address.
  for (const fail of [offline, () => new Response(null, { status: 503 })]) {
    answerInstead = fail
    openBrowser(undefined, link)
    expect(await openTab().auth.session()).toBeNull()
    expect(location.href).toBe(link) // so that reloading the page can still succeed
  }
  answerInstead = null

  const tab = openTab()
  const session = (await tab.auth.session()) as Session
  expect(session.email).toBe('new@example.test')
  expect(location.href).toBe(`${server.url}/login/?x=1`)
  // `initial` already carries the email, so the tab did not first report that nobody was signed
  // in. The order of the two events is left open by sorting.
  expect(tab.events.sort()).toEqual(['initial new@example.test', 'signed-in new@example.test'])

  // The same link in a new browser gives no session the second time.
  openBrowser(undefined, link)
  const late = openTab()
  expect(await late.auth.session()).toBeNull()
  expect(late.events).toEqual(['initial'])
})

test('a link to another account replaces the signed-in person only if they agree', async () => {
  const stranger = 'stranger@example.test'
  const mailedLink = async () => {
    await openTab().auth.sendLink(stranger, location.href)
    const { html } = standIns(server.settings).mail.sent.at(-1)!.body as { html: string }
    return /href="([^"]+)"/.exec(html)![1]!
  }
  // Each round below takes one link, so three are mailed up front.
  const links = [await mailedLink(), await mailedLink(), await mailedLink()]
  const here = openBrowser()
  await openTab().auth.signIn(dana, password)
  // Selects no columns, since only the number of rows matters.
  const sessions = () => db.sql`
    select from identity.sessions join identity.accounts a on a.id = account_id where email = ${stranger}`

  const asked: string[] = []
  // Agreement comes last because it replaces dana's session in `here`, which the first two rounds
  // rely on. Without a `mayReplace` function the answer counts as a refusal.
  for (const answer of [undefined, false, true]) {
    openBrowser(here, links.pop())
    const tab = openTab(
      answer === undefined
        ? undefined
        : async (...people) => {
            asked.push(...people)
            return answer
          },
    )
    expect((await tab.auth.session())?.email).toBe(answer ? stranger : dana)
    expect(location.hash).toBe('')
    // A refused link must not leave a session for the stranger on the server either.
    expect(await sessions()).toHaveLength(answer ? 1 : 0)
  }
  // Only the two rounds with a function ask, each time naming the person here first and then the
  // one coming.
  expect(asked).toEqual([dana, stranger, dana, stranger])
})

test('strangers’ wrong guesses do not lock a person out on a phone they have used before', async () => {
  const { auth } = openTab()
  await auth.signIn(dana, password)
  await auth.signOut()
  for (let tries = 0; tries < 11; tries++) await guess()
  expect((await auth.signIn(dana, password)).error).toBeNull()
  // A new browser has nothing left from an earlier sign-in, so even the right password gets 429
  // after the 11 wrong guesses.
  openBrowser()
  expect((await openTab().auth.signIn(dana, password)).error?.status).toBe(429)
  // The tries are kept in the shared database, and would go on blocking dana in new browsers.
  await db.sql`delete from identity.tries`
})
