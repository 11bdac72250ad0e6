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

const visitor = (address: string) => async (path: string, body: object) => {
  const headers = { apikey: server.settings.publishableKey, 'x-real-ip': address }
  const request = { method: 'POST', headers, body: JSON.stringify(body) }
  return (await fetch(server.url + path, request)).status
}
const link = (email: string) => ['/auth/v1/link', { email, return_to: server.url }] as const

test('with VISITOR_HEADER set, one network can have links mailed to 20 unknown addresses an hour; known users always get theirs', async () => {
  const many = (ask: ReturnType<typeof visitor>, name: string) =>
    Promise.all(Array.from({ length: 30 }, (_, n) => ask(...link(`${name}${n}@example.test`))))
  expect(new Set(await many(visitor('5.5.5.5'), 'a'))).toEqual(new Set([200]))

  server.settings.visitorHeader = 'x-real-ip'
  mail.reset()
  const crowd = visitor('5.5.5.5')
  expect((await many(crowd, 'b')).filter((status) => status === 200)).toHaveLength(20)
  expect(await crowd(...link(trainee))).toBe(429) // the same answer for all, or it would reveal who has an account
  await vi.waitFor(() => expect(mail.sent.at(-1)!.body.to).toEqual([trainee]), 20_000)
  expect(mail.sent).toHaveLength(21)
  expect(await visitor('6.6.6.6')(...link('c@example.test'))).toBe(200)
})

test('100 leads, 100 questionnaires and 10 self-serve requests may come from one network an hour, however their URL is written', async () => {
  server.settings.visitorHeader = 'x-real-ip'
  const ask = visitor('7.7.7.7')
  const request = { p_name: 'x', p_phone: null, p_waiver_version: 'v1' }
  const kinds: [most: number, kind: (n: number) => readonly [string, object]][] = [
    [
      100,
      (n) => [`/functions/v1/lead${n % 2 ? '-' : '%2D'}capture`, { name: 'דנה', phone: `0505550${n + 100}` }],
    ],
    [100, () => ['/functions/v1/intake-form', { full_name: 'דנה' }]],
    [10, (n) => [`/rest/v${n}/rpc/request_freelancer`, { ...request, p_email: `asks${n}@example.test` }]],
  ]
  for (const [most, kind] of kinds) {
    const answers: number[] = []
    for (let n = 0; n < most + 2; n++) answers.push(await ask(...kind(n)))
    expect([kind(0)[0], answers]).toEqual([kind(0)[0], [...Array(most).fill(200), 429, 429]])
  }
})

test('one network can’t use up the self-serve requests that everybody shares in a day', async () => {
  server.settings.visitorHeader = 'x-real-ip'
  const ask = visitor('8.8.8.8')
  const stored: number[] = []
  vi.useFakeTimers({ toFake: ['Date'] })
  for (let hour = 0; hour < 23; hour++) {
    for (let n = 0; n < 10; n++) {
      const p_email = `day${hour}-${n}@example.test`
      stored.push(
        await ask('/rest/v1/rpc/request_freelancer', {
          p_name: 'x',
          p_phone: null,
          p_waiver_version: 'v1',
          p_email,
        }),
      )
    }
    vi.setSystemTime(Date.now() + 3_600_000)
  }
  vi.useRealTimers()
  expect(stored.filter((status) => status === 200)).toHaveLength(30)
  expect(stored.at(-1)).toBe(429)
})

test.each([
  ['addresses that the visitor sent are ignored', '1.1.1.1, 2.2.2.2', '2.2.2.2'],
  ['an IPv6 address counts by its first half', '2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['a shortened IPv6 address is expanded first', '2001:db8::1', '2001:db8:0:0'],
  ['an IPv4 address in IPv6 form stays whole', '::ffff:2.2.2.2', '::ffff:2.2.2.2'],
  ['a missing header gives no network', null, ''],
])('%s', (_rule, header, network) => expect(networkOf(header)).toBe(network))
