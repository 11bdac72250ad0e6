import { expect, test } from 'vitest'
import { standingOut } from './contrast.ts'

test.each([
  ['#000000', '#696969'],
  ['#111', '#6a6a6a'],
  ['#1a1a5e', '#666695'],
  ['#FF6B00', '#FF6B00'],
  ['#fff', '#fff'],
])('%s is worn as %s', (colour, worn) => expect(standingOut(colour)).toBe(worn))
