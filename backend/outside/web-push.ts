/**
 * Creates notifications for browsers by the web push standard. They are encrypted, so that the browser's maker can
 * deliver but not read them (RFC 8291), and signed to prove that they come from this installation (RFC 8292).
 */
import { createCipheriv, createECDH, createPrivateKey, hkdfSync, randomBytes, sign } from 'node:crypto'

/** The subscription that a browser created when its user allowed notifications. */
export interface Subscription {
  endpoint: string
  keys: { p256dh: string; auth: string }
}

const CURVE = 'prime256v1'
const HOUR = 3600
/** How long a notification is kept for a device that is offline, in seconds. */
const KEPT = 24 * HOUR

/** The browser makers' servers. Users store their own subscriptions, so the server must not call any other address. */
const MAKERS =
  /^(fcm\.googleapis\.com|(.+\.)?(push\.services\.mozilla\.com|notify\.windows\.com|push\.apple\.com))$/

/** Returns the subscription in a stored text, or null if it is something else, such as a phone's id. */
export function subscriptionIn(text: string): Subscription | null {
  if (!text.startsWith('{')) return null
  try {
    const { endpoint, keys } = JSON.parse(text) as Subscription
    const { protocol, hostname, port } = new URL(endpoint)
    const isKnown = protocol === 'https:' && !port && MAKERS.test(hostname)
    return isKnown && bytes(keys.p256dh).length === 65 && bytes(keys.auth).length === 16
      ? { endpoint, keys }
      : null
  } catch {
    return null
  }
}

/** Returns the public key, which pages give to the browser when they subscribe. */
export function publicHalf(key: string): string {
  return pairOf(key).getPublicKey('base64url')
}

export function pushRequest(key: string, sender: string, { endpoint, keys }: Subscription, message: string) {
  return {
    method: 'POST',
    headers: {
      authorization: `vapid t=${tokenFor(new URL(endpoint).origin, sender, key)}, k=${publicHalf(key)}`,
      'content-encoding': 'aes128gcm',
      'content-type': 'application/octet-stream',
      ttl: String(KEPT),
      urgency: 'high',
    },
    body: encrypted(message, keys),
  }
}

/** Encrypts a message so that only this browser can read it. Each message needs a new salt and key pair. */
export function encrypted(
  message: string,
  { p256dh, auth }: Subscription['keys'],
  salt: Uint8Array = randomBytes(16),
  pair = freshPair(),
): Uint8Array<ArrayBuffer> {
  const [its, ours] = [bytes(p256dh), pair.getPublicKey()]
  const derive = (from: Uint8Array, by: Uint8Array, info: Uint8Array, length: number) =>
    new Uint8Array(hkdfSync('sha256', from, by, info, length))
  const shared = pair.computeSecret(its)
  const secret = derive(shared, bytes(auth), Buffer.concat([Buffer.from('WebPush: info\0'), its, ours]), 32)
  const key = derive(secret, salt, Buffer.from('Content-Encoding: aes128gcm\0'), 16)
  const nonce = derive(secret, salt, Buffer.from('Content-Encoding: nonce\0'), 12)
  const cipher = createCipheriv('aes-128-gcm', key, nonce)
  const recordSize = Buffer.from([0, 0, 16, 0])
  const end = Buffer.from([2])
  return Buffer.concat([
    salt,
    recordSize,
    Buffer.from([ours.length]),
    ours,
    cipher.update(Buffer.concat([Buffer.from(message), end])),
    cipher.final(),
    cipher.getAuthTag(),
  ])
}

function tokenFor(audience: string, sender: string, key: string): string {
  const part = (record: object) => Buffer.from(JSON.stringify(record)).toString('base64url')
  const exp = Math.floor(Date.now() / 1000) + 12 * HOUR
  const content = `${part({ typ: 'JWT', alg: 'ES256' })}.${part({ aud: audience, exp, sub: sender })}`
  const publicKey = pairOf(key).getPublicKey()
  const jwk = {
    kty: 'EC',
    crv: 'P-256',
    d: key,
    x: publicKey.subarray(1, 33).toString('base64url'),
    y: publicKey.subarray(33).toString('base64url'),
  }
  const signer = { key: createPrivateKey({ format: 'jwk', key: jwk }), dsaEncoding: 'ieee-p1363' } as const
  return `${content}.${sign('sha256', Buffer.from(content), signer).toString('base64url')}`
}

function pairOf(key: string) {
  const pair = createECDH(CURVE)
  pair.setPrivateKey(key, 'base64url')
  return pair
}

function freshPair() {
  const pair = createECDH(CURVE)
  pair.generateKeys()
  return pair
}

const bytes = (text: string): Buffer => Buffer.from(text, 'base64url')
