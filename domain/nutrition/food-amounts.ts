/**
 * How much of a food an item is, and the values that follow from it. All pages and the AI's answers take an item's units,
 * weight and values from here.
 */
import { findFood, typedFood, withoutState } from './food-names.ts'
import { type Food, type Foods, tenths, valuesIn } from './foods.ts'
import type { MealItem, Values } from './menu.ts'
import {
  GENERIC_UNITS,
  GRAM,
  getUnitsForFood,
  gramsInBrackets,
  gramsNamed,
  typedAmount,
  type Unit,
  unitOfNumber,
  withWrittenUnit,
} from './units.ts'

interface Amount {
  /** Null if the library doesn't have the item's food. */
  food: Food | null
  /** The units in which the item can be measured. */
  units: readonly Unit[]
  unit: Unit
  count: number
  /** Null if the written amount has no known weight. `count` is then estimated from the calories. */
  grams: number | null
}

/** How names of foods end that are weighed before or after cooking. */
const UNCOOKED = / (?:לפני בישול|יבש\p{L}*)$/u
const COOKED = / (?:מבושל|צלוי|אפוי|בתנור|בגריל|במחבת)\p{L}*$/u

/** What people write in the amount about the food, the names of that food, and how other foods' names end. */
const STATES: [said: RegExp, names: string[], others: RegExp | null][] = [
  [/לפני ה?בישול|לא מבושל|יבש/, ['* לפני בישול', '* יבש'], COOKED],
  [/אחרי ה?בישול|מבושל/, ['* מבושל', '* צלוי', '* בתנור'], UNCOOKED],
  [/סקופ/, ['אבקת *'], null],
]

const stateIn = (quantity: string) => STATES.find(([said]) => said.test(quantity)) ?? []

/** Finds the food in the state that its amount names: rice of "100 גרם (לפני בישול)" is uncooked rice. */
function statedFood({ food, quantity }: MealItem, foods: Foods): Food | null {
  const [, names = []] = stateIn(quantity)
  const bare = food.replace(UNCOOKED, '').replace(COOKED, '')
  return names.map((name) => findFood(name.replace('*', bare), foods)).find(Boolean) ?? null
}

/** Finds the item's food. Null if the list has it only in another state, with other values. */
function foodOf(item: MealItem, foods: Foods): Food | null {
  const [, , others] = stateIn(item.quantity)
  const found = findFood(item.food, foods)
  return statedFood(item, foods) ?? (found && others?.test(found.name) ? null : found)
}

/** Reads the item's written amount. */
export function amountOf(item: MealItem, foods: Foods): Amount {
  const food = foodOf(item, foods)
  const units = withWrittenUnit(getUnitsForFood(food?.name ?? item.food, foods), item.quantity)
  const said = typedAmount(item.quantity, units, item.food)
  const unit = said && (said.unit ?? unitOfNumber(said.count, GRAM, units))
  if (unit) return { food, units, unit, count: said.count, grams: said.count * unit.grams }
  const grams = gramsNamed(item.quantity)
  const count = grams ?? (Math.round(food ? gramsByCalories(item, food) : 0) || 100)
  return { food, units, unit: GRAM, count, grams }
}

/** Returns the weight of a food that has the item's calories. 0 if either has none. */
export const gramsByCalories = ({ calories }: Values, food: Food): number =>
  food.calories ? (calories / food.calories) * 100 : 0

/** Returns the item with another amount. Without a food, the values stay as they are. */
export function measured(item: MealItem, food: Food | null, unit: Unit, count: number): MealItem {
  const grams = (count || 1) * unit.grams
  const weight = unit.name === GRAM.name ? '' : ` (${Math.round(grams)}g)`
  return {
    ...item,
    ...(food && { ...valuesIn(food, grams), calories: tenths((food.calories * grams) / 100) }),
    // Older menus call uncooked food by its bare name.
    food: food && withoutState(food.name) === item.food ? food.name : item.food,
    quantity: `${count || 1} ${unit.name}${weight}`,
    _unit: unit.name,
    _qty: count,
  }
}

/**
 * Applies a typed amount, in the unit that it names or else in the item's own. An amount without a known weight changes
 * only the text. So always pass the item as it was before typing began: while "5 קערות" is typed, "5" reads as 5
 * grams.
 */
export function onQuantityInput(item: MealItem, text: string, foods: Foods): MealItem {
  const stated = statedFood({ ...item, quantity: text }, foods)
  const written = { ...item, quantity: text, food: stated?.name ?? item.food }
  const weight = gramsInBrackets(text)
  // After a change of "2 כף (30g)" to "3 כף (30g)", the brackets are left from the old amount.
  const isWeighed = weight !== null && weight !== gramsInBrackets(item.quantity)
  const { food, units, unit, count } = amountOf(isWeighed ? written : { ...item, food: written.food }, foods)
  if (!food) return written
  if (isWeighed) return { ...measured(written, food, unit, count), quantity: text }
  const typed = typedAmount(text, units, item.food)
  const typedUnit = typed && (typed.unit ?? unitOfNumber(typed.count, unit, units))
  if (typedUnit) return measured(written, food, typedUnit, typed.count)
  const grams = gramsNamed(text)
  return grams ? { ...measured(written, food, GRAM, grams), quantity: text } : written
}

export function setItemUnit(item: MealItem, name: string, foods: Foods): MealItem {
  const { food, units } = amountOf(item, foods)
  const unit = units.find((unit) => unit.name === name) ?? GRAM
  return measured(item, food, unit, unit.name === GRAM.name ? 100 : 1)
}

export function setItemAmount(item: MealItem, count: number, foods: Foods): MealItem {
  const { food, unit } = amountOf(item, foods)
  return measured(item, food, unit, count)
}

/** Replaces the item's food. Keeps the weight, and the unit if it means the same for both. 100 grams without a weight. */
export function withFood(item: MealItem, food: Food, foods: Foods): MealItem {
  const { unit, count, grams } = amountOf(item, foods)
  const units = getUnitsForFood(food.name, foods)
  const isSame =
    units !== GENERIC_UNITS && units.some(({ name, grams }) => name === unit.name && grams === unit.grams)
  const named = { ...item, food: food.name }
  return grams && isSame
    ? measured(named, food, unit, count)
    : measured(named, food, GRAM, Math.round(grams ?? 100))
}

/**
 * Gives an item the values of the food whose name was typed over another one. `before` is the item before typing began.
 * Values that came from the old food are cleared if the new one is unknown; those typed by hand stay.
 */
export function withTypedFood(item: MealItem, before: MealItem, foods: Foods): MealItem {
  const old = findFood(before.food, foods)
  const meant = typedFood(item.food, foods)
  const food = meant ?? findFood(item.food, foods)
  const name = meant?.name ?? item.food
  if (food === old) return { ...item, food: name }
  if (!food) return { ...item, calories: 0, protein: 0, carbs: 0, fat: 0 }
  return { ...withFood({ ...item, food: before.food }, food, foods), food: name }
}
