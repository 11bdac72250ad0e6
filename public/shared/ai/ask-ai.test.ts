/*
 * Checks where `withoutHalfLine` cuts: at the last line break, else after the last sentence end
 * before a space, else nowhere.
 */
import { expect, test } from 'vitest'
import { withoutHalfLine } from './ask-ai.ts'

test.each([
  ['🍽️ חביתה\n• ביצים — 120g\n• לח', '🍽️ חביתה\n• ביצים — 120g'],
  ['אל תלחץ מעל הראש. החלף את לחיצת הכתפיים ב', 'אל תלחץ מעל הראש.'],
  ['אל תלחץ מעל', 'אל תלחץ מעל'],
])('an answer that ended in the middle, %j, is shown without its half line', (text, shown) => {
  expect(withoutHalfLine({ text, isCut: true })).toBe(shown)
  expect(withoutHalfLine({ text, isCut: false })).toBe(text)
})
