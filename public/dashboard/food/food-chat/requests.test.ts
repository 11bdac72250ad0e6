/*
 * Checks what the food chat tells the AI: that the instructions stay short with a huge recipe
 * library, and that the rest of the day is divided correctly among the meals still to come. Both
 * tests start from the same remaining values.
 */
import { expect, test } from 'vitest'
import type { Recipe } from '../day/libraries.ts'
import { mealsLeft } from './meals-left.ts'
import { chatSystem } from './requests.ts'

const left = { calories: 2537, protein: 186, carbs: 246, fat: 69 }

test('a question stays short however many recipes there are, and each type of meal has some', () => {
  // The second type starts only after 500 others, so simply cutting the list after the first
  // recipes would lose it. The ingredients alone come to over 400,000 characters, far above the
  // limit below.
  const recipes = Array.from({ length: 600 }, (_, index) => ({
    name: `מתכון ${index}`,
    type: index < 500 ? 'בשרי' : 'חלבי',
    ingredients: Array.from({ length: 40 }, () => 'עגבניות שרי חצויות'),
  })) as Recipe[]
  const question = chatSystem({ left, meals: [], time: '09:10', gender: 'female', foods: [], recipes })
  expect(question.length).toBeLessThan(30_000)
  expect(question.match(/\[חלבי\]/g)).toHaveLength(30)
  expect(question).toContain('לשון נקבה')
})

/**
 * The calories add up to 2200, so breakfast's part of 2537 is 2537 × 500 / 2200, rounded to 577.
 * Fat is 0 in every meal, which `mealsLeft` must handle without dividing by zero.
 */
const menu = [
  ['ארוחת בוקר', 500, 30],
  ['צהריים', 800, 60],
  ['ביניים', 200, 20],
  ['ערב', 700, 50],
].map(([name, calories, protein]) => ({
  name: String(name),
  values: { calories: Number(calories), protein: Number(protein), carbs: 50, fat: 0 },
}))

// Each case overrides some defaults and lists the expected calories per meal. With breakfast
// logged, 2537 is divided over the other 1700, so lunch gets 1194. Without a menu at 9, the shares
// of 25, 35, 10 and 30 percent apply. At 19 only dinner is left and gets everything.
test.each([
  ['in the morning, breakfast gets its part of the menu', { planned: menu }, '577 923 231 807'],
  ['a meal logged without the menu is over', { planned: menu, logged: ['בוקר', 'אחר'] }, '1194 298 1045'],
  ['dinner as the last meal gets what is left', { planned: menu.slice(3) }, '2537'],
  ['after the whole menu, nothing is planned', { planned: [] }, ''],
  ['without a menu, by the hour', { hasMenu: false }, '634 888 254 761'],
  ['without a menu, in the evening', { hasMenu: false, hour: 19 }, '2537'],
  ['whoever has eaten too much gets nothing', { left: { ...left, calories: -90 }, planned: menu }, '0 0 0 0'],
])('%s', (_, day, calories) => {
  const meals = mealsLeft({ left, planned: [], hasMenu: true, logged: [], hour: 9, ...day })
  expect(meals.map(({ values }) => values.calories).join(' ')).toBe(calories)
})
