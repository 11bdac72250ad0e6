/*
 * Checks how stored menus become complete meals and how sums, day targets and pasted names are
 * calculated from them. Untyped rows go through `stripNonMeals`, which completes each record,
 * drops rows of sums and then gives names to nameless meals. The other tests build typed meals
 * with two small helpers and call the pure functions directly, so no test depends on another.
 */
import { expect, test } from 'vitest'
import {
  guessMealKind,
  type Meal,
  mealAverage,
  mealKind,
  newItem,
  planSum,
  stripNonMeals,
  withDayTarget,
  withPasted,
} from './menu.ts'

const food = (calories: number, protein = 0) => ({ ...newItem(), food: 'אורז', calories, protein })
const meal = (calories: number, rest: Partial<Meal> = {}): Meal => ({
  meal: 'צהריים',
  items: [food(calories)],
  ...rest,
})

// The pattern is anchored to the start of the name, after optional spaces, so "ארוחת סיכום" stays
// a meal although it contains the word for a sum. An empty name isn't a sum either; that row is
// kept and gets a name later.
test.each([
  ['סיכום יומי', true],
  [' סה"כ יומי', true],
  ['סה״כ', true],
  ['סהכ', true],
  ['סך-הכל ליום', true],
  ['TOTAL', true],
  ['Summary of the day', true],
  ['ארוחת סיכום', false],
  ['סהר', false],
  ['', false],
])('a row named %j is a sum and not a meal: %s', (name, isSum) => {
  const { plan, dropped } = stripNonMeals([{ meal: name, items: [food(2000)] }])
  expect([plan.length, dropped]).toEqual(isSum ? [0, 1] : [1, 0])
})

test('meals of any writer become complete and keep unknown values', () => {
  // `null` isn't a record, so it is the one dropped row. Text "78" becomes the number 78 and the
  // unreadable "x" becomes 0. An empty `variants` list is left out of the result, while unknown
  // fields such as `day_type` pass through as they are.
  const stored = [
    null,
    {
      meal: 'בוקר',
      day_type: 'rest',
      fat_options: ['שקדים'],
      items: [{ food: 'ביצה', calories: '78', fat: 'x' }],
    },
    { items: null, variants: [{ label: 'אופציה 2' }] },
    { meal: 'ערב', items: [], variants: [] },
  ]
  expect(stripNonMeals(stored)).toEqual({
    dropped: 1,
    plan: [
      {
        meal: 'בוקר',
        day_type: 'rest',
        fat_options: ['שקדים'],
        items: [{ food: 'ביצה', quantity: '', calories: 78, protein: 0, carbs: 0, fat: 0 }],
      },
      { meal: 'ארוחה', items: [], variants: [{ label: 'אופציה 2', items: [] }] },
      { meal: 'ערב', items: [] },
    ],
  })
  for (const none of [null, {}, 'תפריט']) expect(stripNonMeals(none)).toEqual({ plan: [], dropped: 0 })
})

test('a meal without a name is called by its kind, which the trainee’s food log refers to', () => {
  // Existing names are reserved before numbers are given: the first snack becomes "ביניים 2"
  // because the third meal, further down, already has the plain name. A name of spaces counts as
  // missing.
  const unnamed = [{ meal_type: 'snack' }, {}, { meal: 'ביניים' }, { meal: ' ', meal_type: 'snack' }, {}]
  const names = stripNonMeals(unnamed).plan.map(({ meal }) => meal)
  expect(names).toEqual(['ביניים 2', 'ארוחה', 'ביניים', 'ביניים 3', 'ארוחה 2'])
})

// The order of the patterns decides when several match: "ביניים בוקר" has signs of both a snack
// and a breakfast, and breakfast is tried first.
test.each([
  ['לפני  האימון', 'pre'],
  ['Pre-Workout shake', 'pre'],
  ['שייק אחרי אימון', 'post'],
  ['לפני השינה', 'night'],
  ['ביניים בוקר', 'breakfast'],
  ['ארוחת צהריים', 'lunch'],
  ['ארוחת ערב', 'dinner'],
  ['סלט מעורב', ''],
  ['נשנוש', 'snack'],
  ['ארוחה 2', ''],
])('a meal named %j is of the kind %j', (name, kind) => {
  expect(guessMealKind(name)).toBe(kind)
  // A stored `meal_type` wins over whatever the name suggests.
  expect(mealKind({ meal: name, meal_type: 'lunch', items: [] })).toBe('lunch')
})

test('a day’s sum has the meals of its kind, with the average of each meal’s options', () => {
  const options = [500, 400].map((calories) => ({ label: '', items: [food(calories)] }))
  const menu = [
    meal(600, { variants: options }),
    meal(900, { day_type: 'any' }),
    meal(500.5, { day_type: 'training' }),
    meal(300, { day_type: 'rest' }),
  ]
  expect(mealAverage(menu[0]!, 'calories')).toBe(500)
  // The first meal counts as (600 + 500 + 400) / 3 = 500. Training is the default kind: 500 + 900
  // + 500.5 = 1900.5, rounded once at the end to 1901. Rest is 500 + 900 + 300 = 1700.
  expect([planSum(menu, 'calories'), planSum(menu, 'calories', 'rest')]).toEqual([1901, 1700])
  expect(planSum([], 'protein')).toBe(0)
})

test('a typed day target is a whole number above 0, or is removed', () => {
  expect(withDayTarget(null, 'rest', '2450.7')).toEqual({ rest: 2450 })
  expect(withDayTarget({ rest: 2450, training: 2800 }, 'rest', '0')).toEqual({ training: 2800 })
  // Text that isn't a number parses to NaN, which fails the comparison with 0 just as -5 does.
  // With its last target gone, the result is null and not an empty record.
  for (const typed of ['', '-5', 'x']) expect(withDayTarget({ rest: 2450 }, 'rest', typed)).toBeNull()
})

test('a pasted meal is marked as a copy only if its name is taken', () => {
  const named = (...names: string[]) => names.map((name) => ({ meal: name, items: [] }))
  const pasted = (menu: string[], ...copied: string[]) =>
    withPasted(named(...menu), named(...copied)).map(({ meal }) => meal)
  // Each kind of day may have its own breakfast.
  expect(pasted([], 'בוקר', 'בוקר', 'ערב')).toEqual(['בוקר', 'בוקר', 'ערב'])
  expect(pasted(['בוקר'], 'בוקר', 'ערב')).toEqual(['בוקר', 'בוקר (עותק)', 'ערב'])
  // Both names in the menu need a new copy name. The old copy suffix is removed before a number is
  // tried, so "בוקר (עותק)" becomes "בוקר (עותק 3)" and not a copy of a copy.
  expect(pasted(['בוקר', 'בוקר (עותק)'], 'בוקר', 'בוקר (עותק)')).toEqual([
    ...['בוקר', 'בוקר (עותק)'],
    ...['בוקר (עותק 2)', 'בוקר (עותק 3)'],
  ])
})
