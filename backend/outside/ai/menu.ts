/**
 * Stands in for the AI that builds menus: meets the targets with the foods in the request. If the coach wrote a menu
 * into the request, only adds its values.
 */
import {
  alternativesFor,
  getChipOptions,
  type Library,
  offerOf,
  swapItemWithAlt,
} from '../../../domain/nutrition/alternatives.ts'
import { heldIn } from '../../../domain/nutrition/avoided-foods.ts'
import { NUTRITION_DB } from '../../../domain/nutrition/common-foods.ts'
import { findFood } from '../../../domain/nutrition/food-names.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { Meal, MealItem, Role, Values } from '../../../domain/nutrition/menu.ts'
import { fittedMenu, foodsIn, itemFrom } from './foods.ts'
import type { Kind } from './request.ts'
import { requestIn, targetsIn, understand } from './understood.ts'
import { writtenMenu } from './written-menu.ts'

const USUAL_DAY = {
  'ארוחת בוקר': '6 כפות שיבולת שועל, 200 גרם יוגורט יווני, 1 כף חמאת בוטנים',
  'ארוחת צהריים': '170 גרם חזה עוף מבושל, 12 כפות אורז לבן מבושל, 1 כף שמן זית, 2 יחידות מלפפון',
  'לפני אימון (יום אימון בלבד)': '20 גרם פריכיות אורז, 60 גרם בננה',
  'ארוחת ערב': '110 גרם טונה, 220 גרם תפוח אדמה מבושל, 1 כף טחינה גולמית, 150 גרם עגבנייה',
  'לפני השינה': "12 כפות קוטג', 10 גרם שקדים",
}

/** The library with which foods are replaced. */
const libraryOf = (foods: Foods, avoid: readonly string[]): Library => ({
  foods,
  avoid,
  isLoaded: true,
  kosher: true,
  offered: 5,
  found: 5,
})

/** Replaces what the trainee doesn't eat by the most similar foods. Leaves out what nothing can replace. */
function withoutAvoided(meal: Meal, foods: Foods, avoid: readonly string[]): Meal {
  const isOut = ({ food }: MealItem) => heldIn(food, avoid) === 'surely'
  let changed = meal
  for (const item of meal.items.filter(isOut)) {
    const others = alternativesFor(item, changed, '', libraryOf(foods, avoid))
    const offer = others.map(({ food }) => offerOf(item, food.name, foods)).find(Boolean)
    const items = changed.items.flatMap((other) =>
      other !== item ? other : offer ? swapItemWithAlt(item, offer) : [],
    )
    changed = { ...changed, items }
  }
  return changed
}

/** `rest`: the calories of a day without a workout, if they differ. The meals for training days make up the difference. */
function newMenu(
  prompt: string,
  targets: Values,
  {
    rest = 0,
    avoid = [],
    withOptions = false,
  }: { rest?: number; avoid?: string[]; withOptions?: boolean } = {},
): Meal[] {
  const foods = foodsIn(prompt)
  const day = Object.entries(USUAL_DAY).map(([meal, written]): Meal => {
    const items = written.split(', ').map((text) => itemFrom(text, foods))
    const usual = {
      meal,
      day_type: meal.includes('יום אימון') ? 'training' : 'any',
      items: items.map((item) => ({ ...item, food: findFood(item.food, foods)?.name ?? item.food })),
    }
    return withoutAvoided(usual, foods, avoid)
  })
  const calories = targets.calories || 2000
  const [extra] = day.splice(2, rest ? 1 : 0)
  const carbs = rest ? Math.max(0, targets.carbs - (calories - rest) / 4) : targets.carbs
  const menu = fittedMenu(day, { ...targets, carbs, calories: rest || calories }, foods)
  const only = { calories: calories - rest, protein: 0, carbs: 0, fat: 0 }
  if (extra) menu.splice(2, 0, ...fittedMenu([extra], only, foods))

  const library = libraryOf(foods, avoid)
  const names = (meal: Meal, role: Role) => getChipOptions(meal, role, library).map(({ name }) => name)
  const swapped = (item: MealItem, meal: Meal) => {
    const [other] = alternativesFor(item, meal, '', library)
    const offer = other && offerOf(item, other.food.name, foods)
    return offer ? swapItemWithAlt(item, offer) : item
  }
  return menu.map((meal) => ({
    ...meal,
    protein_options: names(meal, 'protein'),
    carbs_options: names(meal, 'carbs'),
    fat_options: names(meal, 'fat'),
    ...(withOptions && {
      variants: [{ label: 'אופציה 2', items: meal.items.map((item) => swapped(item, meal)) }],
    }),
  }))
}

/** "תוסיף 50 גרם אורז לצהריים" */
const ADDED = /(?:תוסי\S*|להוסיף) (.+?) ל(?:ארוחת ה?)?(בוקר|צהריים|ערב)/

/** Changes only what is requested in the present menu: adds a food, or meets other targets. */
function changedMenu(prompt: string, targets: Values, avoid: string[]): Meal[] {
  const foods = foodsIn(prompt)
  const current: Meal[] = JSON.parse(/## התפריט הנוכחי:\n(.*)/.exec(prompt)![1]!)
  const menu = current.map((meal) => withoutAvoided(meal, foods, avoid))
  const [, food, where] = ADDED.exec(requestIn(prompt)) ?? []
  if (food) menu.find(({ meal }) => meal.includes(where!))?.items.push(itemFrom(food, foods))
  const isSame = JSON.stringify(targets) === JSON.stringify(targetsIn(prompt))
  return isSame ? menu : fittedMenu(menu, targets, foods)
}

export const menu: Kind = {
  of: 'menu',
  begins: 'אתה VODADAZER ID',
  answer({ text, hasFile }) {
    const meant = understand(text)
    const { understood, targets, days, avoid } = meant
    if (hasFile) {
      // The stand-in can't read the file, so the menu only says where it comes from.
      const [first, ...others] = newMenu(text, targetsIn(text))
      const copied = { ...first, meal: 'מתוך הקובץ המצורף — ארוחת בוקר' }
      return [{ ...meant, understood: 'menu' }, copied, ...others]
    }
    if (understood === 'menu') return [meant, ...writtenMenu(text)]
    if (understood === 'change') return [meant, ...changedMenu(text, targets, avoid)]
    const withOptions = text.includes('אופציות מלאות לכל ארוחה')
    return [meant, ...newMenu(text, targets, { rest: days?.rest, avoid, withOptions })]
  },
}

/** Answers the second try, which repeats nothing of the first request. */
export const secondMenu: Kind = {
  of: 'menu',
  begins: 'החזר שוב את אותו תפריט',
  answer: () => newMenu(NUTRITION_DB, targetsIn('')),
}

/** Returns the same foods in amounts that meet the day's targets. */
export const correction: Kind = {
  of: 'menu',
  begins: 'התפריט הבא חורג מיעדי המאקרו',
  answer: ({ text }) => fittedMenu(JSON.parse(/\n(\[.*)/.exec(text)![1]!), targetsIn(text)),
}
