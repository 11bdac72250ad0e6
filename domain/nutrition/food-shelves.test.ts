/*
 * Checks the path of a library food from file record to page: its shelf, its place in the sorted
 * list, the search, and the contents of a typed amount.
 */
import { expect, test } from 'vitest'
import { contentOf, foodsOn, libraryFoods, shelfOf } from './food-shelves.ts'
import type { FoodFileRecord } from './foods.ts'

// The order of the shelves decides when several fit: "יוגורט תות" has pieces of the protein, fruit
// and dairy shelves, and protein is checked first.
test.each([
  ['פלח אבטיח', 'פירות'],
  ['אבקת תבלין קארי', 'כללי'],
  ['חלב', 'כללי'],
  ['חלב 3%', 'חלבי'],
  ['יוגורט תות', 'מקור חלבון'],
  ['עוגה עם קצפת', 'פחמימות'],
  ['שוקולד מריר', 'חלבי'],
])('%s is on the shelf %s', (name, shelf) => expect(shelfOf(name)).toBe(shelf))

/**
 * The cast lets a test leave out fields, which the conversion reads as 0, or as null for household
 * measures.
 */
const record = (product_id: number, description: string, more: Partial<FoodFileRecord>) =>
  ({ product_id, description, ...more }) as FoodFileRecord

test('every record is kept and found by its Hebrew or English name, and missing measures are null', () => {
  const foods = libraryFoods([
    record(2, 'תפוח ', { english_description: ' Apple ', energy_value: '52.04', grams_per_unit: '175.0' }),
    record(1, 'אורז', { energy_value: null }),
  ])
  expect(foods.map(({ name, calories, unit_g }) => [name, calories, unit_g])).toEqual([
    ['אורז', 0, null],
    ['תפוח', 52, 175],
  ])
  const found = (search: string) => foodsOn(foods, null, search).map(({ id }) => id)
  // The search text is trimmed and lowercased, so " aP" finds "Apple".
  expect([found(' aP'), found('תפוח'), found('x')]).toEqual([[2], [2], []])
  expect(foodsOn(foods, 'פחמימות', '').map(({ id }) => id)).toEqual([1])
})

test('values are calculated from the typed amount, not from the rounded grams that are stored', () => {
  const [food] = libraryFoods([record(1, 'שקדים', { energy_value: '579', protein: '21.15', sodium: '1' })])
  // 579 × 1.506 is 871.97, so 872; grams rounded to 151 would give 874. Protein is first rounded
  // to 21.2 per 100 grams, then gives 31.9.
  expect(contentOf(food!, 150.6)).toMatchObject({ calories: 872, protein: 31.9, sodium: 2 })
})
