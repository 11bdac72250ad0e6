/** Hashes and checks passwords, with a slow hash and a separate salt for each. */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { Limiter } from '../limiter.ts'

/** Makes each attempt cost about 0.2 s and 16 MB. */
const COST = { N: 2 ** 14, r: 8, p: 5 }
const LENGTH = 32

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const hash = await derive(password, salt, COST)
  return ['scrypt', COST.N, COST.r, COST.p, salt.toString('base64'), hash.toString('base64')].join('$')
}

/**
 * Checks a password. Takes just as long without a stored hash, so that the delay doesn't reveal which addresses have
 * accounts. `isKnown` puts people on a known device ahead of everybody else in the queue.
 */
export async function isPassword(
  password: string,
  stored: string | null | undefined,
  { isKnown = false } = {},
): Promise<boolean> {
  const [, N, r, p, salt, hash] = (stored ?? DUMMY_HASH).split('$')
  const cost = { N: Number(N), r: Number(r), p: Number(p) }
  const given = await derive(password, Buffer.from(salt!, 'base64'), cost, isKnown)
  return timingSafeEqual(given, Buffer.from(hash!, 'base64')) && Boolean(stored)
}

const DUMMY_HASH = ['', COST.N, COST.r, COST.p, '', Buffer.alloc(LENGTH).toString('base64')].join('$')

/** Node's thread pool has four threads, which also read files. Passwords use only half of them. */
const limiter = new Limiter(2)
/** Means about ten seconds of waiting. */
const MOST_WAITING = 100

/** Whether the queue is so long that new sign-ins should be refused. */
export const isCrowded = (): boolean => limiter.waiting >= MOST_WAITING

const derive = (password: string, salt: Buffer, cost: typeof COST, isFirst = false): Promise<Buffer> =>
  limiter.run(
    () => promisify<string, Buffer, number, typeof COST, Buffer>(scrypt)(password, salt, LENGTH, cost),
    { isFirst },
  )
