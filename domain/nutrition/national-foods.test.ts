/*
 * Checks that raw nutrition records are converted to rounded numbers and trimmed names, or
 * rejected as a whole.
 */
import { expect, test } from 'vitest'
import { nationalFood } from './national-foods.ts'

test('missing values of a record become 0, and halves are rounded up', () => {
  // 3.25 becomes 3.3, while calories and sodium are rounded to whole numbers. The unit in "4.7 g"
  // is ignored, and the absent fiber field counts as 0.
  const record = {
    shmmitzrach: ' חלב 3% ',
    english_name: '  ',
    food_energy: '95.5',
    protein: 3.25,
    carbohydrates: '4.7 g',
    total_fat: null,
    sodium: '12.5',
  }
  const food = {
    name: 'חלב 3%',
    name_en: null,
    kcal: 96,
    protein: 3.3,
    carbs: 4.7,
    fat: 0,
    fiber: 0,
    sodium: 13,
  }
  expect(nationalFood(record)).toEqual(food)
})

test.each([
  { shmmitzrach: '  ', food_energy: 5 },
  { shmmitzrach: null, food_energy: 5 },
  { shmmitzrach: 'מים', food_energy: '' },
  { shmmitzrach: 'מים', food_energy: null },
])('%j is rejected', (record) => expect(nationalFood(record)).toBe(null))
