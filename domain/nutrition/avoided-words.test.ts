/*
 * Checks how Hebrew text turns into entries for what a trainee avoids. harmsIn reads allergies and
 * illnesses from the request alone, and avoidedAfter joins them with the AI's entries and the
 * stored list. typedEntries takes a person's own words instead. They share one food list, because
 * whether a word names a food decides how it is read.
 */
import { expect, test } from 'vitest'
import { avoidedAfter, harmsIn, typedEntries } from './avoided-words.ts'
import { commonFoods } from './common-foods.ts'
import { rowFood } from './foods.ts'

/**
 * The tested functions read only the names of these foods, so the same made-up values will do for
 * each.
 */
const foods = commonFoods
  .flatMap((shelf) => shelf.foods)
  .map((food, id) => rowFood({ id, name: food.name, calories: 100, protein: 1, carbs: 1, fat: 1 }))

// A number's comma also splits the list: "1,800" in the second row gives "1", which is no
// allergen, so the list ends with the eggs.
test.each([
  ['יש לו אלרגיה קשה מאוד לבוטנים, 2,000 קלוריות', 'בוטנים (אלרגיה)'],
  ['אלרגית לאגוזים, חלב וביצים, 1,800 קלוריות', 'אגוזים (אלרגיה), חלב (אלרגיה), ביצים (אלרגיה)'],
  ['אלרגיות: סויה, שומשום. מסה', 'סויה (אלרגיה), שומשום (אלרגיה)'],
  ['היא רגישה ללקטוז וגם לבוטנים ואוהבת אורז', 'לקטוז (רגישות), בוטנים (רגישות)'],
  ['אלרגית לאגוזים וחלב רוצה 4 ארוחות', 'אגוזים (אלרגיה), חלב (אלרגיה)'],
  ['אלרגי לכספית ולדגים', 'דגים (אלרגיה)'],
  ['אלרגיה לכל סוגי האגוזים', 'אגוזים (אלרגיה)'],
  ['אי סבילות ללקטוז', 'לקטוז (רגישות)'],
  ['לבת שלי אלרגיה לבוטנים', 'בוטנים (אלרגיה)'],
  ['חולת צליאק, בהיריון, חסר G6PD', 'גלוטן (צליאק), דג נא (היריון), פול (G6PD)'],
  ['אלרגי לאגוזים - לא לתת שקדים. בנה לאלרגי לדגים', 'אגוזים (אלרגיה), דגים (אלרגיה)'],
  // Eggs for breakfast
  ['אלרגי לאגוזים, ביצים בבוקר', 'אגוזים (אלרגיה)'],
  ['אלרגי לאגוזים וביצים בבוקר', 'אגוזים (אלרגיה)'],
  ['רגישויות: ביצים בבוקר', ''],
  // Misspelt, but not if it is another food or no food
  ['אלרגיה לבטנים', 'בוטנים (אלרגיה)'],
  ['אלרגיה למיצים', 'מיצים (אלרגיה)'],
  ['אלרגי לעצים ולכלבים', ''],
  ['חיטוב, בלי מיצים', ''],
  // Nobody's allergy, or somebody else's
  ['כבר לא אלרגי לאגוזים, אין צליאק', ''],
  ['האלרגיה לאגוזים עברה', ''],
  ['רגישות ללקטוז: לא. אלרגי לדגים? לא', ''],
  ['אמא שלה צליאק, היא לא. אשתו אלרגית לדגים', ''],
  ['היה אלרגי לחלב כתינוק, נבדק לצליאק: שלילי', ''],
  ['רגישות בכתף ימין, אלרגית לאבק', ''],
  // Anything else is for the AI to understand.
  ['לא אוכלת בשר, רק עוף, טבעונית, בלי לחם, שונא דגים', ''],
])('%j names what would harm: %s', (request, harms) => {
  expect(harmsIn(request, foods).join(', ')).toBe(harms)
})

// Stored entries come first in the result. A harmful entry replaces its plain word in place, as
// the nuts do in the third row.
test.each([
  ['אלרגיה לאגוזים', [], [], ['אגוזים (אלרגיה)']],
  ['אלרגיה לאגוזים ולחלב', ['אגוזים (אלרגיה)'], [], ['אגוזים (אלרגיה)', 'חלב (אלרגיה)']],
  ['אלרגיה לאגוזים', ['אגוזים'], ['אגוזים', 'דגים'], ['אגוזים (אלרגיה)', 'דגים']],
  // The AI has understood the exception.
  ['אלרגי לאגוזים, אבל לא לשקדים', ['אגוזים חוץ משקדים (אלרגיה)'], [], ['אגוזים חוץ משקדים (אלרגיה)']],
  ['תוסיף אורז', [], ['אגוזים (אלרגיה)'], ['אגוזים (אלרגיה)']],
  ['הוא כבר לא אלרגי לאגוזים, תוסיף שקדים', [], ['אגוזים (אלרגיה)'], ['אגוזים (אלרגיה)']],
  [
    '',
    ['חלב, ביצים (אלרגיה)', 'רגישות: סויה', 'דגים - אלרגיה', 'טבעונית'],
    [],
    ['חלב (אלרגיה)', 'ביצים (אלרגיה)', 'סויה (רגישות)', 'דגים (אלרגיה)', 'מוצרים מן החי'],
  ],
])('after %j, with %j from the AI and %j before, %j is avoided', (request, named, before, avoid) => {
  expect(avoidedAfter(request, named, before, foods)).toEqual(avoid)
})

test('a person adds words with a reason or without, and a misspelt allergen is understood', () => {
  // Only a word that names no food is looked up as a misspelling, and each word gets the chosen
  // reason.
  expect(typedEntries('בטנים ומיצים', 'אלרגיה או רגישות', foods)).toEqual([
    'בוטנים (אלרגיה או רגישות)',
    'מיצים (אלרגיה או רגישות)',
  ])
  expect(typedEntries(' קוטג׳ ', '', foods)).toEqual(['קוטג׳'])
  // For a blank text, usualWords returns one empty string, which typedEntries has to filter out,
  // or the list would get an empty entry.
  expect(typedEntries(' ', '', foods)).toEqual([])
})

test('a request of thousands of words is read in a moment', () => {
  const started = performance.now()
  // Without commas or full stops, only NEAR limits what each match reads: 200 characters on either
  // side, out of 54,000 in the first text.
  for (const said of ['אלרגי לדגים ולחלב ', 'אלרגי ל ', 'בהיריון ']) harmsIn(said.repeat(3000), foods)
  expect(performance.now() - started).toBeLessThan(5000) // on a busy machine
})
