/** Checks the food file that ships with the site: its format, its measures, and that common names find their food. */
import { expect, test } from 'vitest'
import file from '../../public/data/food_all.json'
import { commonFoods } from './common-foods.ts'
import { buildFoodListForPrompt } from './food-list.ts'
import { findFood, foodNamed, normalFoodName, suggestedFoods } from './food-names.ts'
import { type FoodFileRecord, fileFoods } from './foods.ts'
import { foodKosherType } from './kosher.ts'
import { FOOD_UNITS_MAP } from './units.ts'

/**
 * The annotation makes the type checker compare the JSON's shape with FoodFileRecord. Tests that
 * need the stored texts read `file` itself.
 */
const records: FoodFileRecord[] = file
const foods = fileFoods(records)
const names = foods.map(({ name }) => name)

test('foods have unique ids and Hebrew names, and all numbers are decimal texts', () => {
  // Strictly ascending ids are also unique. The first record has no predecessor, so `!i` lets it
  // pass.
  expect(records.every(({ product_id }, i) => !i || product_id > records[i - 1]!.product_id)).toBe(true)
  // Compares normalized names, so two spellings that normalize to the same text count as
  // duplicates.
  expect(new Set(names.map(normalFoodName)).size).toBe(foods.length)
  expect(names.filter((name) => /[a-z]/i.test(name))).toEqual(['מעדן GO'])

  const texts = /^(product_id|description|energy_unit|is_verified|added_by_.*|.*_description)$/
  // Measures need exactly one decimal, so "30.0" passes and "30" fails. Other numbers may be "30",
  // "30.5" or empty, but not negative. A new text column must be added to `texts`.
  const wrong = file.flatMap((record) =>
    Object.entries(record).filter(([key, value]) =>
      // An unknown value is an empty text. A missing measure is null, never 0.
      key.startsWith('grams_per')
        ? value !== null && !/^\d+\.\d$/.test(`${value}`)
        : !texts.test(key) && !/^(\d+(\.\d+)?)?$/.test(`${value}`),
    ),
  )
  expect(wrong).toEqual([])
  // The pattern above accepts "0.0", so zero weights are looked for here, after conversion.
  expect(foods.filter(({ unit_g, cup_g, tbsp_g }) => [unit_g, cup_g, tbsp_g].includes(0))).toEqual([])
})

test('calories match protein, carbohydrates and fat', () => {
  // Exceptions: acids and alcohol also have energy, while cocoa, gum and bran are only partly digested.
  const apart =
    /חומץ|בירה|יין|ליקר|ברנדי|ויסקי|ג'ין|רום|וודקה|קקאו|מסטיק|סובין|חרובים|ספירולינה|סיבי|בלי סוכר|אצות/
  const strange = foods.filter(({ name, calories, protein, carbs, fat, fiber }) => {
    const energy = 4 * protein + 4 * carbs + 9 * fat
    // At most one of the two differences is positive. Fibre may explain up to 2 kcal per gram of
    // missing energy: with 100 kcal, macros worth 70 and 10 g of fibre, the gap is 100 - 70 - 20 =
    // 10.
    const gap = Math.max(energy - calories, calories - energy - 2 * (fiber ?? 0))
    // The tolerance is 15 kcal up to 125 kcal and 12% above that, so 60 for a food of 500 kcal.
    return gap > Math.max(15, calories * 0.12) && !apart.test(name)
  })
  expect(strange).toEqual([])
})

test('a food has the same values in the file and in the printed table', () => {
  const tables = commonFoods.flatMap((category) => category.foods)
  const differ = tables.filter(({ name, kcal, protein, carbs, fat }) => {
    const food = foods.find((food) => normalFoodName(food.name) === normalFoodName(name))
    const gaps =
      food &&
      [kcal, protein, carbs, fat].map((value, i) =>
        Math.abs(Number(value) - [food.calories, food.protein, food.carbs, food.fat][i]!),
      )
    // Index 0 is the calories, which may differ by 1. The macros may differ by 0.1; the limit is
    // 0.11 because 3.6 - 3.5 is slightly more than 0.1 in floating point. Foods of the table that
    // the file lacks are passed over.
    return gaps?.some((gap, i) => gap > (i ? 0.11 : 1))
  })
  expect(differ).toEqual([])
})

test('names distinguish raw from cooked food', () => {
  const raw = file.filter(
    ({ description, english_description }) =>
      /\braw\b/.test(english_description) && foodKosherType(description) === 'meat',
  )
  // statedFood in food-amounts.ts looks for uncooked food by this ending, so raw meat without it
  // could be taken for cooked.
  expect(raw.filter(({ description }) => !/לפני בישול|קפוא/.test(description))).toEqual([])
})

test('foods with household units come first and have the same weights in the file', () => {
  for (const [name, units] of FOOD_UNITS_MAP) {
    const food = foodNamed(name, foods)!
    // The name is part of the compared pair so that a failure shows which food it concerns.
    expect([name, foods.indexOf(food) < 200]).toEqual([name, true])
    const { unit_g, tbsp_g, tsp_g, cup_g, portion_g } = food
    const weights = units.map(({ grams }) => grams)
    // One shared weight is enough. A missing measure is looked up as 0, which matches nothing as
    // long as no unit in the map weighs 0.
    const shared = [unit_g, tbsp_g, tsp_g, cup_g, portion_g].filter((grams) => weights.includes(grams ?? 0))
    expect([name, shared.length > 0]).toEqual([name, true])
    // toContain compares by identity, so suggestedFoods must return the objects of `foods`, not
    // copies.
    expect(suggestedFoods(name, foods)).toContain(food)
  }
})

// Each row holds the typed text, the first suggestion and, where it differs, the food that
// findFood picks. Typed salmon, for example, suggests the baked one first but is read as uncooked.
test.each([
  ['עוף', 'חזה עוף צלוי'],
  ['ביצים', 'ביצה'],
  ['קוטג', 'קוטג׳'],
  ['חלב', 'חלב'],
  ['טונה', 'טונה במים'],
  ['אורז', 'אורז לבן מבושל'],
  ['פסטה', 'פסטה מבושלת'],
  ['תפוחים', 'תפוח'],
  ['תפו"א', 'תפוח אדמה מבושל', 'תפוח אדמה לפני בישול'],
  ['פרגיות', 'סטייק פרגית צלוי', 'פרגית לפני בישול'],
  ['סלמון', 'סלמון בתנור', 'סלמון לפני בישול'],
  ['עגבנייה', 'עגבניה'],
  ['טורטייה', 'טורטיה'],
  ['שייק חלבון', 'שייק חלבון במים'],
  ['יין', 'יין אדום'],
  ['שמן', 'שמן זית'],
  ['גבינה 5%', 'גבינה לבנה 5%'],
  ['גבינה 9 %', 'גבינה צהובה 9%'], // white cheese usually has less fat
  ['גבינה 0.5%', 'גבינה לבנה 0.5%'],
  ['תה', 'תה'],
])('%s finds %s', (typed, first, named = first) => {
  expect(suggestedFoods(typed, foods)[0]?.name).toBe(first)
  expect(findFood(typed, foods)?.name).toBe(named)
})

test('a search by the fat of a cheese offers all kinds with it', () => {
  const names = suggestedFoods('גבינה 5%', foods).map(({ name }) => name)
  // Order and further results don't matter here, only that these three are offered.
  expect(names).toEqual(expect.arrayContaining(['גבינה לבנה 5%', 'גבינה בולגרית 5%', 'גבינת פטה 5%']))
})

test('a food without values never gets those of another food', () => {
  // Without a food, measured() keeps the item's own values. A match by a part of the name, such as
  // the onion in onion soup, would overwrite them.
  expect(['מים', 'סודה', 'מלח', 'מרק בצל'].filter((name) => findFood(name, foods))).toEqual([])
})

test('the protein sources for light meals are in the file', () => {
  const light = ['מעדן GO', 'מעדן חלבון', "קוטג'", 'יוגורט יווני', 'גבינה לבנה', 'ביצה שלמה', 'חלבון ביצה']
  // Searches the stored spelling literally, without normalFoodName, so the apostrophe must be the
  // same character.
  expect(light.filter((word) => !names.some((name) => name.includes(word)))).toEqual([])
})

test('the AI prompt lists all approved foods', () => {
  const offered = buildFoodListForPrompt(foods)
  // A name counts as listed if its line has the name, optionally the uncooked ending, then numbers
  // separated by bars, a space and an opening brace. Names go into the pattern unescaped, so one
  // with brackets would need escaping.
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
  // Each must have a household measure, because trainees don't weigh their food.
  expect(
    approved.filter((name) => !new RegExp(`^${name}( לפני בישול)?\\|[\\d.|]+ \\{`, 'm').test(offered)),
  ).toEqual([])
})

test('no food counts as meat or dairy because of a word inside another word', () => {
  const byAccident = names.filter((name) =>
    name.split(/[ (]/).some((word) => {
      const type = foodKosherType(word)
      // If a word keeps its type without its first letter, the match began inside it. Words
      // starting with a letter that can be a Hebrew prefix are exempt, as "בחלב" really means "in
      // milk". The two listed stems begin with the words for fish and milk, so cutting the first
      // letter can't reveal them.
      const inside =
        /דגנ|חלבה/.test(word) || (!/^[והבכלמש]/.test(word) && foodKosherType(word.slice(1)) === type)
      // An accidental match matters only if it decides the result. If the rest of the name has the
      // same type anyway, the food isn't reported.
      return type && inside && foodKosherType(name.replace(word, '')) !== type
    }),
  )
  expect(byAccident).toEqual([])
})
