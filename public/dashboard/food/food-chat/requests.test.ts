import { expect, test } from 'vitest'
import type { Recipe } from '../day/libraries.ts'
import { chatSystem } from './requests.ts'

test('a question stays short however many recipes there are, and each type of meal has some', () => {
  const recipes = Array.from({ length: 600 }, (_, index) => ({
    name: `מתכון ${index}`,
    type: index < 500 ? 'בשרי' : 'חלבי',
    ingredients: Array.from({ length: 40 }, () => 'עגבניות שרי חצויות'),
  })) as Recipe[]
  const left = { calories: 600, protein: 40, carbs: 60, fat: 20 }
  const question = chatSystem(left, [], recipes)
  expect(question.length).toBeLessThan(30_000)
  expect(question.match(/\[חלבי\]/g)).toHaveLength(30)
})
