/*
 * Checks the path from a written amount to a weight and back: which units a food offers, how a
 * text becomes a count and a unit, and which text, calories and food an item has after an edit.
 * The first tests call the unit functions directly, and the later ones mostly go through the
 * functions that change a menu item, which must agree with them. Weights come from the table of
 * units, from the measures of the foods built here, or from the text itself. Many foods have round
 * calories, so a weight can be read off the calories.
 */
import { expect, test } from 'vitest'
import {
  amountOf,
  onQuantityInput,
  setItemAmount,
  setItemUnit,
  withFood,
  withTypedFood,
} from './food-amounts.ts'
import { type Food, rowFood } from './foods.ts'
import { newItem } from './menu.ts'
import { chipAmount, FOOD_UNITS_MAP, getUnitsForFood, gramsNamed, typedAmount, unitDisplay } from './units.ts'

/**
 * The id is positive, so this isn't one of the user's own foods, and the table's units come before
 * the measures in `rest`. Each food has 10 grams of protein per 100 grams.
 */
const food = (name: string, calories: number, rest: Partial<Food> = {}): Food => ({
  ...rowFood({ id: 1, name, calories, protein: 10, carbs: 0, fat: 0 }),
  ...rest,
})
/**
 * 6.4 calories per gram: the expected calories of the tahini tests below follow from this.
 */
const tahini = food('טחינה', 640)
const item = { ...newItem(), food: 'טחינה' }

// A portion that weighs the same as a unit already listed is left out: in the second row both
// weigh 50 grams, so only the unit appears. In the third row nothing else weighs 50, so the
// portion stays.
test.each([
  ['טחינה', {}, 'גרם 1, כף 15, כפית 5'],
  // A longer name is another food. It uses its own measures, or else the general units.
  ['טחינה 60%', { unit_g: 50, cup_g: 240, portion_g: 50 }, 'גרם 1, יחידה 50, כוס 240'],
  ['טחינה 60%', { tsp_g: 5, portion_g: 50 }, 'גרם 1, כפית 5, מנה 50'],
  ['טחינה 60%', {}, 'גרם 1, כף 15, כפית 5, כוס 240, יחידה 100, פרוסה 30, חצי 50'],
])('%s with the measures %j has the units %s', (name, measures, units) => {
  const listed = getUnitsForFood(name, [food(name, 100, measures)])
  expect(listed.map((unit) => `${unit.name} ${unit.grams}`).join(', ')).toBe(units)
})

// The counts guard against a row lost or overwritten by a duplicate name, since the map keeps one
// entry for each food. They must be changed along with the table.
test('the table has 85 units for 60 foods, and the units have plurals', () => {
  const units = [...FOOD_UNITS_MAP.values()].flat()
  expect([FOOD_UNITS_MAP.size, units.length, new Set(units.map(({ name }) => name)).size]).toEqual([
    60, 85, 29,
  ])
  expect([1, 1.5, 2].map((count) => unitDisplay('כף', count))).toEqual(['כף', 'כפות', 'כפות'])
  expect(unitDisplay('מנה', 3)).toBe('מנה')
  // Every object inherits `constructor`, so a plain lookup in the plurals would return a function
  // instead of the name.
  expect(unitDisplay('constructor', 3)).toBe('constructor')
})

// The first unit that fits wins, with a count from 0.5 to 6 in halves and at most a fifth off the
// weight. White cheese: 120 calories are 122 grams, which is over 8 flat spoons of 15 but nearly 5
// heaped ones of 25. Avocado: 111 grams round to half a piece, 75 grams, which is too far off, so
// grams are shown.
test.each([
  ['גבינה לבנה 5% שומן', 98, 120, '5 כפות גדושות'],
  ['בננה', 89, 89, '1 יחידה בינונית'],
  ['שיבולת שועל', 370, 296, '1 כוס'],
  ['שיבולת שועל', 370, 148, '4 כפות'],
  ['אורז בסמטי', 130, 585, '450g'],
  ['אבוקדו', 160, 177, '111g'], // neither half an avocado nor a whole one
  // The first food's only unit is too light. A roll doesn't use the units of bread.
  ['שקדים', 579, 29, '5g'],
  ['לחמנייה', 280, 140, '50g'],
  ['מים', 0, 100, ''],
  ['אורז', 130, 0, ''],
])('%s with %i calories per 100 g has %i calories in %j', (name, per100, calories, amount) => {
  expect(chipAmount(name, food(name, per100), calories)).toBe(amount)
  expect(chipAmount(name, null, calories)).toBe('')
})

// The table finds a unit of 150 grams by the beginning of the name, but the food's own 110 grams
// replace it. 269 calories are 150 grams, so the answer is 1.5 units and not 1.
test('an alternative is counted in the units that its food has in a menu', () => {
  const thigh = food('ירך עוף צלויה', 179, { unit_g: 110 })
  expect(chipAmount(thigh.name, thigh, 197)).toBe('1 יחידה')
  expect(getUnitsForFood(thigh.name, [thigh])).toContainEqual({ name: 'יחידה', grams: 110 })
  expect(chipAmount(thigh.name, thigh, 269)).toBe('1.5 יחידות')
})

// The two results are independent. A unit that tahini lacks, such as a slice, gives no typed
// amount although the text names 60 grams. A bare 80 names grams, but a bare 2 is below the least
// weight of 5 and doesn't.
test.each([
  ['150 גרם', '150 גרם', 150],
  ['1,500 גרם', '1500 גרם', 1500],
  ['1,5 גרם', '1.5 גרם', 1.5],
  ['1,5 כף', '1.5 כף', null],
  ['1/3 כף', '0.333 כף', null],
  ['2 כפות (40 גרם)', '2 כף', 40],
  ['1.5 כפית (8g)', '1.5 כפית', 8],
  ['2 כפות של טחינה', '2 כף', null],
  ['200 מ״ל', '200 גרם', null],
  ['80', '80', 80],
  ['3 קערות', null, null],
  ['2 פרוסות 60 ג׳', null, 60],
  ['0.5 ק"ג', '0.5 ק"ג', null],
  ['150/200 גרם', null, 200],
  ['2', '2', null],
  ['לפי הטעם', null, null],
  ['0', null, null],
])('%j is parsed as %j and names %j grams', (text, typed, grams) => {
  const said = typedAmount(text, getUnitsForFood('טחינה', []), 'טחינה')
  // A count without a unit leaves a trailing space, hence the trim. Null stays null, so an amount
  // that can't be parsed differs from a number alone.
  expect(said && [said.count, said.unit?.name].join(' ').trim()).toBe(typed)
  expect(gramsNamed(text)).toBe(grams)
})

/**
 * The portion differs from the unit, so both are offered: two rolls weigh 140 grams and two
 * portions 280.
 */
const roll = food('לחמנייה מלאה', 250, { unit_g: 70, portion_g: 140 })
// A food's name stands for its first unit that means a piece. For potatoes that is the medium one
// of 180 grams, because the small one isn't matched as a piece, so two weigh 360. Milk has only a
// cup and a spoon, and the food in the last `foods` entry has no measures, so their names count
// nothing.
test.each([
  // The food's own name counts pieces.
  ['ביצה', '3 ביצים', 180],
  ['ביצה', 'ביצה אחת', 60],
  ['ביצה', 'שתי ביצים קשות', 120],
  ['לחם מלא', '2 לחם', 60],
  ['תפוח אדמה', '2 תפוחי אדמה', 360],
  ['לחמנייה מלאה', '2 לחמניות', 140],
  ['יוגורט יווני', '2 יוגורטים', 400],
  ['קוטג׳', "חצי קוטג'", 125],
  ['לחמנייה מלאה', 'שתי מנות', 280],
  ['פיתה מלאה', 'חצי פיתה', 30],
  // Written fractions.
  ['אורז מבושל', 'חצי כוס', 80],
  ['אורז מבושל', '1/2 כוס', 80],
  ['אורז מבושל', '½ כוס', 80],
  ['אורז מבושל', 'כוס', 160],
  ['אורז מבושל', 'כוס וחצי', 240],
  ['אורז מבושל', 'כוס ורבע', 200],
  ['אורז מבושל', '1½ כוסות', 240],
  ['אורז מבושל', '2 וחצי כפות', 37.5],
  ['אורז מבושל', '2 כפות וחצי', 37.5],
  ['אורז מבושל', '2 כפות וחצי כפית', 30], // not 2.5 tablespoons
  // Units of unknown weight.
  ['חלבון ביצה', '3 ביצים', null],
  ['חלב', '2 חלב', null],
  ['לביבה', '2 לביבות', null],
  ['ביצה', '2-3 ביצים', null],
  ['ביצה', '', null],
])('for %s, %j weighs %j grams', (name, text, grams) => {
  const said = typedAmount(text, getUnitsForFood(name, [roll, food('לביבה', 200)]), name)
  // Each row must name a unit or be unparsable. A number alone has a null unit and would throw
  // here.
  expect(said && said.count * said.unit!.grams).toBe(grams)
})

// The weight of one piece is multiplied only if the count is at least 1: a tub and a half of 150
// weighs 225, while half a tub "of 100 grams" stays 100. Where the grams are protein, the table's
// tub of 200 counts, so two weigh 400.
test.each([
  ['2 חתיכות של 150 גרם', 300],
  ['שתי חתיכות בנות 150 גרם', 300],
  ['2 × 150 גרם', 300],
  ['150 גרם x 2', 300],
  ['150 גרם פעמיים', 300],
  ['100 גרם 3 פעמים', 300],
  ['2 חתיכות, 150 גרם כל אחת', 300],
  ['2 מנות, 150 גרם כל מנה', 300],
  ['3 יחידות (120 ג׳ ליחידה)', 360],
  ['2 גביעים של 150 גרם', 300],
  ['גביע וחצי של 150 מ״ל', 225],
  // The whole weight is written, too.
  ['2 חתיכות (300 גרם, 150 גרם כל אחת)', 300],
  ['300 גרם (2 חתיכות של 150 גרם)', 300],
  // Protein isn't the weight, and half a cup may weigh 40 grams.
  ['2 גביעים של 20 גרם חלבון', 400],
  ['חצי גביע של 100 גרם', 100],
])('%j weighs %i grams in all, also when it is typed', (quantity, grams) => {
  // At 100 calories per 100 grams, calories equal grams, so one expected number serves both the
  // stored text and the typed one.
  const foods = [food('יוגורט יווני', 100)]
  const yogurt = { ...item, food: 'יוגורט יווני', quantity }
  expect(amountOf(yogurt, foods).grams).toBe(grams)
  expect(onQuantityInput({ ...yogurt, quantity: '' }, quantity, foods).calories).toBe(grams)
})

// The order of the table decides: plain "spoons" match the flat spoon because it is listed before
// the heaped one. A teaspoon must not be taken for a spoon.
test('a short unit name finds the first matching unit', () => {
  const unitOf = (text: string) => typedAmount(text, getUnitsForFood('קוטג׳', []), 'קוטג׳')?.unit?.name
  expect(['3 כפות', '3 כפות גדושות', '1 כפית'].map(unitOf)).toEqual(['כף שטוחה', 'כף גדושה', 'כפית'])
})

test('a typed amount uses the chosen unit and updates text and values', () => {
  const foods = [tahini]
  const spoons = setItemAmount(setItemUnit(item, 'כף', foods), 2, foods)
  expect(spoons).toMatchObject({ quantity: '2 כף (30g)', calories: 192, protein: 3 })
  // The weight of a bowl is unknown, so only the text changes and the 192 calories stay. The same
  // holds for a text without a number.
  expect(onQuantityInput(spoons, '3 קערות', foods)).toEqual({ ...spoons, quantity: '3 קערות' })
  expect(onQuantityInput(spoons, 'קצת', foods)).toEqual({ ...spoons, quantity: 'קצת' })
  expect(onQuantityInput(item, '150', foods)).toMatchObject({ quantity: '150 גרם', _unit: 'גרם' })
  expect(onQuantityInput(item, '150 גר', [])).toMatchObject({ quantity: '150 גר', calories: 0 })
  // An amount of 0 is stored as one spoon, so the item never ends up with an empty weight here.
  expect(setItemAmount(spoons, 0, foods).quantity).toBe('1 כף (15g)')
})

// The weight in brackets follows the count: when 2 spoons become 3, the old 30 grams are replaced
// by 45. For a unit that the food lacks, the earlier text gives the weight: 270 / 9 = 30 grams
// each, so 3 weigh 90.
test.each([
  ['2 כף (30g)', '3', '3 כף (45g)', 45],
  ['2 כף (30g)', '3 כף (30g)', '3 כף (45g)', 45],
  ['2 כף (30g)', '3 כפיות', '3 כפית (15g)', 15],
  ['', '7.5', '7.5 גרם', 7.5],
  // A unit that the food doesn't have weighs what the text says.
  ['9 יחידות (270 גרם)', '3 יחידות (90 גרם)', '3 יחידות (90 גרם)', 90],
  ['9 יחידות (270 גרם)', '3 יחידות', '3 יחידה (90g)', 90],
  ['9 יחידות (270 גרם)', '3', '3 יחידה (90g)', 90],
  ['100 גרם', "200 ג' מבושל", "200 ג' מבושל", 200],
  ['100 גרם', '150-200 גרם', '150-200 גרם', 200],
  // So does a unit that usually weighs something else.
  ['', '2 כפות (40 גרם)', '2 כפות (40 גרם)', 40],
  ['2 כפות (40 גרם)', '3', '3 כף (60g)', 60],
])('after %j, the typed %j is stored as %j and weighs %f grams', (before, typed, quantity, grams) => {
  // The 615 calories match none of the expected weights, so a row fails if the values aren't
  // calculated anew.
  const changed = onQuantityInput({ ...item, quantity: before, calories: 615 }, typed, [tahini])
  expect(changed).toMatchObject({ quantity, calories: Math.round(grams * 64) / 10 })
  expect(amountOf(changed, [tahini]).grams).toBe(grams)
})

// A bare number up to 10 counts pieces if the food has one of at least 3 grams: 3 eggs weigh 180
// grams. An almond weighs 1.2, so 10 means grams. The fourth column is the stored food, given
// where words such as "dry" or "cooked", or a short name, lead to another entry of the list.
test.each([
  ['ביצה', '3', '3 יחידה L (180g)'],
  ['ביצים', '3', '3 יחידה L (180g)'],
  ['בננה', '1', '1 יחידה בינונית (120g)'],
  ['בננה', '120', '120 גרם'],
  ['בננה', 'חצי', '0.5 יחידה בינונית (60g)'],
  ['בננה', '2 יח׳', '2 יחידה בינונית (240g)'],
  ['חלבון ביצה', '5', '5 חלבון אחד (165g)'],
  ['טונה במים', 'קופסה', '1 מנה (112g)'],
  ['חזה עוף', '200 מבושל', '200 מבושל', 'חזה עוף מבושל'],
  ['שקדים', '10', '10 גרם'],
  ['שקדים', '10 יח׳', '10 יחידה (12g)'],
  ['שקדים', 'חופן', '1 חופן (30g)'],
  ['אבקת חלבון ויי', '1 סקופ', '1 סקופ (30g)'],
  ['שמן זית', '10', '10 גרם'],
  // Two spoons, perhaps, but not two grams.
  ['שמן זית', '2', '2'],
  ['חלבון', 'סקופ', '1 סקופ (30g)', 'אבקת חלבון'],
  ['אורז בסמטי', '80 גרם יבש', '80 גרם', 'אורז לבן יבש'],
  ['אורז', '100 גרם (לפני בישול)', '100 גרם', 'אורז לבן יבש'],
  ['אורז לבן מבושל', '100 גרם (לפני בישול)', '100 גרם', 'אורז לבן יבש'],
  ['חזה עוף', "150 ג' אחרי בישול", "150 ג' אחרי בישול", 'חזה עוף מבושל'],
])('of %s, %j is stored as %j', (name, typed, quantity, stored = name) => {
  const names = [
    'ביצה',
    'חלבון ביצה',
    'בננה',
    'שקדים',
    'אבקת חלבון ויי',
    'שמן זית',
    'אורז לבן מבושל',
    'אורז לבן יבש',
  ]
  const foods = [
    ...[...names, 'חזה עוף לפני בישול', 'חזה עוף מבושל'].map((name) => food(name, 100)),
    food('טונה במים', 86, { portion_g: 112 }),
  ]
  // Starting from an empty amount and from grams must give the same result: a current unit of 1
  // gram doesn't keep a small number from counting pieces.
  for (const before of ['', '100 גרם'])
    expect(onQuantityInput({ ...item, food: name, quantity: before }, typed, foods)).toMatchObject({
      food: stored,
      quantity,
    })
  // The current unit is a banana of 120 grams, but 120 is more than 10 pieces, so it is read as
  // grams.
  expect(
    onQuantityInput({ ...item, food: 'בננה', quantity: '2 יחידה בינונית (240g)' }, '120', foods).calories,
  ).toBe(120)
})

// The count is in the unit of the text, so two spoons give 2 and not 30. Without a readable weight
// it comes from the calories: 960 / 6.4 = 150 grams.
test.each([
  ['150 גרם', 150],
  ['2 כף (30g)', 2],
  ['3 קערות', 150], // by its calories
  ['', 150],
])('the count of %j is %i', (quantity, count) => {
  expect(amountOf({ ...item, quantity, calories: 960 }, [tahini]).count).toBe(count)
})

test('a food that the list has only in another state is unknown', () => {
  const foods = [food('כוסמין מבושל', 127), food('בקר טחון לפני בישול', 215), food('סלמון בתנור', 206)]
  const found = (food: string, quantity: string) => amountOf({ ...item, food, quantity }, foods).food?.name
  // Without a word for its state, the cooked entry will do. With "dry" it must not, because the
  // same weight has other calories. Salmon from the oven counts as cooked.
  expect(found('כוסמין', '80 גרם')).toBe('כוסמין מבושל')
  expect(found('כוסמין', '80 גרם יבש')).toBeUndefined()
  expect(found('בקר טחון', '150 גרם אחרי בישול')).toBeUndefined()
  expect(found('סלמון', '150 גרם אחרי בישול')).toBe('סלמון בתנור')
})

test('a replaced food keeps the weight, and its unit only if both foods have it', () => {
  const foods = [tahini, food('לחם מלא', 250), food('לחם שיפון', 240), food('אבוקדו', 160)]
  const after = (quantity: string, name: string) => {
    const other = foods.find((food) => food.name === name)!
    const { food, calories, ...changed } = withFood({ ...item, food: 'לחם מלא', quantity }, other, foods)
    return [food, changed.quantity, calories]
  }
  // The 60 grams of bread stay: 0.6 × 160 = 96 calories of avocado, in grams because avocado has
  // no slices. Bowls have no known weight, so 100 grams are used.
  expect(after('2 פרוסה (60g)', 'אבוקדו')).toEqual(['אבוקדו', '60 גרם', 96])
  expect(after('2 פרוסה (60g)', 'לחם שיפון')).toEqual(['לחם שיפון', '2 פרוסה (60g)', 144])
  expect(after('3 קערות', 'טחינה')).toEqual(['טחינה', '100 גרם', 640])
})

test('a food typed over another one has its own values, and none if it is unknown', () => {
  const foods = [food('חזה עוף צלוי', 165), food('חזה עוף לפני בישול', 120), food('טופו', 144)]
  const chicken = { ...item, food: 'חזה עוף צלוי', quantity: '140 גרם', calories: 231 }
  // `before` is the item with its old name, and the first argument is the same item with the new
  // one. The difference decides whether the values are replaced.
  const typed = (name: string, before = chicken) => {
    const { food, calories } = withTypedFood({ ...before, food: name }, before, foods)
    return [food, calories]
  }
  // The 140 grams stay and the calories follow the new food: 1.4 × 144 = 201.6. An unknown food
  // gets 0, since the chicken's 231 would be wrong for it.
  expect(typed('טופו')).toEqual(['טופו', 201.6])
  expect(typed('סייטן')).toEqual(['סייטן', 0])
  // The same food as the first suggestion. Its name says that it is cooked.
  expect(typed('חזה עוף', { ...chicken, food: '' })).toEqual(['חזה עוף צלוי', 231])
  // The coach typed these values, and now corrects the name.
  expect(typed('עוגת גבינה', { ...chicken, food: 'עוגת גבנה' })).toEqual(['עוגת גבינה', 231])
  // Older menus mean the uncooked food. After a change of its amount, the name says so.
  expect(onQuantityInput({ ...chicken, food: 'חזה עוף' }, '100', foods)).toMatchObject({
    food: 'חזה עוף לפני בישול',
    calories: 120,
  })
})
