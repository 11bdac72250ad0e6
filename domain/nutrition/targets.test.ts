/*
 * Checks when a calorie target needs a question before it is stored, and how a menu's meals, the
 * card's targets and the calories typed by the coach combine into the targets of a kind of day.
 */
import { expect, test } from 'vitest'
import { type DayKind, type Meal, newItem, valuesFrom } from './menu.ts'
import { isUnusualTarget, targetsOfDay, targetsOfMenu } from './targets.ts'

// The limit is a third of the last target: 2230 / 3 is about 743, so 1500 (730 away) passes and
// 1480 (750 away) doesn't. Null and 0 mean no target and need no question.
test.each([
  [164, 1642, true],
  [1500, 2230, false],
  [1480, 2230, true],
  [3000, 2230, true],
  [2000, null, false],
  [999, null, true],
  [16420, null, true],
  [null, 2000, false],
  [0, 2000, false],
])('a target of %s calories after one of %s needs a question: %s', (calories, last, isUnusual) => {
  expect(isUnusualTarget(calories, last)).toBe(isUnusual)
})

test('each kind of day has its own targets, and the card holds those of a training day', () => {
  const meal = (calories: number, day_type?: string): Meal => ({
    meal: 'ארוחה',
    ...(day_type && { day_type }),
    items: [{ ...newItem(), calories, protein: 50 }],
  })
  // The meal without a day type counts on every day, so a training day has 1646 + 933 = 2579
  // calories and a rest day 1646.
  const plan = [meal(1646), meal(933, 'training')]
  const menu = { plan, day_targets: null }
  const card = targetsOfMenu(menu)
  expect([card.calories, card.protein]).toEqual([2579, 100])
  const onDay = (kind: DayKind, of: Parameters<typeof targetsOfDay>[2] = menu, onCard = card) =>
    targetsOfDay(kind, onCard, of)
  expect(onDay('training')).toEqual(card)
  expect([onDay('rest').calories, onDay('rest').protein]).toEqual([1646, 50])
  // What the coach typed for a kind of day comes first.
  const typed = { plan, day_targets: { training: 2600, rest: 1800 } }
  expect([onDay('training', typed).calories, onDay('rest', typed).calories]).toEqual([2600, 1800])
  expect(targetsOfMenu(typed).calories).toBe(2600)
  // This plan doesn't tell days apart, so the sum of its meals is returned before the typed 2600
  // is looked at.
  expect(targetsOfMenu({ plan: [meal(1646)], day_targets: typed.day_targets }).calories).toBe(1646)
  // A menu with the same meals every day doesn't change the card's targets, nor does one without targets set any.
  expect(onDay('rest', { plan: [meal(1646)], day_targets: { rest: 1800 } })).toEqual(card)
  const none = valuesFrom(() => 0)
  expect(onDay('rest', menu, none)).toEqual(none)
})
