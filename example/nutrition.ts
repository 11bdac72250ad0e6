/** Gives trainees their menus, and adds what they logged in the last three weeks. */
import { readFile } from 'node:fs/promises'
import type { ISql as Sql } from 'postgres'
import { foodNamed } from '../domain/nutrition/food-names.ts'
import { type Foods, fileFoods, valuesIn } from '../domain/nutrition/foods.ts'
import { type Meal, type MealItem, macroSum, planSum, VALUES } from '../domain/nutrition/menu.ts'
import { splitMealOptions } from '../domain/nutrition/options.ts'
import { bodies } from './bodies.ts'
import { roni } from './coaches.ts'
import { at, calendarDay, daysFrom, hoursAgo } from './days.ts'
import { menus, type WrittenMeal } from './menus.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

// biome-ignore format: a table reads best in one piece
const eats: Partial<Record<Trainee, keyof typeof menus>> = {
  uri: 'heavy', noam: 'heavy', guy: 'heavy', ido: 'heavy', itamar: 'heavy', tomer: 'heavy', amir: 'heavy',
  lior: 'light', eitan: 'light', omer: 'light', yuval: 'light', dana: 'light', shira: 'light', adi: 'light',
  rotem: 'light', michal: 'light', hila: 'light', tal: 'light', karin: 'light', maya: 'light', svetlana: 'light',
  noga: 'green', zehava: 'green',
}

/** Tal's menu dates from before meals had options: each option is a meal of its own, and can still be merged. */
const inOldForm: Trainee = 'tal'

/** Products missing in the food file, entered by the senior coach. */
const ownFoods: [
  name: string,
  kcal: number,
  protein: number,
  carbs: number,
  fat: number,
  unit: number | null,
][] = [
  ['חטיף חלבון ביתי', 390, 30, 35, 14, 60],
  ['לחם חלבון פרוס', 245, 24, 18, 8, 40],
  ['ממרח שקדים של השוק', 610, 21, 12, 53, null],
]

/** Trainees who log what they eat. */
const loggers: Trainee[] = [
  'uri',
  'dana',
  'shira',
  'hila',
  'karin',
  'noam',
  'lior',
  'ido',
  'svetlana',
  'rotem',
  'adi',
]

/** Eaten in addition to the menu. */
const treats: [name: string, kcal: number, protein: number, carbs: number, fat: number][] = [
  ['קפה הפוך', 90, 5, 7, 4.5],
  ['במבה, חצי שקית', 135, 4, 12, 8],
  ['פלאפל בחצי פיתה', 330, 11, 38, 14],
  ['קוביית שוקולד מריר', 55, 1, 4, 4],
]

/**
 * A recipe lists only foods and grams. Its calories and other values are computed from the food
 * file when it is stored, so they follow the amounts if these change. Without `steps`, the
 * instructions are stored as null.
 */
interface Recipe {
  name: string
  type: string
  category: string
  minutes: number
  food: [name: string, grams: number][]
  steps?: string
}

/**
 * The platform's recipes, suggested to trainees who ask what else to eat today. In grams of foods from the food file.
 */
const recipes: Recipe[] = [
  {
    name: 'חביתת ירק עם לחם מלא',
    type: 'פרווה',
    category: 'ארוחת בוקר',
    minutes: 10,
    food: [
      ['ביצה שלמה', 120],
      ['סלט ירקות', 150],
      ['לחם מלא', 60],
    ],
    steps: 'טורפים את הביצים עם עשבי תיבול קצוצים.\nמטגנים במחבת חמה בלי שמן, שתי דקות מכל צד.',
  },
  {
    name: 'קערת יוגורט, שיבולת שועל ובננה',
    type: 'חלבי',
    category: 'ארוחת בוקר',
    minutes: 5,
    food: [
      ['יוגורט יווני 2%', 200],
      ['שיבולת שועל', 40],
      ['בננה', 100],
    ],
  },
  {
    name: 'עוף ואורז בסיר אחד',
    type: 'בשרי',
    category: 'ארוחת צהריים',
    minutes: 35,
    food: [
      ['חזה עוף צלוי', 160],
      ['אורז לבן מבושל', 180],
      ['ברוקולי מבושל', 150],
    ],
    steps:
      'משחימים את העוף בסיר, מוסיפים אורז וכוס וחצי מים רותחים.\nמכסים ומבשלים 15 דקות על אש קטנה.\nמניחים את הברוקולי מעל וסוגרים עוד חמש דקות.',
  },
  {
    name: 'סלמון עם בטטה',
    type: 'פרווה',
    category: 'ארוחת ערב',
    minutes: 30,
    food: [
      ['סלמון בתנור', 140],
      ['בטטה אפויה', 200],
      ['סלט ירקות', 150],
    ],
    steps: 'חותכים את הבטטה לפלחים ואופים רבע שעה ב-200 מעלות.\nמוסיפים את הסלמון לתבנית לעוד 12 דקות.',
  },
  {
    name: 'סלט טונה וטחינה',
    type: 'פרווה',
    category: 'ארוחת ערב',
    minutes: 10,
    food: [
      ['טונה במים', 120],
      ['סלט ירקות', 250],
      ['טחינה גולמית', 15],
    ],
  },
]

/**
 * Scales a menu for each trainee once and keeps the result in `people`, from which the stored
 * plans, the targets and the logs are all made, so they fit together. The plans have to be
 * inserted before the statements that update them, since an update of a row that isn't there yet
 * would do nothing.
 */
export async function nutrition(sql: Sql) {
  const file = await readFile(new URL('../public/data/food_all.json', import.meta.url), 'utf8')
  const foods = fileFoods(JSON.parse(file))
  // Each trainee in `eats` needs an entry in `bodies`, whose `kcal` sets the size of the menu.
  const people = Object.entries(eats).map(([trainee, menu]) => ({
    trainee: trainee as Trainee,
    email: address(trainee),
    meals: scaled(menus[menu], bodies[trainee as Trainee]!.kcal, foods),
  }))
  await addRows(
    sql,
    'recipes',
    recipes.map(({ name, type, category, minutes, food, steps = null }) => {
      // Adds up the exact values and rounds only the sums, so that rounding errors of single foods
      // don't pile up.
      const values = macroSum(food.map(([name, grams]) => valuesIn(foodNamed(name, foods)!, grams)))
      const rounded = Object.fromEntries(VALUES.map((value) => [value, Math.round(values[value])]))
      return {
        name,
        type,
        category,
        prep_time: minutes,
        instructions: steps,
        ingredients: food.map(([name, grams]) => `${name} ${grams} גרם`),
        ...rounded,
      }
    }),
  )
  // Spreads the dates by position in `eats`: the first menu was updated 3 days ago, the second 7,
  // the third 11.
  await addRows(
    sql,
    'nutrition_plans',
    people.map(({ email, meals }, index) => ({
      client_email: email,
      plan: meals,
      updated_at: at(-3 - index * 4, '21:00'),
    })),
  )
  // Changes only the stored plan. The meals in `people` keep their options.
  await sql`update nutrition_plans set plan = ${sql.json(apart(people.find(({ trainee }) => trainee === inOldForm)!.meals))}
    where client_email = ${address(inOldForm)}`
  await keepEarlierMenus(sql, foods)
  await addRows(
    sql,
    'coach_foods',
    ownFoods.map(([name, calories, protein, carbs, fat, unit_g]) => ({
      coach_email: roni,
      name,
      calories,
      protein,
      carbs,
      fat,
      unit_g,
    })),
  )
  // The coach has copied each menu's totals to the trainee's targets.
  for (const { email, meals } of people) {
    // Gives one column for each value, such as `target_calories`, with the sum over the scaled
    // menu.
    const targets = Object.fromEntries(VALUES.map((value) => [`target_${value}`, planSum(meals, value)]))
    await sql`update clients set ${sql(targets)} where email = ${email}`
  }
  await sql`update nutrition_plans set day_targets = '{"training": 3200, "rest": 2900}'
    where client_email = ${address('uri')}`
  // Has to come after the loop above, which would otherwise overwrite 3200 with the menu's own
  // total.
  await sql`update clients set target_calories = 3200 where email = ${address('uri')}`

  // The position in this shorter list, not in `people`, is what `dayOf` gets as `person`. Adding a
  // logger can therefore change what the others skipped.
  const logged = people.filter(({ trainee }) => loggers.includes(trainee))
  await addRows(
    sql,
    'food_logs',
    daysFrom(-21, -1).flatMap((day) =>
      logged.flatMap(({ email, meals }, index) => dayOf(email, day, meals, index)),
    ),
  )
  // Today is still going on, so it gets only the first meal and one glass of water, at times
  // counted back from now.
  await addRows(
    sql,
    'food_logs',
    logged.flatMap(({ email, meals }) => [
      ...eaten(email, 0, meals[0]!, hoursAgo(0.5)),
      row(email, 0, 'מים', water, hoursAgo(0.4)),
    ]),
  )
}

/**
 * Splits one meal at a time, so the index is always 0 and a split can't shift the meals after it.
 * Meals without options pass through as they are.
 */
const apart = (menu: readonly Meal[]): Meal[] =>
  menu.flatMap((meal) => (meal.variants ? splitMealOptions([meal], 0)!.changed! : [meal]))

/** Archives the earlier menus of two trainees, with other amounts of calories. */
async function keepEarlierMenus(sql: Sql, foods: Foods): Promise<void> {
  for (const [trainee, more, day] of [
    ['dana', 350, -58],
    ['uri', -400, -91],
  ] as const) {
    // Takes the same written menu with another target: 350 calories more for `dana`, 400 fewer for
    // `uri`.
    const plan = scaled(menus[eats[trainee]!], bodies[trainee]!.kcal + more, foods)
    // Turning the parts into numbers drops leading zeros, so day 05 of month 03 reads 5.3 in the
    // label.
    const [year, month, date] = calendarDay(day).split('-').map(Number)
    const meal = {
      label: `לפני שחזור · ${date}.${month}.${year}`,
      plan,
      archived_at: `${calendarDay(day)}T17:40:00.000Z`,
    }
    await sql`update nutrition_plans set archive = ${sql.json([meal])} where client_email = ${address(trainee)}`
  }
}

/** Scales the menu's portions until a day has the calories that the trainee needs. */
function scaled(menu: readonly WrittenMeal[], calories: number, foods: Foods): Meal[] {
  // Stops with the name of the food, so that a typing error in a menu is easy to find.
  const known = (name: string) => {
    const food = foodNamed(name, foods)
    if (!food) throw new Error(`The food file has no "${name}"`)
    return food
  }
  const itemsOf = (portions: WrittenMeal['food'], share = 1): MealItem[] =>
    portions.map(([name, usual, ...others]) => {
      // Rounds to steps of 5 grams, as a coach would write them: 60 grams at a share of 1.3 are
      // 78, stored as 80. The values below are computed from the rounded grams, so they match the
      // quantity shown. A portion of 5 grams becomes 0 when the share is below a half.
      const grams = Math.round((usual * share) / 5) * 5
      const alternatives = others.map((other) => ({ food_id: known(other).id, name: other }))
      return {
        food: name,
        quantity: `${grams} גרם`,
        ...valuesIn(known(name), grams),
        ...(others.length && { alternatives }),
      }
    })
  // Compares the wanted calories with those of the menu as written. If it has 1,700 and the
  // trainee needs 2,040, the share is 1.2 and 150 grams of rice become 180. Meals for training
  // days count in full, while options don't count. Because of the rounding, the scaled menu only
  // comes close to the target.
  const share = calories / macroSum(menu.flatMap(({ food }) => itemsOf(food))).calories
  return menu.map(({ name, kind, training, food, or }) => ({
    meal: name,
    meal_type: kind,
    day_type: training ? 'training' : 'any',
    items: itemsOf(food, share),
    ...(or && { variants: [{ label: 'אופציה 2', items: itemsOf(or, share) }] }),
  }))
}

/** Returns a day of a trainee who keeps to the menu: most meals, enough water, and now and then something else. */
function dayOf(email: string, day: number, meals: Meal[], person: number) {
  // A number that differs by day and person, so trainees don't all skip the same meal on the same
  // day. The 21 keeps it from being negative for the days logged here; an earlier day could give a
  // negative index into `treats`.
  const nth = day + 21 + person * 5
  // Leaves out at most one meal a day, as the menus have no more than six: at 5, the second meal
  // is skipped (5 + 3 = 8), and at 3 none is.
  const kept = meals.filter((_, index) => (nth + index * 3) % 8 !== 0)
  const [name, kcal, protein, carbs, fat] = treats[nth % treats.length]!
  // Treats have no known weight. The '0' becomes 0 grams in `row`.
  const treat = { food: name, quantity: '0', calories: kcal, protein, carbs, fat }
  // Meal times follow the position among the meals kept, so skipping one leaves no gap: 8:10,
  // 11:10, 14:10 and so on, up to 23:10 for a sixth. Water adds up to 2,000 a day, and a treat
  // comes when `nth` is divisible by three.
  return [
    ...kept.flatMap((meal, index) => eaten(email, day, meal, at(day, `${8 + index * 3}:10`))),
    ...['09:00', '12:30', '16:00', '18:30'].map((time) => row(email, day, 'מים', water, at(day, time))),
    ...(nth % 3 ? [] : [row(email, day, 'ביניים', treat, at(day, '17:20'))]),
  ]
}

/**
 * Has the form of a menu item, so that `row` can log it like food.
 */
const water: MealItem = { food: '💧 מים', quantity: '500', calories: 0, protein: 0, carbs: 0, fat: 0 }

/**
 * Logs the main items of a meal, not its options. The prefix marks entries that come from the
 * menu; water and treats go without it.
 */
const eaten = (email: string, day: number, { meal, items }: Meal, when: string) =>
  items.map((item) => row(email, day, `plan__${meal}`, item, when))

/**
 * Reads the grams from the start of the quantity, so a menu item's '180' followed by the unit
 * gives 180. The day and the time are separate arguments, and the caller has to keep them on the
 * same date.
 */
const row = (email: string, day: number, meal: string, item: MealItem, when: string) => ({
  client_email: email,
  log_date: calendarDay(day),
  meal_type: meal,
  food_name: item.food,
  grams: Number.parseInt(item.quantity, 10),
  calories: item.calories,
  protein: item.protein,
  carbs: item.carbs,
  fat: item.fat,
  created_at: when,
})
