/*
 * Checks which foods may stand in for an item of a meal, and in what amount. Small food lists go
 * through the three ways to get suggestions: chips for a macro, the picker without text, and a
 * search. Suggestions are filtered by similarity, category and kosher rules, while a search skips
 * all but the kosher rule. The last tests follow an alternative from being added, through its
 * offer, to replacing the item, and then beside foods the trainee has already replaced.
 */
import { expect, test } from 'vitest'
import {
  addAlt,
  alternativesFor,
  dominantItemIndex,
  getChipOptions,
  type Library,
  offerOf,
  offersFor,
  swapItemWithAlt,
} from './alternatives.ts'
import { rowFood } from './foods.ts'
import { macroScore } from './macro-score.ts'
import { newItem } from './menu.ts'

/**
 * Values are per 100 grams. All foods share the id 7, so the tests tell them apart by name alone.
 */
const food = (name: string, calories: number, protein: number, carbs: number, fat: number) =>
  rowFood({ id: 7, name, calories, protein, carbs, fat })
const eaten = (name: string, calories: number, protein: number, carbs: number, fat: number) => ({
  ...newItem(),
  food: name,
  calories,
  protein,
  carbs,
  fat,
})
const library = (foods: Library['foods'], rest: Partial<Library> = {}): Library => ({
  foods,
  isLoaded: true,
  kosher: true,
  offered: 25,
  found: 60,
  ...rest,
})
const names = (choices: { food: { name: string } }[]) => choices.map(({ food }) => food.name)

const cheese = eaten('גבינה לבנה 5%', 98, 9, 4.3, 5)
const bread = eaten('לחם', 80, 3, 15, 1)
const foods = [
  food('חזה עוף', 165, 31, 0, 3.6),
  food('גבינה לבנה 5%', 98, 9, 4.3, 5),
  food('גבינת פטה', 280, 13, 3, 24),
  food('ביצה', 150, 12.5, 0.7, 10),
  food('אורז', 130, 2.7, 28, 0.3),
  food('פסטה', 157, 5.8, 30, 0.9),
  food('מים', 0, 0, 0, 0),
]

// The first pair gets 1/3 because one food's energy is all protein and the other's is half
// carbohydrates. That lies just below the 0.35 a suggestion must exceed. A food without calories
// scores 0.
test.each([
  [food('א', 100, 10, 0, 0), food('ב', 100, 10, 10, 0), 1 / 3],
  [food('א', 156, 31, 0, 3.6), food('ב', 125, 29, 0, 1), 0.82],
  [food('א', 156, 0, 0, 0), food('ב', 125, 29, 0, 1), 1 / 3],
  [food('א', 156, 31, 0, 3.6), food('ב', 0, 29, 0, 1), 0],
  [food('א', 100, 10, 0, 0), food('ב', 100, 0, 0, 10), 0],
])('%j and %j have a similarity of %f', (one, other, score) => {
  expect(macroScore(one, other)).toBeCloseTo(score, 2)
})

test('chips show foods similar to the main source, without that source and without clashes', () => {
  const meal = { meal: 'ערב', items: [bread, cheese] }
  expect(dominantItemIndex(meal, 'protein')).toBe(1)
  // Meat may replace the cheese, but not the bread beside the cheese.
  expect(getChipOptions(meal, 'protein', library(foods)).map(({ name }) => name)).toEqual([
    'ביצה',
    'גבינת פטה',
    'חזה עוף',
  ])
  // Bread has the most carbohydrates, so it is the item to replace. Only pasta and rice have more
  // than 20 grams per 100.
  expect(getChipOptions(meal, 'carbs', library(foods)).map(({ name }) => name)).toEqual(['פסטה', 'אורז'])
  // An empty meal has no main source: the index is -1, and the list stays empty.
  expect(getChipOptions({ meal: '', items: [] }, 'carbs', library(foods))).toEqual([])
})

test('a search finds every food that contains the text, except clashing ones on kosher pages', () => {
  const meal = { meal: 'צהריים', items: [cheese, bread] }
  // The letter occurs in the chicken's name, so only the cheese in the meal keeps it out.
  expect(names(alternativesFor(bread, meal, 'ה', library(foods)))).not.toContain('חזה עוף')
  expect(names(alternativesFor(bread, meal, 'חזה', library(foods, { kosher: false })))).toEqual(['חזה עוף'])
  // The typed text is trimmed, and a search has no least score: water is found with 0.
  expect(alternativesFor(bread, meal, ' מים', library(foods))).toMatchObject([{ score: 0 }])
  const many = Array.from({ length: 70 }, (_, i) => food(`אורז ${i}`, 130, 3, 28, 0))
  // Of 70 matches, `found` keeps 60. Without text, `offered` sets the limit instead.
  expect(alternativesFor(bread, meal, 'אורז', library(many))).toHaveLength(60)
  expect(alternativesFor(bread, meal, '', library(many, { offered: 7 }))).toHaveLength(7)
})

test('vegetables are proposed only for vegetables, and spices, sweets, pork and seafood only to a search', () => {
  const salad = eaten('מלפפון', 15, 0.7, 2, 0.1)
  const more = [...foods, food('עגבניה', 18, 0.9, 2.7, 0.2), food('שרימפס מבושל', 99, 24, 0.2, 0.3)]
  const meal = { meal: 'צהריים', items: [salad, eaten('חזה עוף', 165, 31, 0, 3.6)] }
  // Tomato has far less than the 20 grams of carbohydrates that a source needs. For a vegetable,
  // the category replaces that threshold.
  expect(getChipOptions(meal, 'carbs', library(more)).map(({ name }) => name)).toEqual(['עגבניה'])
  expect(names(alternativesFor(salad, meal, '', library(more)))).toEqual(['עגבניה'])
  // Shrimp is close to chicken in its macros, so only its category keeps it from being proposed.
  expect(names(alternativesFor(meal.items[1]!, meal, '', library(more)))).not.toContain('שרימפס מבושל')
  expect(names(alternativesFor(meal.items[1]!, meal, 'שרימפס', library(more)))).toEqual(['שרימפס מבושל'])

  // By their macros, these would replace the bread: 26 grams of dried oregano for a slice.
  const odd = ['אורגנו מיובש', 'אצות יבשות', 'סירופ שוקולד', 'רוטב ברביקיו'].map((name) =>
    food(name, 265, 9, 50, 4),
  )
  expect(
    names(alternativesFor(bread, { meal: 'ערב', items: [bread] }, '', library([...foods, ...odd]))),
  ).toEqual(['פסטה', 'אורז'])
  expect(names(alternativesFor(bread, meal, 'אורגנו', library(odd)))).toEqual(['אורגנו מיובש'])
})

test('the same food, prepared in another way, is found by a search but not proposed', () => {
  const boiled = eaten('חזה הודו מבושל', 150, 30, 0, 3)
  const states = ['לפני בישול', 'צלוי', 'בגריל'].map((state) => food(`חזה הודו ${state}`, 150, 30, 0, 3))
  const meal = { meal: 'צהריים', items: [boiled] }
  const all = library([...states, food('חזה עוף צלוי', 150, 30, 0, 3)])
  // All four foods have the same values, so only the name without its state tells turkey from
  // chicken.
  expect(names(alternativesFor(boiled, meal, '', all))).toEqual(['חזה עוף צלוי'])
  expect(alternativesFor(boiled, meal, 'חזה הודו', all)).toHaveLength(3)
})

test('light meals get light protein sources, and others only when there are few of them', () => {
  const yogurt = eaten('יוגורט', 59, 10, 3.6, 0.4)
  const breakfast = { meal: 'ארוחת בוקר', items: [yogurt] }
  const cottage = (i: number) => food(`קוטג' ${i}%`, 90, 11, 1.5, 3)
  // The first name has a Hebrew geresh where the others have an apostrophe, so it doesn't count as
  // light. The other eight do, and from six on they are returned alone.
  const light = [food('קוטג׳ 5%', 90, 11, 1.5, 3), ...[1, 2, 3, 4, 5, 6, 7, 8].map(cottage)]
  expect(alternativesFor(yogurt, breakfast, '', library(light))).toHaveLength(8)
  const few = [...foods, cottage(3), cottage(5)]
  // Three light foods are too few, so similar protein sources follow them. Egg and feta have
  // enough protein, but their fat makes them too unlike yogurt; only chicken remains.
  expect(names(alternativesFor(yogurt, breakfast, '', library(few)))).toEqual([
    'גבינה לבנה 5%',
    "קוטג' 3%",
    "קוטג' 5%",
    'חזה עוף',
  ])
})

test('an alternative is added once, and replaces the item with the same calories', () => {
  const [chicken] = foods
  const item = addAlt({ ...cheese, calories: 200 }, chicken!)!
  expect(item.alternatives).toEqual([{ food_id: 7, name: 'חזה עוף' }])
  expect(addAlt(item, chicken!)).toBeNull()
  const other = food('סול', 160, 20, 0, 1)
  const offer = offerOf(item, 'סול', [other])!
  // 200 calories at 160 per 100 grams make 125 grams, which hold 20 × 1.25 = 25 grams of protein.
  expect(offer).toMatchObject({ grams: 125, amount: '125g', calories: 200, protein: 25 })
  expect(offerOf(item, 'מים', [food('מים', 0, 0, 0, 0)])).toBeNull()
  expect(swapItemWithAlt(item, offer)).toMatchObject({
    food: 'סול',
    quantity: '125g',
    calories: 200,
    protein: 25,
    alternatives: item.alternatives,
  })
})

test('an alternative is left out if it clashes with a food that the trainee has replaced', () => {
  const withAlternatives = (item: typeof bread, ...others: string[]) => ({
    ...item,
    alternatives: others.map((name) => ({ food_id: 7, name })),
  })
  const egg = { item: withAlternatives(eaten('ביצה', 143, 13, 1, 10), 'חזה עוף') }
  const avocado = { item: withAlternatives(eaten('אבוקדו', 160, 2, 9, 15), 'גבינת פטה', 'לחם') }
  // Bread has to be in the list, because an alternative whose food is unknown gets no offer.
  const all = [...foods, food('לחם', 260, 9, 49, 3)]
  const offered = (first: object, ...more: object[]) =>
    offersFor([{ ...egg, ...first }, avocado, ...(more as (typeof egg)[])], 1, all).map(({ name }) => name)
  expect(offered({})).toEqual(['גבינת פטה', 'לחם'])
  // Chicken now stands for the egg, so feta would put dairy beside meat. Bread clashes with
  // neither.
  expect(offered({ swap: { name: 'חזה עוף' } })).toEqual(['לחם'])
  // The menu itself has meat in this meal, so its coach doesn't mind.
  expect(offered({}, { item: eaten('חזה הודו', 147, 30, 0, 2) })).toEqual(['גבינת פטה', 'לחם'])
})
