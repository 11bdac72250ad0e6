/*
 * Starts a server on a small test database and sends it HTTP requests, to check how many one
 * network may make before it gets 429. The server shares this process, so a test can switch the
 * limits on through visitorHeader and move the clock that the counters read. The counters live as
 * long as the network.ts module and no test clears them, so each test uses visitor addresses of
 * its own.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { trainee } from '../tests/people.ts'
import { testServer } from '../tests/server.ts'
import { networkOf } from './network.ts'
import { standIns } from './outside/stand-ins.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
vi.spyOn(console, 'log').mockImplementation(() => {})
const { mail } = standIns(server.settings)

const visitor = (address: string, token?: string) => async (path: string, body: object) => {
  const headers = { authorization: `Bearer ${token ?? server.settings.publishableKey}`, 'x-real-ip': address }
  const request = { method: 'POST', headers, body: JSON.stringify(body) }
  return (await fetch(server.url + path, request)).status
}
const link = (email: string) => ['/auth/v1/link', { email, return_to: server.url }] as const

test('with VISITOR_HEADER set, one network can have links mailed to 20 unknown addresses an hour; known users always get theirs', async () => {
  // The 30 requests run at once, so which of them pass isn't fixed; the test counts statuses
  // instead of expecting an order.
  const many = (ask: ReturnType<typeof visitor>, name: string) =>
    Promise.all(Array.from({ length: 30 }, (_, n) => ask(...link(`${name}${n}@example.test`))))
  expect(new Set(await many(visitor('5.5.5.5'), 'a'))).toEqual(new Set([200]))

  server.settings.visitorHeader = 'x-real-ip'
  mail.reset()
  const crowd = visitor('5.5.5.5')
  expect((await many(crowd, 'b')).filter((status) => status === 200)).toHaveLength(20)
  expect(await crowd(...link(trainee))).toBe(429) // the same answer for all, or it would reveal who has an account
  await vi.waitFor(() => expect(mail.sent.at(-1)!.body.to).toEqual([trainee]), 20_000)
  // 20 accepted strangers and the trainee make 21: the trainee's link was mailed although the
  // answer was 429.
  expect(mail.sent).toHaveLength(21)
  expect(await visitor('6.6.6.6')(...link('c@example.test'))).toBe(200)
})

test('100 leads and questionnaires an hour and 100 self-serve requests a day may come from one network, however their URL is written', async () => {
  server.settings.visitorHeader = 'x-real-ip'
  const ask = visitor('7.7.7.7')
  const request = { p_name: 'x', p_phone: null, p_waiver_version: 'v1' }
  const track = (n: number) =>
    [`/rest/v${n}/rpc/request_freelancer`, { ...request, p_email: `asks${n}@example.test` }] as const
  // An odd n writes the hyphen, an even n writes %2D, and track changes the version in the path.
  // All spellings must share one count.
  const kinds: ((n: number) => readonly [string, object])[] = [
    (n) => [`/functions/v1/lead${n % 2 ? '-' : '%2D'}capture`, { name: 'דנה', phone: `0505550${n + 100}` }],
    () => ['/functions/v1/intake-form', { full_name: 'דנה' }],
    track,
  ]
  for (const kind of kinds) {
    const answers: number[] = []
    for (let n = 0; n < 102; n++) answers.push(await ask(...kind(n)))
    expect([kind(0)[0], answers]).toEqual([kind(0)[0], [...Array(100).fill(200), 429, 429]])
  }

  // Only Date is faked, so the timers behind real requests keep running. An hour later the hourly
  // count has room again, but the daily one doesn't.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 })
  expect([await ask(...kinds[0]!(200)), await ask(...track(200))]).toEqual([200, 429])
  vi.useRealTimers()

  // Half of the day's requests are left for everybody else, and people who have signed in can ask for themselves.
  expect(await visitor('8.8.8.8')(...track(200))).toBe(200)
  // The address has used up its day, yet a signed-in person passes for their own email (201),
  // though not for another (202).
  const signedIn = visitor('7.7.7.7', await server.tokenOf('asks201@example.test'))
  expect([await signedIn(...track(201)), await signedIn(...track(202))]).toEqual([200, 429])
})

// 2001:db8::1 has two groups before the double colon and one after it, so five zeros complete the
// eight, and the first four remain.
test.each([
  ['addresses that the visitor sent are ignored', '1.1.1.1, 2.2.2.2', '2.2.2.2'],
  ['an IPv6 address counts by its first half', '2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['a shortened IPv6 address is expanded first', '2001:db8::1', '2001:db8:0:0'],
  ['an IPv4 address in IPv6 form stays whole', '::ffff:2.2.2.2', '::ffff:2.2.2.2'],
  ['a missing header gives no network', null, ''],
])('%s', (_rule, header, network) => expect(networkOf(header)).toBe(network))
