import { createECDH, createPublicKey, verify } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import { readSettings } from '../settings.ts'
import { outsideOf } from './outside.ts'
import { standIns } from './stand-ins.ts'
import { encrypted, publicHalf, pushRequest, subscriptionIn } from './web-push.ts'

// The example in RFC 8291, appendix A.
const browser = {
  endpoint: 'https://fcm.googleapis.com/fcm/send/1',
  keys: {
    p256dh: 'BCVxsr7N_eNgVRqvHtD0zTZsEc6-VV-JvLexhqUzORcxaOzi6-AYWXvTBHm4bjyPjs7Vd8pZGH6SRpkNtoIAiw4',
    auth: 'BTBZMqHH6r4Tts7J_aSIgg',
  },
}
const secrets = { TOKEN_SECRET: 'a', PUBLISHABLE_KEY: 'b', ADMIN_DB_KEY: 'c', ONESIGNAL_APP_ID: 'app' }
const texts = { headings: { he: 'שלום', en: 'שלום' }, contents: { he: 'הגיע', en: 'הגיע' } }

afterEach(() => vi.restoreAllMocks())

test('a message is encrypted exactly as in the standard’s example', () => {
  // The result depends on the salt and the sender's key pair, so both are fixed to the example's
  // values. Otherwise the bytes couldn't be compared.
  const pair = createECDH('prime256v1')
  pair.setPrivateKey('yfWPiYE-n46HLnH0KqZOF1fJJU3MYrct3AELtAQ-oRw', 'base64url')
  const salt = Buffer.from('DGv6ra1nlYgDCS1FRnbzlw', 'base64url')
  const body = encrypted('When I grow up, I want to be a watermelon', browser.keys, salt, pair)
  expect(Buffer.from(body).toString('base64url')).toBe(
    'DGv6ra1nlYgDCS1FRnbzlwAAEABBBP4z9KsN6nGRTbVYI_c7VJSPQTBtkgcy27mlmlMoZIIgDll6e3vCYLocInmYWAmS6TlzAC8wEqKK6PBru3jl7A_yl95bQpu6cVPTpK4Mqgkf1CXztLVBSt2Ks3oZwbuwXPXLWyouBWLVWGNWQexSgSxsj_Qulcy4a-fN',
  )
})

test('notifications are signed with the key that pages subscribe with, so browsers’ makers can verify the sender', () => {
  const { webPushKey } = readSettings(secrets).outside
  const { headers } = pushRequest(webPushKey, 'https://site.example', browser, 'היי')
  const [, token, key] = headers.authorization.match(/^vapid t=(.+), k=(.+)$/)!
  expect(key).toBe(publicHalf(webPushKey))
  const [header, claims, signature] = token!.split('.')
  // The public key is an uncompressed point of 65 bytes: one byte for the format, then 32 for x
  // and 32 for y. A JWK needs the two halves separately.
  const point = Buffer.from(key!, 'base64url')
  const [x, y] = [point.subarray(1, 33), point.subarray(33)].map((half) => half.toString('base64url'))
  const signer = createPublicKey({ format: 'jwk', key: { kty: 'EC', crv: 'P-256', x, y } })
  // The signature covers the encoded header and claims, joined by a dot. Tokens carry it as two
  // plain numbers in a row, while Node expects DER unless `ieee-p1363` is set.
  expect(
    verify(
      'sha256',
      Buffer.from(`${header}.${claims}`),
      { key: signer, dsaEncoding: 'ieee-p1363' },
      Buffer.from(signature!, 'base64url'),
    ),
  ).toBe(true)
  // The audience is only the origin of the endpoint, without its path.
  expect(JSON.parse(Buffer.from(claims!, 'base64url').toString())).toMatchObject({
    aud: 'https://fcm.googleapis.com',
    sub: 'https://site.example',
  })
})

test('a stored subscription can make the server call only browsers’ makers', () => {
  // Replaces only the endpoint and keeps valid keys, so a refusal can come only from the address.
  const stored = (endpoint: string) => subscriptionIn(JSON.stringify({ ...browser, endpoint })) !== null
  for (const host of [
    'fcm.googleapis.com',
    'updates.push.services.mozilla.com',
    'wns2-par02p.notify.windows.com',
    'web.push.apple.com',
  ])
    expect([host, stored(`https://${host}/x`)]).toEqual([host, true])
  // Each address breaks the rule in another way, such as plain HTTP, another port, or an accepted
  // name that is only the beginning of the host or stands before an "@".
  for (const endpoint of [
    'http://fcm.googleapis.com/x',
    'https://localhost/x',
    'https://169.254.169.254/x',
    'https://fcm.googleapis.com.example.test/x',
    'https://fcm.googleapis.com:8443/x',
    'https://fcm.googleapis.com@example.test/x',
    '/x',
  ])
    expect([endpoint, stored(endpoint)]).toEqual([endpoint, false])
  // Unreadable text gives null and doesn't throw, because `deliver` passes every id through here,
  // those of phones too.
  expect(['{', '{}', '{"endpoint":1}', 'phone'].map(subscriptionIn)).toEqual([null, null, null, null])
})

test('phones share one request, browsers get one each, and subscriptions that no longer exist are returned', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const settings = readSettings(secrets)
  const { push } = standIns(settings)
  const at = (id: number) => JSON.stringify({ ...browser, endpoint: `https://fcm.googleapis.com/${id}` })
  const send = (...ids: string[]) =>
    outsideOf(settings).push({ include_subscription_ids: ids, ...texts, web_url: 'https://site/dashboard/' })

  // "{broken" counts as neither a phone nor a browser, so it appears in no list. The browser comes
  // first, because the phones' result is added after all browsers are done.
  expect(await send('phone 1', at(1), 'phone 2', '{broken')).toEqual({
    taken: [at(1), 'phone 1', 'phone 2'],
    gone: [],
    waiting: [],
  })
  expect(push.sent.map(({ url, body }) => [url, body])).toEqual([
    [
      expect.stringMatching(/\/api\/v1\/notifications$/),
      {
        app_id: 'app',
        include_subscription_ids: ['phone 1', 'phone 2'],
        ...texts,
        web_url: 'https://site/dashboard/',
      },
    ],
    ['https://fcm.googleapis.com/1', { title: 'שלום', body: 'הגיע', url: 'https://site/dashboard/' }],
  ])
  // Without phones, the replies go to the browsers in order: 410 means gone, no answer means
  // waiting, and the third gets the usual answer.
  push.next({ status: 410 })
  push.next({ unreachable: true })
  expect(await send(at(1), at(2), at(3))).toEqual({ taken: [at(3)], gone: [at(1)], waiting: [at(2)] })
  // Devices that a further attempt can't reach are not waited for.
  for (const [status, waits] of [
    [400, false],
    [401, true],
    [429, true],
    [503, true],
  ] as const) {
    push.next({ status })
    expect([status, await send('phone 1')]).toEqual([
      status,
      { taken: [], gone: [], waiting: waits ? ['phone 1'] : [] },
    ])
  }
})

test('in production, browsers get encrypted notifications even without a push service key', async () => {
  const call = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(null, { status: 201 }))
  const outside = outsideOf(readSettings({ ...secrets, NODE_ENV: 'production' }))
  expect(
    await outside.push({ include_subscription_ids: [JSON.stringify(browser), 'phone'], ...texts }),
  ).toEqual({ taken: [JSON.stringify(browser)], gone: [], waiting: ['phone'] })
  // One call in total: the request for the phone stops before `fetch`, and its 503 puts the phone
  // among those waiting.
  expect(call.mock.calls).toEqual([[browser.endpoint, expect.objectContaining({ method: 'POST' })]])
  const { body } = call.mock.calls[0]![1] as { body: Uint8Array }
  expect(Buffer.from(body).toString()).not.toContain('שלום')
})
