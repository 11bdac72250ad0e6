/*
 * Checks both ends of the accepted range, and that only a man needs `iliac`.
 */
import { expect, test } from 'vitest'
import { areComplete, type Girths } from './girths.ts'

/**
 * Waist and leg lie exactly on the limits, so the unchanged row proves that 15 and 250 are
 * accepted.
 */
const girths: Girths = { waist: 15, leg: 250, shoulders: 120, arm: 38, iliac: 95 }

test.each<[Partial<Girths>, man: boolean, woman: boolean]>([
  [{}, true, true],
  [{ iliac: null }, false, true],
  [{ waist: 14.9 }, false, false],
  [{ leg: 250.5 }, false, false],
  [{ arm: null }, false, false],
])('with %j: complete for a man %s, for a woman %s', (change, man, woman) => {
  const measured = { ...girths, ...change }
  expect([areComplete(measured, false), areComplete(measured, true)]).toEqual([man, woman])
})
