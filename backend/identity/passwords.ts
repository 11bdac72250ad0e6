/** Passwords as they are kept: hashed slowly, each with a salt of its own. */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

/** About a fifth of a second and 16 MB for each guess. */
const COST = { N: 2 ** 14, r: 8, p: 5 }
const LENGTH = 32

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const hash = await derive(password, salt, COST)
  return ['scrypt', COST.N, COST.r, COST.p, salt.toString('base64'), hash.toString('base64')].join('$')
}

/** Without a hash to compare it takes as long, so that the delay does not tell which addresses have accounts. */
export async function isPassword(password: string, stored: string | null | undefined): Promise<boolean> {
  const [, N, r, p, salt, hash] = (stored ?? nobodys).split('$')
  const given = await derive(password, Buffer.from(salt!, 'base64'), {
    N: Number(N),
    r: Number(r),
    p: Number(p),
  })
  return timingSafeEqual(given, Buffer.from(hash!, 'base64')) && Boolean(stored)
}

const nobodys = ['', COST.N, COST.r, COST.p, '', Buffer.alloc(LENGTH).toString('base64')].join('$')

const derive = (password: string, salt: Buffer, cost: typeof COST) =>
  new Promise<Buffer>((done, failed) => {
    scrypt(password, salt, LENGTH, cost, (error, hash) => (error ? failed(error) : done(hash)))
  })
