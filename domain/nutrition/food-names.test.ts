/*
 * Checks how typed Hebrew food names resolve against small lists built here. `findFood` tries the
 * same name, then general, longer and shorter ones, and gives one food or null. `typedFood`
 * instead takes a result of the ranked search, so rules that both must keep run in a loop over the
 * two. The order of each list is part of its test, because position decides between otherwise
 * equal matches.
 */
import { expect, test } from 'vitest'
import { findFood, isObviousMatch, suggestedFoods, typedFood } from './food-names.ts'
import { rowFood } from './foods.ts'

const row = (id: number, name: string, calories = 100) =>
  rowFood({ id, name, calories, protein: 1, carbs: 0, fat: 0 })
/**
 * Ids are positions in the list, starting at 0 in each call, so the ids expected below can be read
 * as indexes.
 */
const listed = (...names: string[]) => names.map((name, id) => row(id, name))

/**
 * Some cases below stay unmatched because of other foods in this list. Without "בצל", "פיתה בצל"
 * would find "פיתה", and without "פולי סויה", "גבינה צהובה מסויה" would find "גבינה צהובה".
 */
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

// Both pitas begin "פיתה מלאה קטנה"; the longer name wins, and the word left over doesn't point to
// another food.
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
  ['דג צהוב', undefined],
  ['בשר שמן', undefined],
  ['גבינת סויה', undefined],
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
  // `findFood` returns null for no match, which `?.` turns into the undefined of the table.
  expect(findFood(name, foods)?.name).toBe(found)
  expect(findFood(name, [])).toBeNull()
})

test('a general name has the values of a typical food, but keeps its name', () => {
  const protein = listed('גבינה לבנה 3%', 'לבן 3%', 'אבקת חלבון ויי', 'אמנון לפני בישול')
  for (const find of [findFood, typedFood]) {
    expect(find('אבקת חלבון', protein)).toEqual({ ...protein[2], id: 0, name: 'אבקת חלבון' })
    // The name comes from the general entry, not from the typed plural.
    expect(find('דגים לבנים', protein)).toEqual({ ...protein[3], id: 0, name: 'דג לבן' })
    // A listed food with the same roots replaces the general entry, so the coach's own values win.
    expect(find('אבקת חלבון', [...protein, row(-9, 'אבקת חלבון')])?.id).toBe(-9)
    expect(find('אבקת חלבון טבעונית', protein)).toBeNull()
    // Fruit salad comes first, so rank alone would pick it for "סלט".
    const salads = listed('סלט פירות', 'ירקות מאודים', 'סלט ירקות', 'סלט טונה')
    for (const name of ['סלט', 'ירקות', 'סלט קטן'])
      expect(find(name, salads)).toEqual({ ...salads[2], id: 0, name })
    expect(find('סלט פירות', salads)).toBe(salads[0])
  }
})

test("a coach's own food is found by its whole name only", () => {
  const own = row(-1, 'גבינה צהובה טבעונית')
  // The own food is first in the list and would win by rank if it weren't passed over for partial
  // names.
  const cheeses = [own, ...listed('גבינה לבנה', 'גבינה צהובה 9%')]
  for (const find of [findFood, typedFood]) {
    const found = (name: string) => find(name, cheeses)?.name
    expect(['גבינה', 'גבינה צהובה'].map(found)).toEqual(['גבינה לבנה', 'גבינה צהובה 9%'])
    expect(find('גבינה  צהובה טבעונית', cheeses)).toBe(own)
  }
})

test('the same name comes first, then cooked foods, then names with the words in any order', () => {
  const salmon = listed('סלט סלמון', 'סלמון לפני בישול', 'סלמון בתנור', 'ממרח סלמון', 'דג סלמון מעושן')
  const found = (typed: string) => suggestedFoods(typed, salmon).map(({ id }) => id)
  // A begun word costs 300 plus the rank: 302 for id 2, 304 for id 4, whose "דג" is skipped as a
  // kind, and 516 for id 1, as raw food ranks 215 lower. Ids 0 and 3 add 700 for starting with
  // another word.
  expect(found('סלמ')).toEqual([2, 4, 1, 0, 3])
  expect(found('מעושן סל')).toEqual([4])
  expect(found('טונה')).toEqual([])
  expect(found(' ')).toEqual([])
  expect(suggestedFoods('לחם', listed(...Array.from({ length: 12 }, (_, i) => `לחם ${i}`)))).toHaveLength(8)
})

test('a food whose name only contains the typed text is no obvious match', () => {
  // Only the head of the name counts: "טונה" here, but "חזה עוף" below, because "חזה" is a kind
  // and the head runs on to the next word.
  expect(isObviousMatch('מים', row(1, 'טונה במים'))).toBe(false)
  expect(isObviousMatch('עו', row(1, 'חזה עוף צלוי'))).toBe(true)
})
