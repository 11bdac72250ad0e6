/*
 * Checks that `isBlocked` judges a link by the last part of its path, so `/join/friends/` passes,
 * whatever its query or fragment says.
 */
import { expect, test } from 'vitest'
import { isBlocked } from './blocked.ts'

test.each([
  ['/join/', true],
  ['/join/index.html', true],
  ['../peptides-terms.html', true],
  ['https://coach.example/checkout/?plan=3#pay', true],
  ['intake/#a?b', true],
  ['/joined/', false],
  ['/join/friends/', false],
  ['/coach/?next=/join/', false],
  ['#join', false],
  ['/', false],
])('%s is blocked in the app: %s', (target, is) => expect(isBlocked(target)).toBe(is))
