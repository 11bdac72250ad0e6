/*
 * Checks how an option of a meal is matched to the meal's first option by swapping, balancing and
 * trimming foods. A small food table supplies values per 100 grams, and `item` scales them to a
 * weight, so the expected grams can be worked out by hand. Nearly all tests compare against the
 * same `lunch`, which has 595.9 kcal and 16 g of fat; a change to it or to the table shifts the
 * expected amounts.
 */
import { expect, test } from 'vitest'
import { findFood } from './food-names.ts'
import { rowFood } from './foods.ts'
import { type MealItem, newItem } from './menu.ts'
import { balanceVariant, convertByRole, fatExcess, swapVariantItem, trimFat } from './option-items.ts'

// biome-ignore format: a table reads best with a food on each line
const foods = ([
  ['חזה עוף', 165, 31, 0, 3.6],
  ['סלמון', 206, 22, 0, 12.4],
  ['אורז', 130, 2.7, 28, 0.3],
  ['ביצה', 150, 12.5, 0.7, 10],
  ['שמן זית', 884, 0, 0, 100],
  ['מלפפון', 15, 0.7, 2, 0.1],
  ['ברוקולי', 34, 2.8, 4, 0.4],
] as const).map(([name, calories, protein, carbs, fat], id) => rowFood({ id, name, calories, protein, carbs, fat }))
const find = (name: string) => findFood(name, foods)

/**
 * `quantity` can be replaced by another text for the same weight, which tests how the amount is
 * read. The food must be in the table, or reading its values throws.
 */
const item = (food: string, grams: number, quantity = `${grams} גרם`): MealItem => {
  const { calories, protein, carbs, fat } = find(food)!
  const [kcal, p, c, f] = [calories, protein, carbs, fat].map((value) => (value * grams) / 100)
  return { ...newItem(), food, quantity, calories: kcal!, protein: p!, carbs: c!, fat: f! }
}
const option = (...items: MealItem[]) => ({ label: 'אופציה 2', items })
const lunch = { meal: 'צהריים', items: [item('חזה עוף', 150), item('אורז', 200), item('שמן זית', 10)] }

test('a swapped food has as much of the macro as the first option’s item at the same index', () => {
  // The amount comes from the 150 g of chicken in `lunch`, not from the egg being replaced: 46.5 g
  // of protein / 22 × 100 = 211 g of salmon.
  const swap = swapVariantItem(lunch, option(item('ביצה', 60), item('אורז', 100)), 0, ' סלמון', foods)
  expect(swap).toEqual({
    option: option(
      {
        food: 'סלמון',
        quantity: '211 גרם',
        role: 'protein',
        calories: 435,
        protein: 46.4,
        carbs: 0,
        fat: 26.2,
      },
      item('אורז', 100),
    ),
  })
})

test('a food without a calculable amount is entered by hand, with the reason', () => {
  const before = option(item('חזה עוף', 100))
  const cucumber = swapVariantItem(lunch, before, 0, 'מלפפון', foods)
  expect(cucumber?.problem).toBe('ל"מלפפון" אין חלבון — מלא כמות ידנית')
  // The old values are cleared, so the chicken's numbers can't remain under the cucumber's name.
  // The role is kept.
  expect(cucumber?.option.items[0]).toEqual({ ...newItem(), food: 'מלפפון', role: 'protein', manual: true })
  expect(swapVariantItem(lunch, before, 0, 'סייטן', foods)).toMatchObject({ unknown: true })
  expect(swapVariantItem(lunch, before, 0, ' ', foods)).toBeNull()
  // Converting chicken to itself gives 1600 g again, which is above the limit of 1500 g for a
  // calculated amount.
  expect(convertByRole(item('חזה עוף', 1600), find('חזה עוף')!, 'protein')).toBeNull()
})

test('a vegetable replaces another one in the amount with the same calories', () => {
  // Both foods are vegetables, so calories are compared and not protein: 150 g of broccoli has 51
  // kcal, and 51 / 15 × 100 = 340 g of cucumber.
  const swap = swapVariantItem(lunch, option(item('ברוקולי', 150)), 0, 'מלפפון', foods)
  expect(swap?.option.items[0]).toMatchObject({ food: 'מלפפון', quantity: '340 גרם', calories: 51 })
})

// In the first case the option has 527.4 kcal, so 68.5 are missing. Rice has 130 kcal per 100 g,
// which adds 52.7 g to the present 100 g and gives 153 g.
test.each([
  ['carbohydrates first', [item('סלמון', 150), item('אורז', 100), item('שמן זית', 10)], 1, '153 גרם'],
  ['then fat', [item('סלמון', 150), item('שמן זית', 10)], 1, '32 גרם'],
  // "3 ביצים" is not 3 grams, and the weight of spoons is in brackets.
  ['eggs by their calories', [item('ביצה', 180, '3 ביצים')], 0, '397 גרם'],
  ['spoons by their grams', [item('אורז', 60, '4 כפות (60 גרם)')], 0, '458 גרם'],
])('an option is balanced through one item: %s', (_, items, index, quantity) => {
  const { changed, text } = balanceVariant(lunch, option(...items), foods)
  expect([changed?.items[index]?.quantity, text]).toEqual([quantity, 'האופציה אוזנה ✓'])
  // Whole grams leave a small difference. Even for oil, half a gram is about 4.4 kcal, which stays
  // under the tolerance of 5, so a second run changes nothing.
  expect(balanceVariant(lunch, changed!, foods).text).toBe('האופציה כבר מאוזנת')
})

test('an option that can’t be balanced stays unchanged', () => {
  expect(balanceVariant(lunch, option(), foods).text).toBe('אין פריט שניתן לאזן דרכו')
  const unknown = { ...item('אורז', 100), food: 'xyz' }
  expect(balanceVariant(lunch, option(unknown), foods).text).toBe('המזון לא נמצא במאגר')
  // The option is about 705 kcal over. Rice is the one item that gets resized, and its 50 g would
  // have to shrink by some 542 g; the salmon isn't tried instead.
  const huge = option(item('סלמון', 600), item('אורז', 50))
  expect(balanceVariant(lunch, huge, foods)).toEqual({ text: 'לא ניתן לאזן — הפער גדול מדי', kind: 'err' })
})

test('fat is trimmed from its separate source, which is removed when nothing is left of it', () => {
  const fatter = option(item('חזה עוף', 150), item('אורז', 200), item('שמן זית', 20))
  expect(fatExcess(lunch, fatter)).toBe(10)
  expect(trimFat(lunch, fatter, foods)).toMatchObject({
    text: 'השומן הופחת ל-10 גרם ✓',
    changed: { items: [{}, {}, { quantity: '10 גרם', fat: 10 }] },
  })
  // The excess is 20.6 g of fat, more than the 10 g of oil can give back. A remainder of 4 g or
  // less removes the item, and the salmon itself stays as it is.
  const salmon = option(item('סלמון', 210), item('אורז', 200), item('שמן זית', 10))
  expect(trimFat(lunch, salmon, foods)).toMatchObject({
    text: '"שמן זית" הוסר — השומן מגיע ממקור החלבון',
    changed: { items: [{ food: 'סלמון' }, { food: 'אורז' }] },
  })
  // The oil is at the index of the first option's rice, so it doesn't count as the source of fat.
  const moved = option(item('סלמון', 210), item('שמן זית', 10))
  expect(trimFat(lunch, moved, foods).text).toBe('אין מקור שומן נפרד לקיזוז — הפחת ידנית')
  // Having nothing to trim is a success without a `changed` option, unlike the refusal above.
  expect(trimFat(lunch, option(...lunch.items), foods)).toEqual({
    text: 'אין עודף שומן באופציה הזו',
    kind: 'ok',
  })
})
