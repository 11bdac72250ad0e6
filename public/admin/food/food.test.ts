/*
 * Checks the prompt text for a menu and the reading of an answer, with plain literals in place of
 * a trainee and a model. The first test builds the prompt twice from the same facts, without and
 * with a file. The second passes a made-up answer through menuFrom.
 */
import { expect, test } from 'vitest'
import { rowFood } from '../../../domain/nutrition/foods.ts'
import { macroSum } from '../../../domain/nutrition/menu.ts'
import { menuFrom, menuPrompt } from './prompt.ts'

test('the AI gets what is known of the trainee, and an attached file replaces the method', () => {
  // The null gender and height must leave no trace: the expected line holds the age alone. The
  // three targets that are absent below show as a dash.
  const person = { gender: null, age: 15, height: null, current_weight: 82.5 }
  const asked = { request: 'חיטוב', person, targets: { calories: 2200 }, goal: 'powerlifting' }
  const prompt = menuPrompt({ ...asked, hasFile: false })
  for (const line of [
    'המתאמן: גיל 15',
    'משקל המתאמן: 82.5 ק"ג',
    'יעדי מאקרו: 2200 קל׳ | חלבון —ג׳ | פחמימה —ג׳ | שומן —ג׳',
    'מטרת המתאמן: powerlifting',
    '## חוקי קשיח:',
    'ביצה שלמה|60|85|7.5|0.5|6',
  ])
    expect(prompt).toContain(`\n${line}`)
  // Counts the lines made of a name and five numbers. The staples table has 43 foods, three of
  // them with null as their portion, which leaves 40.
  expect(prompt.match(/^[^|\n]+(\|[\d.]+){5}$/gm)).toHaveLength(40)
  const fromFile = menuPrompt({ ...asked, hasFile: true })
  expect(fromFile).toContain('חילוץ מקובץ מצורף')
  expect(fromFile).not.toContain('עקרונות התזונה')
})

test('a summary row is no meal, and foods that may replace an item become its alternatives', () => {
  const item = { food: 'חזה עוף מבושל', quantity: '100 גרם', calories: 165, protein: 31, carbs: 0, fat: 3.6 }
  const lunch = {
    meal: 'צהריים',
    day_type: 'any',
    items: [item],
    protein_options: ['פילה עוף', 'חד קרן'],
  }
  const sum = { meal: 'סה״כ יומי', items: [{ ...item, food: 'סה״כ' }] }
  const fillet = rowFood({ id: 0, name: 'פילה עוף', calories: 110, protein: 23, carbs: 0, fat: 1.5 })
  const { plan: meals } = menuFrom([lunch, sum], { request: '', hasFile: false }, [fillet])
  // Taken as a meal, the summary row would give two meals and 330 calories instead of 165.
  expect(meals).toHaveLength(1)
  expect(macroSum(meals.flatMap(({ items }) => items)).calories).toBe(165)
  // The lunch also offers a second option, but the foods passed in contain only the fillet, so
  // that option is left out.
  expect(meals[0]!.items[0]!.alternatives).toEqual([{ food_id: 0, name: 'פילה עוף' }])
})
