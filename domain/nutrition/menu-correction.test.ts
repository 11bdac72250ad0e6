/*
 * Checks which deviations count as a miss, what the correction prompt says about them, and when
 * the corrected menu replaces the first one. Small menus are built from items with chosen
 * calories, so each percentage can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { type Meal, newItem } from './menu.ts'
import { betterCorrection, correctionPrompt, macroDeviations } from './menu-correction.ts'

const item = (food: string, calories: number) => ({ ...newItem(), food, calories, protein: 20 })
const meal = (name: string, ...items: Meal['items']): Meal => ({ meal: name, items })

// The percentage is rounded before it is compared with 10. So 1105 (+10.5) becomes 11 and counts,
// while 895 (-10.5) becomes -10 and doesn't, as Math.round rounds halves up.
test.each([
  [1100, []],
  [1105, [11]],
  [895, []],
  [889, [-11]],
])('%i of 1,000 calories deviates by %j', (got, percentages) => {
  const plan = [meal('בוקר', item('א', got / 2), item('ב', got / 2))]
  expect(macroDeviations(plan, { calories: 1000, protein: 0 }).map(({ pct }) => pct)).toEqual(percentages)
})

test('days with calories of their own are checked too', () => {
  const ofDay = (day_type: string, calories: number) => ({ ...meal(day_type, item('א', calories)), day_type })
  // A training day sums to 1500 + 500 = 2000 and meets its own target, which replaces the 1200. A
  // rest day gets 1900 of 1500, or 27 % too much.
  const plan = [ofDay('any', 1500), ofDay('training', 500), ofDay('rest', 400)]
  const days = { training: 2000, rest: 1500 }
  expect(macroDeviations(plan, { calories: 1200, days })).toEqual([
    { label: 'קלוריות ביום מנוחה', target: 1500, got: 1900, pct: 27 },
  ])
})

test('a correction is accepted if it is complete and closer to the targets', () => {
  const targets = { calories: 1000 }
  const first = [meal('בוקר', item('א', 600)), meal('ערב', item('ב', 900))]
  const fixed = [meal('בוקר', item('א', 400)), meal('ערב', item('ב', 600))]
  const sum = meal('סה"כ', item('', 1000))
  expect(correctionPrompt(first, macroDeviations(first, targets), targets, '3 ביצים\nבבוקר')).toContain(
    '\nקלוריות: בתפריט 1500, היעד 1000 (סטייה +50%)\n\nיעדים: 1000 קל׳ | חלבון —ג׳ | פחמימה —ג׳ | שומן —ג׳\nהבקשה: "3 ביצים בבוקר"\n',
  )
  expect(betterCorrection(first, [...fixed, sum], targets)).toEqual(fixed)
  // An unchanged menu still has one deviation, and an equal count is no improvement.
  expect(betterCorrection(first, first, targets)).toBeNull()
  // Without dinner, the menu would meet the target.
  expect(betterCorrection(first, [meal('בוקר', item('א', 1000))], targets)).toBeNull()
})
