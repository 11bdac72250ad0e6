/*
 * Checks the hint that compares the chosen goal with the card's, and which card goals a menu can
 * take over.
 */
import { expect, test } from 'vitest'
import { goalHint, menuGoalOf } from './menu-goal.ts'

// "toString" exists on every plain object, so it must count as no goal rather than find an
// inherited function.
test.each([
  ['cut', 'cut', '✓ לפי כרטיס הלקוח'],
  ['cut', 'mass', '⚠️ בכרטיס: מסה · התפריט הזה ייבנה לחיטוב'],
  ['cut', 'toString', 'אין מטרה בכרטיס הלקוח — התפריט ייבנה לחיטוב'],
  ['', 'peak_week', 'בכרטיס הלקוח: פיק וויק — בחר מטרה לתפריט'],
  ['', '', 'בחר מטרה לתפריט'],
])('a menu for %j on a card with the goal %j: %s', (chosen, cardGoal, text) => {
  expect(goalHint(chosen, cardGoal, false).text).toBe(text)
})

test('menus can be built for only three of a card’s goals', () => {
  // "peak_week" has a name for display but no menu of its own, so the coach has to choose.
  expect(['mass', 'peak_week', 'constructor', ''].map(menuGoalOf)).toEqual(['mass', '', '', ''])
})
