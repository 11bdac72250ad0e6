/*
 * Checks when a menu brings a warning. Its goal must be "cut" or its calories too low for the
 * body, and then age or weight for height must also speak against losing fat.
 */
import { expect, test } from 'vitest'
import type { BodyFacts } from './body-facts.ts'
import { adviceOnMenu } from './fat-loss.ts'

/**
 * The limit is 1,405 × 0.95 ≈ 1,335 kcal, so 1,300 brings advice and 1,400 doesn't.
 */
const girl: BodyFacts = { gender: 'female', age: 15, height: 158, current_weight: 42 } // burns 1,405 kcal
/**
 * 59 / 1.8² ≈ 18.2, just under the limit of 18.5.
 */
const thin: BodyFacts = { gender: 'male', age: 30, height: 180, current_weight: 59 }
const woman: BodyFacts = { gender: 'female', age: 30, height: 165, current_weight: 70 }
/**
 * The age alone is enough to warn about a cut, but without height and weight the calories can't be
 * judged, so 1,200 gives null.
 */
const unknown: BodyFacts = { gender: null, age: 17, height: null, current_weight: null }

test.each<[who: string, BodyFacts, goal: string, calories: number, advice: RegExp | null]>([
  ['15, to lose fat', girl, 'cut', 0, /לפני גיל 18.*רופא/],
  ['15, to build muscle', girl, 'mass', 0, null],
  ['15, to build muscle on too little food', girl, 'mass', 1300, /לפני גיל 18/],
  ['15, with what the body burns', girl, 'recomp', 1400, null],
  ['underweight, to lose fat', thin, 'cut', 2500, /נמוך ביחס לגובה.*רופא/],
  ['underweight, on too little food', thin, '', 1700, /נמוך ביחס לגובה/],
  ['an adult, to lose fat', woman, 'cut', 1300, null],
  ['17, of unknown size', unknown, 'cut', 0, /לפני גיל 18/],
  ['17, of unknown size, with calories', unknown, 'mass', 1200, null],
])('advice on a menu for somebody who is %s', (_who, person, goal, calories, advice) => {
  const given = adviceOnMenu(person, { goals: [goal], calories })
  if (advice) expect(given).toMatch(advice)
  else expect(given).toBeNull()
})
