/*
 * Checks the ink on both sides of the 0.6 brightness limit, and white for malformed colours.
 */
import { expect, test } from 'vitest'
import { inkOn } from './ink.ts'

test.each([
  ['#fff', 'dark'],
  ['FACC15', 'dark'],
  ['#FF6B00', 'white'],
  ['#0f172a', 'white'],
  ['#ffff', 'white'],
  ['ivory', 'white'],
])('letters on %s are %s', (colour, ink) => expect(inkOn(colour)).toBe(ink))
