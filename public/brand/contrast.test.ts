/*
 * Checks how dark colours are lightened and which ink suits a background.
 */
import { expect, test } from 'vitest'
import { inkOn, standingOut } from './contrast.ts'

test.each([
  ['#000000', '#696969'],
  ['#111', '#6a6a6a'],
  ['#1a1a5e', '#666695'],
  ['#FF6B00', '#FF6B00'],
  ['#fff', '#fff'],
])('%s is worn as %s', (colour, worn) => expect(standingOut(colour)).toBe(worn))

// "#ffff" and "ivory" yield NaN parts, and NaN is never above the threshold, hence white.
test.each([
  ['#fff', 'dark'],
  ['FACC15', 'dark'],
  ['#FF6B00', 'white'],
  ['#0f172a', 'white'],
  ['#ffff', 'white'],
  ['ivory', 'white'],
])('letters on %s are %s', (colour, ink) => expect(inkOn(colour)).toBe(ink))
