/*
 * Checks the order and the limit of the password queue, using a cheap hash so that over a hundred
 * attempts finish quickly.
 */
import { expect, test } from 'vitest'
import { isCrowded, isPassword } from './passwords.ts'

test('a known device does not wait behind a hundred strangers, and every attempt gets its turn', async () => {
  const quick = ['scrypt', 1024, 8, 1, 'c2FsdA==', Buffer.alloc(32).toString('base64')].join('$')
  const served: string[] = []
  const guess = async (who: string) => {
    await isPassword('guess', quick, { isKnown: who === 'known' })
    served.push(who)
  }
  // Two attempts run and 100 wait, exactly the number at which `isCrowded` turns true.
  const crowd = Array.from({ length: 102 }, () => guess('stranger'))
  expect(isCrowded()).toBe(true)
  await guess('known')
  expect(served.length).toBeLessThan(6)
  await Promise.all(crowd)
  expect([isCrowded(), served.length]).toEqual([false, 103])
})
