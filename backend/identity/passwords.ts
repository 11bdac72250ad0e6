/** Passwords as they are kept: hashed slowly, each with a salt of its own. */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { Gate } from '../gate.ts'

/** About a fifth of a second and 16 MB for each guess. */
const COST = { N: 2 ** 14, r: 8, p: 5 }
const LENGTH = 32

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const hash = await derive(password, salt, COST)
  return ['scrypt', COST.N, COST.r, COST.p, salt.toString('base64'), hash.toString('base64')].join('$')
}

/**
 * Without a hash to compare it takes as long, so that the delay does not tell which addresses have accounts. Who is
 * known is served before a crowd of strangers.
 */
export async function isPassword(
  password: string,
  stored: string | null | undefined,
  { isKnown = false } = {},
): Promise<boolean> {
  const [, N, r, p, salt, hash] = (stored ?? nobodys).split('$')
  const cost = { N: Number(N), r: Number(r), p: Number(p) }
  const given = await derive(password, Buffer.from(salt!, 'base64'), cost, isKnown)
  return timingSafeEqual(given, Buffer.from(hash!, 'base64')) && Boolean(stored)
}

const nobodys = ['', COST.N, COST.r, COST.p, '', Buffer.alloc(LENGTH).toString('base64')].join('$')

/** Node works on four slow things at once, files among them: passwords leave half of that to the others. */
const gate = new Gate(2)
/** Some ten seconds of waiting. */
const MOST_WAITING = 100

/** So many passwords wait that nobody should stand in line behind them. */
export const isCrowded = (): boolean => gate.waiting >= MOST_WAITING

const derive = (password: string, salt: Buffer, cost: typeof COST, isFirst = false): Promise<Buffer> =>
  gate.pass(
    () => promisify<string, Buffer, number, typeof COST, Buffer>(scrypt)(password, salt, LENGTH, cost),
    { isFirst },
  )
