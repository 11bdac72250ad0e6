/*
 * Checks how food lists are built: file records are parsed and filtered, and a coach's rows are
 * put before them, where name lookup meets them first.
 */
import { expect, test } from 'vitest'
import { findFood } from './food-names.ts'
import { fileFoods, rowFood, withOwnFoods } from './foods.ts'

/**
 * The defaults mix empty text, null, "0" and decimals, so each record also tests how missing
 * numbers are read.
 */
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

test('the file’s texts become numbers, and records without a name or without energy are left out', () => {
  const foods = fileFoods([
    record(7, 'בייגלה '),
    record(8, ' '),
    record(9, 'מים', { energy_value: '0', protein: '0' }),
    record(10, 'אבקה', { energy_value: '', protein: '80' }),
  ])
  // Energy or protein is enough to stay: 10 has no energy but 80 g of protein, while 9 has neither
  // and 8 has a blank name.
  expect(foods.map(({ id }) => id)).toEqual([7, 10])
  expect(foods[0]).toMatchObject({ name: 'בייגלה', calories: 100, protein: 0, carbs: 0, fat: 14.7 })
  expect(foods[0]).toMatchObject({ unit_g: 175, tsp_g: null, cup_g: null })
})

test('own foods precede the file’s, with negative ids, and merging again duplicates none', () => {
  const file = fileFoods([record(7, 'אורז')])
  const rows = [{ ...row(3, 'אורז'), unit_g: 0 }]
  const foods = withOwnFoods(file, rows)
  // The row's id 3 is negated and its unit weight of 0 becomes null. Its protein stays 1.25, as
  // only file values are rounded to tenths.
  expect(foods.map(({ id, protein, unit_g }) => [id, protein, unit_g])).toEqual([
    [-3, 1.25, null],
    [7, 0, 175],
  ])
  expect(withOwnFoods(file, rows)).toEqual(foods)
  expect(findFood('אורז', foods)?.id).toBe(-3)
})
