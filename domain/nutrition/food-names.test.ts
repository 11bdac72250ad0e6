import { expect, test } from 'vitest'
import { findFood, isObviousMatch, suggestedFoods } from './food-names.ts'
import { rowFood } from './foods.ts'

const row = (id: number, name: string, calories = 100) =>
  rowFood({ id, name, calories, protein: 1, carbs: 0, fat: 0 })
const listed = (...names: string[]) => names.map((name, id) => row(id, name))

const foods = listed(
  ...[
    'טונה במים',
    'חזה עוף צלוי',
    'סלמון בתנור',
    'סלמון לפני בישול',
    'ביצה',
    'חביתה',
    'גבינה צהובה',
    'פיתה',
    'פיתה מלאה',
  ],
  ...[
    'תפוח אדמה לפני בישול',
    'תפוח',
    'חטיף גרנולה תפוחים',
    'עגבניה',
    'בצל',
    'חלב',
    'שמן זית',
    'חמאה',
    "קוטג' 5%",
    'בייגל',
    'פולי סויה',
  ],
)

test.each([
  // Different quote marks, spelling, number and gender.
  ['קוטג׳  5%', "קוטג' 5%"],
  ['עגבנייה', 'עגבניה'],
  ['תפוחים', 'תפוח'],
  ['ביצים', 'ביצה'],
  // Shorter or longer than the food's name.
  ['עוף', 'חזה עוף צלוי'],
  ['שמן', 'שמן זית'],
  ['פיתה מלאה קטנה', 'פיתה מלאה'],
  ["גבינת קוטג' 5% שומן", "קוטג' 5%"],
  // Older names, from before the list distinguished raw from cooked food.
  ['סלמון', 'סלמון לפני בישול'],
  ['דג סלמון', 'סלמון לפני בישול'],
  ['תפו"א', 'תפוח אדמה לפני בישול'],
  // Similar names of other foods must not match.
  ['מים', undefined],
  ['תה', undefined],
  ['מרק בצל', undefined],
  ['טוסט גבינה צהובה', undefined],
  ['ביצה עם גבינה', undefined],
  ['פיתה בצל', undefined],
  ['סלמון מעושן', undefined],
  ['חמאת קשיו', undefined],
  ['חלב סויה', undefined],
  ['שמנת', undefined],
  ['גבינה צהובה טבעונית', undefined],
  ['גבינה צהובה צמחית', undefined],
  ['גבינה צהובה 9%', undefined],
  ['חלב נטול לקטוז', undefined],
  ['חלב לקטו-פרי', undefined],
  ['גבינה צהובה מסויה', undefined],
  ['גבינה צהובה רזה', undefined],
  ['חמאה דלת שומן', undefined],
  ['סלמון לייט', undefined],
  ['בייגלה', undefined],
  [' ', undefined],
  [undefined, undefined],
])('%j finds %j', (name, found) => {
  expect(findFood(name, foods)?.name).toBe(found)
  expect(findFood(name, [])).toBeNull()
})

test('the same name comes first, then cooked foods, then names with the words in any order', () => {
  const salmon = listed('סלט סלמון', 'סלמון לפני בישול', 'סלמון בתנור', 'ממרח סלמון', 'דג סלמון מעושן')
  const found = (typed: string) => suggestedFoods(typed, salmon).map(({ id }) => id)
  expect(found('סלמ')).toEqual([2, 4, 1, 0, 3])
  expect(found('מעושן סל')).toEqual([4])
  expect(found('טונה')).toEqual([])
  expect(found(' ')).toEqual([])
  expect(suggestedFoods('לחם', listed(...Array.from({ length: 12 }, (_, i) => `לחם ${i}`)))).toHaveLength(8)
})

test('a food whose name only contains the typed text is no obvious match', () => {
  expect(isObviousMatch('מים', row(1, 'טונה במים'))).toBe(false)
  expect(isObviousMatch('עו', row(1, 'חזה עוף צלוי'))).toBe(true)
})
