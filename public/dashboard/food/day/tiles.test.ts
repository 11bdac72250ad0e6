import { expect, test } from 'vitest'
import { offerOf } from '../../../../domain/nutrition/alternatives.ts'
import { type Meal, type MealItem, newItem } from '../../../../domain/nutrition/menu.ts'
import type { FoodRow } from './rows.ts'
import { rowsOfMeal, swapKey, tileOf } from './tiles.ts'

const item = (food: string, quantity: string, calories = 100): MealItem => ({
  ...newItem(),
  food,
  quantity,
  calories,
  protein: 10.06,
})
const meal: Meal = {
  meal: 'צהריים',
  items: [
    item('עוף', '175 גרם'),
    item('ביצים', '2 ביצים', 143.4),
    item('אורז', '1.5 כוסות (240 גרם)'),
    item('', '10 גרם'),
  ],
  variants: [{ label: '', items: [item('טונה', 'קופסה', 120)] }],
}
const turkey = { id: 1, name: 'הודו', calories: 147, protein: 30.1, carbs: 0, fat: 2.1 }
const swapFor = (item: MealItem) => offerOf(item, 'הודו', [turkey])!
const nothing = { picks: new Map(), swaps: new Map() }

test('the logged grams are the weight in the quantity, else its leading number, else 100; items without a name are not logged', () => {
  const logged = (choices = {}) =>
    rowsOfMeal(tileOf(meal, 3, { ...nothing, ...choices }, []), '2026-12-25').map(
      ({ food_name, grams, calories, protein }) => [food_name, grams, calories, protein],
    )
  expect(logged()).toEqual([
    ['עוף', 175, 100, 10.1],
    ['ביצים', 2, 143, 10.1],
    ['אורז', 240, 100, 10.1],
  ])
  const swaps = new Map([[swapKey(3, 0), swapFor(meal.items[0]!)]])
  expect(logged({ swaps })[0]).toEqual(['הודו', 68, 100, 20.5])
  // Replacements apply only to the first option.
  expect(logged({ swaps, picks: new Map([[3, 1]]) })).toEqual([['טונה', 100, 120, 10.1]])
})

test('a meal counts as eaten when a row has exactly its name, and is marked as unsaved until that row is stored', () => {
  const row = (meal_type: string, state: FoodRow['state'] = 'stored') => ({ meal_type, state }) as FoodRow
  const stateOf = (...rows: FoodRow[]) => {
    const { isEaten, isUnsaved } = tileOf(meal, 0, nothing, rows)
    return [isEaten, isUnsaved]
  }
  expect(stateOf(row('צהריים'), row('plan__צהריים שבת'))).toEqual([false, false])
  expect(stateOf(row('plan__צהריים'))).toEqual([true, false])
  expect(stateOf(row('plan__צהריים', 'unsaved'))).toEqual([true, true])
})

test('after a reload, an eaten meal still shows the option and the replaced food that were logged', () => {
  const lunch = {
    ...meal,
    items: [
      { ...item('עוף', '100 גרם', 165), alternatives: [{ food_id: 1, name: 'הודו' }] },
      item('אורז', '100 גרם', 130),
    ],
    variants: [{ label: '', items: [item('עוף', '150 גרם', 247.5), item('אורז', '100 גרם', 130)] }],
  }
  const shown = (picks: [number, number][], swaps: [string, ReturnType<typeof swapFor>][]) => {
    const logged = rowsOfMeal(
      tileOf(lunch, 0, { picks: new Map(picks), swaps: new Map(swaps) }, []),
      '2026-12-25',
    )
    const { option, totals } = tileOf(
      lunch,
      0,
      nothing,
      logged.map((row) => ({ ...row, state: 'stored' }) as FoodRow),
    )
    return [option, Math.round(totals.calories)]
  }
  expect(shown([], [])).toEqual([0, 295])
  expect(shown([[0, 1]], [])).toEqual([1, 378])
  expect(shown([], [[swapKey(0, 0), swapFor(lunch.items[0]!)]])).toEqual([0, 295])
})
