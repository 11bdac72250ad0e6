import { expect, test } from 'vitest'
import { fileFoods, findFood, foodFrom, rowFood, suggestedFoods, withOwnFoods } from './foods.ts'

const record = (product_id: number, description: string, rest: object = {}) => ({
  product_id,
  description,
  energy_value: '100',
  protein: '',
  carbohydrates: null,
  fat: '14.66',
  fiber: '',
  grams_per_unit: '175.0',
  grams_per_portion: null,
  grams_per_teaspoon: '0',
  grams_per_tablespoon: null,
  grams_per_cup: null,
  ...rest,
})
const row = (id: number, name: string, calories = 100) =>
  rowFood({ id, name, calories, protein: 1.25, carbs: null, fat: 0 })

test('the file’s texts become numbers; records without a name or without any energy stay out', () => {
  const foods = fileFoods([
    record(7, 'בייגלה '),
    record(8, ' '),
    record(9, 'מים', { energy_value: '0', protein: '0' }),
    record(10, 'אבקה', { energy_value: '', protein: '80' }),
  ])
  expect(foods.map(({ id }) => id)).toEqual([7, 10])
  expect(foods[0]).toMatchObject({ name: 'בייגלה', calories: 100, protein: 0, carbs: 0, fat: 14.7 })
  expect(foods[0]).toMatchObject({ unit_g: 175, tsp_g: null, cup_g: null })
})

test('own foods stand behind the file’s under negative ids, and merging again doubles none', () => {
  const file = fileFoods([record(7, 'אורז')])
  const rows = [{ ...row(3, 'אורז'), unit_g: 0 }]
  const foods = withOwnFoods(file, rows)
  expect(foods.map(({ id, protein, unit_g }) => [id, protein, unit_g])).toEqual([
    [7, 0, 175],
    [-3, 1.25, null],
  ])
  expect(withOwnFoods(file, rows)).toEqual(foods)
  expect(findFood('אורז', foods)?.id).toBe(7)
})

const names = ['גבינת קוטג׳ ביתית', "קוטג' 5% שומן", 'חלב', 'סטייק 200 גר״', 'אורז לבן מבושל', 'אורז', 'לחם']

test.each([
  ['קוטג׳  5% שומן ', "קוטג' 5% שומן"],
  ['סטייק 200 גר"', 'סטייק 200 גר״'],
  ['אורז', 'אורז'],
  // The first that contains it or lies inside it, not the closest.
  ['קוטג’', 'גבינת קוטג׳ ביתית'],
  ['חלבון ביצה', 'חלב'],
  ['לחם מלא', 'לחם'],
  ['טופו', undefined],
  [' ', undefined],
  [undefined, undefined],
])('%j means %j', (name, found) => {
  const foods = names.map((text, i) => row(i + 1, text))
  expect(findFood(name, foods)?.name).toBe(found)
  expect(findFood(name, [])).toBeNull()
})

test('from several lists the first exact name with calories is taken', () => {
  const table = [row(1, 'טופו', 0), row(2, 'אורז')]
  const own = [row(-1, 'טופו'), row(-2, 'אורז')]
  expect(foodFrom('טופו', table, own)?.id).toBe(-1)
  expect(foodFrom('אורז', table, own)?.id).toBe(2)
  expect(foodFrom('אור', table, own)).toBeNull()
})

test('at most 8 foods that contain the typed text are suggested, in their order', () => {
  const foods = Array.from({ length: 12 }, (_, i) => row(i, i % 4 ? `גבינה ${i}` : 'לחם'))
  expect(suggestedFoods(' גבינה', foods).map(({ id }) => id)).toEqual([1, 2, 3, 5, 6, 7, 9, 10])
  expect(suggestedFoods(' ', foods)).toEqual([])
})
