/*
 * Builds tiles with `tilesIn`, turns them into log rows with `rowsOfMeal`, and feeds those rows
 * back as if they had been stored. The page is in the same position after a reload: the choices
 * are gone, and only the rows tell what was eaten. Since the menu may change in between, the tests
 * also settle when rows still belong to a planned meal and when they get a tile of their own.
 */
import { expect, test } from 'vitest'
import { offerOf } from '../../../../domain/nutrition/alternatives.ts'
import { type Meal, type MealItem, newItem } from '../../../../domain/nutrition/menu.ts'
import type { FoodRow } from './rows.ts'
import { onDay, rowsOfMeal, swapKey, type Tile, tilesIn } from './tiles.ts'

/**
 * The protein has two decimals on purpose: 10.06 must be logged as 10.1, while calories are logged
 * as whole numbers.
 */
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
/**
 * Option 0 is the meal's own items and option 1 its first variant, so a pick of 1 for meal 0 takes
 * the tuna.
 */
const nothing = { picks: new Map(), swaps: new Map() }
const day = '2026-12-25'
const always = () => true
const tileOf = (meal: Meal, choices = {}, rows: FoodRow[] = []): Tile =>
  tilesIn([meal], always, { ...nothing, ...choices }, rows)[0]!
const eaten = (tile: Tile) => rowsOfMeal(tile, day).map((row) => ({ ...row, state: 'stored' }) as FoodRow)

test('the logged grams are the weight in the quantity, else its leading number, else 100; items without a name are not logged', () => {
  const logged = (choices = {}) =>
    rowsOfMeal(tileOf(meal, choices), day).map(({ food_name, grams, calories, protein }) => [
      food_name,
      grams,
      calories,
      protein,
    ])
  // The 240 g in brackets win over the 1.5 in front of them. The eggs have no weight, so their
  // count of 2 is logged.
  expect(logged()).toEqual([
    ['עוף', 175, 100, 10.1],
    ['ביצים', 2, 143, 10.1],
    ['אורז', 240, 100, 10.1],
  ])
  const swaps = new Map([[swapKey(0, 0), swapFor(meal.items[0]!)]])
  // The turkey replaces the chicken's 100 calories: 100 / 147 gives 68 g, and 68 g hold 30.1 ×
  // 0.68 = 20.5 g of protein.
  expect(logged({ swaps })[0]).toEqual(['הודו', 68, 100, 20.5])
  // Replacements apply only to the first option.
  expect(logged({ swaps, picks: new Map([[0, 1]]) })).toEqual([['טונה', 100, 120, 10.1]])
})

test('foods that move to another day leave the keys of their own day to the same meal there', () => {
  const logged = eaten(tileOf(meal))
  const moved = logged.map((row) => onDay(row, '2026-12-22'))
  // The comparison includes `entry`. A moved row needs the very key that the meal gets on its new
  // day, or marking the meal there would add it a second time.
  expect(moved).toEqual(rowsOfMeal(tileOf(meal), '2026-12-22').map((row) => ({ ...row, state: 'stored' })))
  // A key that wasn't made from the day and the meal has to survive the move unchanged.
  expect(onDay({ ...logged[0]!, entry: 'typed' }, '2026-12-22').entry).toBe('typed')
})

test('a meal counts as eaten when a row has exactly its name, and is marked as unsaved until that row is stored', () => {
  const row = (meal_type: string, state: FoodRow['state'] = 'stored') => ({ meal_type, state }) as FoodRow
  const stateOf = (...rows: FoodRow[]) => {
    const { isEaten, isUnsaved } = tileOf(meal, {}, rows)
    return [isEaten, isUnsaved]
  }
  // The first row lacks the prefix of menu meals, and the second only begins with this meal's
  // name.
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
  // The outer tile gets the rows but no choices, so it has to recover the option from the log.
  // Both options have the same two foods, and only their amounts differ.
  const shown = (choices: object) => {
    const { option, totals } = tileOf(lunch, {}, eaten(tileOf(lunch, choices)))
    return [option, totals.calories]
  }
  expect(shown({})).toEqual([0, 295])
  // The variant's 247.5 calories are logged as 248, and 130 for the rice make 378.
  expect(shown({ picks: new Map([[0, 1]]) })).toEqual([1, 378])
  // The turkey is weighed to match the chicken's 165 calories, so the total stays at 295.
  expect(shown({ swaps: new Map([[swapKey(0, 0), swapFor(lunch.items[0]!)]]) })).toEqual([0, 295])
})

const named = (name: string, ...items: MealItem[]): Meal => ({ meal: name, items })
const breakfast = named('בוקר', item('ביצה', '2 ביצים', 143), item('לחם', '60 גרם', 102))
const dinner = named('ערב', item('טונה', '160 גרם', 186), item('פיתה', 'יחידה', 123))

/** What the trainee sees of each meal after she has eaten `meals` and the menu has changed to `menu`. */
const after = (meals: Meal[], menu: Meal[], isShown: (meal: Meal) => boolean = always) =>
  tilesIn(
    menu,
    isShown,
    nothing,
    meals.flatMap((meal) => eaten(tileOf(meal))),
  ).map(({ meal, isEaten, totals, planned, items }) => [
    `${meal.meal}${isEaten ? ' ✓' : ''}`,
    totals.calories,
    planned.calories,
    items.map(({ item }) => `${item.food} ${item.quantity}`.trim()).join(', '),
  ])

test('an eaten meal shows what was eaten, whatever the coach changes in the menu', () => {
  const larger = named('בוקר', breakfast.items[0]!, item('לחם', '180 גרם', 306))
  const both = 'ביצה 2 ביצים, לחם 60 גרם'
  const supper = { ...dinner, meal: 'ארוחת ערב' }
  expect(after([breakfast], [breakfast])).toEqual([['בוקר ✓', 245, 245, both]])
  // 143 + 102 = 245 were eaten, while the menu now plans 143 + 306 = 449. The eggs keep the menu's
  // wording, but the bread no longer fits its 180 g and shows the logged weight.
  expect(after([breakfast], [larger])).toEqual([['בוקר ✓', 245, 449, 'ביצה 2 ביצים, לחם 60g']])
  // Renamed.
  expect(after([dinner], [breakfast, supper])).toEqual([
    ['בוקר', 245, 245, both],
    ['ארוחת ערב ✓', 309, 309, 'טונה 160 גרם, פיתה יחידה'],
  ])
  // Removed, or for another kind of day.
  const gone = ['ערב ✓', 309, 0, 'טונה 160g, פיתה 100g']
  // A meal known only from the log has 0 planned calories and shows logged grams. The pita's
  // quantity has no number, so it was logged as 100 g.
  expect(after([dinner], [breakfast])).toEqual([['בוקר', 245, 245, both], gone])
  expect(after([dinner], [breakfast, dinner], ({ meal }) => meal === 'בוקר')).toEqual([
    ['בוקר', 245, 245, both],
    gone,
  ])
  // Another meal that allows these foods as alternatives isn't the one that was eaten.
  const alike = dinner.items.map((item) => ({
    ...item,
    food: 'עוף',
    alternatives: [{ food_id: 1, name: item.food }],
  }))
  expect(after([dinner], [named('לילה', ...alike)]).map(([name]) => name)).toEqual(['לילה', 'ערב ✓'])
  // Removed, and another meal has the same foods. It hasn't been eaten.
  for (const [gone, other] of [
    ['ערב', 'צהריים'],
    ['ביניים 1', 'ביניים 2'],
    ['ביניים', 'ביניים ב׳'],
  ] as const)
    expect(after([{ ...dinner, meal: gone }], [{ ...dinner, meal: other }]).map(([name]) => name)).toEqual([
      other,
      `${gone} ✓`,
    ])
  // Two meals have the foods of the one that is gone. Neither is known to be it.
  expect(after([dinner], [supper, { ...dinner, meal: 'ערב קל' }]).map(([name]) => name)).toEqual([
    'ארוחת ערב',
    'ערב קל',
    'ערב ✓',
  ])
})
