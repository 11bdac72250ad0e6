/** The food file that ships with the site: its form, its measures, and that names find what people mean by them. */
import { expect, test } from 'vitest'
import file from '../../public/data/food_all.json'
import { buildFoodListForPrompt } from './food-list.ts'
import { _normFood, type FoodFileRecord, fileFoods, findFood, suggestedFoods } from './foods.ts'
import { foodKosherType } from './kosher.ts'
import { FOOD_UNITS_MAP } from './units.ts'

const records: FoodFileRecord[] = file
const foods = fileFoods(records)
const names = foods.map(({ name }) => name)

test('1,389 foods, each with an id and a Hebrew name of its own, and every number a decimal text', () => {
  expect(foods).toHaveLength(1389)
  expect(records.every(({ product_id }, i) => !i || product_id > records[i - 1]!.product_id)).toBe(true)
  expect(new Set(names.map(_normFood)).size).toBe(1389)
  expect(names.filter((name) => /[a-z]/i.test(name))).toEqual(['מעדן GO'])

  const texts = /^(product_id|description|energy_unit|is_verified|added_by_.*|.*_description)$/
  const wrong = file.flatMap((record) =>
    Object.entries(record).filter(([key, value]) =>
      // Unknown: an empty text; no such measure: null, and never 0.
      key.startsWith('grams_per')
        ? value !== null && !/^\d+\.\d$/.test(`${value}`)
        : !texts.test(key) && !/^(\d+(\.\d+)?)?$/.test(`${value}`),
    ),
  )
  expect(wrong).toEqual([])
  expect(foods.filter(({ unit_g, cup_g, tbsp_g }) => [unit_g, cup_g, tbsp_g].includes(0))).toEqual([])
})

test('calories go with protein, carbohydrates and fat', () => {
  // Alcohol is energy too; of cocoa, gum, bran and the like much is not digested.
  const apart = /בירה|יין|ליקר|ברנדי|ויסקי|ג'ין|רום|וודקה|קקאו|מסטיק|סובין|חרובים|ספירולינה|סיבי/
  const strange = foods.filter(({ name, calories, protein, carbs, fat, fiber }) => {
    const gap = Math.abs(4 * protein + 4 * carbs + 9 * fat + 2 * (fiber ?? 0) - calories)
    return gap > Math.max(30, calories * 0.3) && !apart.test(name)
  })
  expect(strange).toEqual([])
})

test('foods that are counted in household units stand in front and weigh the same here', () => {
  for (const [name, units] of FOOD_UNITS_MAP) {
    const place = names.indexOf(name)
    expect([name, place >= 0 && place < 200]).toEqual([name, true])
    const { unit_g, tbsp_g, tsp_g, cup_g, portion_g } = foods[place]!
    const weights = units.map(({ grams }) => grams)
    const shared = [unit_g, tbsp_g, tsp_g, cup_g, portion_g].filter((grams) => weights.includes(grams ?? 0))
    expect([name, shared.length > 0]).toEqual([name, true])
    expect(suggestedFoods(name, foods).map((food) => food.name)).toContain(name)
  }
})

test.each([
  ['עוף', 'חזה עוף צלוי'],
  ['ביצים', 'ביצים מקושקשות'],
  ['קוטג', "קוטג' 3%"],
  ['קוטג’ 5% שומן', "קוטג' 5%"],
  ['גבינה לבנה 5% שומן', 'גבינה לבנה 5%'],
  ['חלב 3% שומן', 'חלב 3%'],
  ['טונה', 'טונה במים'],
  ['אורז', 'אורז לבן מבושל'],
  ['פסטה', 'פסטה מבושלת'],
  ['תפוח', 'תפוח עץ'],
  ['תפוח אדמה קטן', 'תפוח אדמה'],
  ['פיתה מלאה קלה', 'פיתה מלאה'],
  ['שמן', 'שמן זית'],
  ['קוואקר', 'קוואקר דק'],
])('%s means %s', (typed, name) => {
  expect(findFood(typed, foods)?.name).toBe(name)
})

test('breakfasts and suppers have their proteins', () => {
  const light = ['מעדן GO', 'מעדן חלבון', "קוטג'", 'יוגורט יווני', 'גבינה לבנה', 'ביצה שלמה', 'חלבון ביצה']
  expect(light.filter((word) => !names.some((name) => name.includes(word)))).toEqual([])
})

test('the AI is offered what it builds menus from', () => {
  const offered = buildFoodListForPrompt(foods)
  const approved = [
    ...['חזה עוף', 'חזה הודו', 'סטייק שייטל', 'דג אמנון בתנור', 'דג דניס בגריל', 'דג קוד מבושל', 'טונה במים'],
    ...['סלמון', 'ביצה', 'חלבון ביצה', "קוטג' 3%", 'גבינה לבנה 3%', 'יוגורט יווני 0%', 'אבקת חלבון ויי'],
    ...['אורז לבן מבושל', 'אורז מלא מבושל', 'שיבולת שועל', 'קמח אורז', 'תפוח אדמה', 'בטטה', 'פסטה מבושלת'],
    ...['כוסמת מבושלת', 'קינואה מבושלת', 'פריכיות אורז', 'לחם מלא', 'לחם שיפון', 'פיתה מלאה'],
    ...[
      'שמן זית',
      'אבוקדו',
      'שקדים',
      'אגוז מלך',
      'חמאת בוטנים טבעית',
      'חמאת שקדים',
      'טחינה גולמית',
      'חלמון ביצה',
    ],
  ]
  // With a measure behind its values: trainees don't weigh.
  expect(approved.filter((name) => !new RegExp(`^${name}\\|[\\d.|]+ \\{`, 'm').test(offered))).toEqual([])
})

test('no food counts as meat or dairy because such a word lies inside another', () => {
  const byAccident = names.filter((name) =>
    name.split(/[ (]/).some((word) => {
      const type = foodKosherType(word)
      const inside =
        /דגנ|חלבה/.test(word) || (!/^[והבכלמש]/.test(word) && foodKosherType(word.slice(1)) === type)
      return type && inside && foodKosherType(name.replace(word, '')) !== type
    }),
  )
  expect(byAccident).toEqual([])
})
