/*
 * Checks how meals and their options are merged, split, added and removed, and how foods get the
 * role of a macro. Menus are written as short strings, one food for each option, and `written`
 * turns results back into such strings for comparison. The last test passes the result of each
 * step to the next, so its steps depend on their order.
 */
import { expect, test } from 'vitest'
import { type Meal, newItem } from './menu.ts'
import {
  addVariant,
  autoMergeOptions,
  mealBaseName,
  mealOptionNumber,
  mergeableKinds,
  mergeMealDown,
  removeVariant,
  splitMealOptions,
} from './options.ts'
import { dominantMacro, roleFoods } from './roles.ts'

/** Creates a meal with one food in each option. */
const meal = (name: string, foods: string, rest: Partial<Meal> = {}): Meal => {
  // The first food becomes the meal's own items, and the others become options numbered from 2.
  const [first, ...others] = foods.split(' ').map((food) => [{ ...newItem(), food }])
  const variants = others.map((items, i) => ({ label: `אופציה ${i + 2}`, items }))
  return { meal: name, items: first!, ...(others.length && { variants }), ...rest }
}
/** Formats each meal with the food of its options: "בוקר: ביצה/טונה". */
const written = (menu: readonly Meal[] | undefined) =>
  menu?.map(({ meal, items, variants = [] }) => {
    // Every formatted menu is also checked for consecutive labels, so a merge that keeps an old
    // option number fails here.
    expect(variants.map(({ label }) => label)).toEqual(variants.map((_, i) => `אופציה ${i + 2}`))
    return `${meal}: ${[items, ...variants.map((option) => option.items)].map((option) => option[0]!.food).join('/')}`
  })

// A dash, colon or bracket must separate the name from the option word. Without one, or with no
// name before it, the text stays a plain name and has no number.
test.each([
  ['ארוחת בוקר — אופציה 2', 'ארוחת בוקר', 2],
  ['בוקר (אופצייה 1)', 'בוקר', 1],
  ['ערב - אופציה 12 ', 'ערב', 12],
  ['אופציה 2', 'אופציה 2', null],
  [' בוקר אופציה 2', 'בוקר אופציה 2', null],
  ['ארוחת בוקר', 'ארוחת בוקר', null],
])('%j has the base name %j and the option number %j', (name, base, number) => {
  expect([mealBaseName(name), mealOptionNumber(name)]).toEqual([base, number])
})

// Equal grams of protein and fat count as protein, although fat has more calories per gram. A food
// without any macros counts as carbohydrates.
test.each([
  [20, 0, 20, 'protein'],
  [15, 0, 20, 'fat'],
  [5, 30, 10, 'carbs'],
  [0, 0, 0, 'carbs'],
])('%i g protein, %i g carbohydrates and %i g fat have the role %s', (protein, carbs, fat, role) => {
  expect(dominantMacro({ protein, carbs, fat })).toBe(role)
})

test('sources of a macro are sorted by content, and on a tie by the list’s order', () => {
  const foods = [9, 30, 7, 30].map((fat, id) => ({ ...newItem(), id, name: `${id}`, fat }))
  // Food 2, with 7 g of fat, is left out as a source, while 9 g is enough.
  expect(roleFoods('fat', foods).map(({ id }) => id)).toEqual([1, 3, 0])
  // `toBe` compares identity: the same macro and list return the same array, so sorting or
  // changing it in place would affect other callers.
  expect(roleFoods('fat', foods)).toBe(roleFoods('fat', foods))
})

test('a new option copies the first one with its roles, and removing the last option also removes the list', () => {
  const lunch = meal('צהריים', 'עוף')
  const two = addVariant({ ...lunch, items: [{ ...newItem(), food: 'עוף', protein: 30 }] })
  expect(two.variants).toEqual([
    { label: 'אופציה 2', items: [{ ...newItem(), food: 'עוף', protein: 30, role: 'protein' }] },
  ])
  // The index counts within `variants`, so 0 removes option 2.
  expect(removeVariant({ ...lunch, variants: two.variants! }, 0)).toEqual(lunch)
})

test('the next meal is merged with all its options, but only if it has the same kind of meal and day', () => {
  // "ארוחה" gives no sign of a kind, so it may be merged with breakfast. Both meals bring two
  // options, which makes four, and the merged meal loses its option number.
  const menu = [meal('בוקר — אופציה 1', 'ביצה קוטג'), meal('ארוחה', 'טונה טופו'), meal('ערב', 'סלט')]
  const merged = mergeMealDown(menu, 0)
  expect(written(merged?.changed)).toEqual(['בוקר: ביצה/קוטג/טונה/טופו', 'ערב: סלט'])
  expect(merged?.text).toBe('מוזג — 4 אופציות בבוקר')
  expect(mergeMealDown(merged!.changed!, 0)).toEqual({
    text: 'אי אפשר למזג 🌅 בוקר עם 🌙 ערב — סוג ארוחה שונה',
    kind: 'err',
  })
  // The day is compared first: a missing `day_type` means any day, which differs from "rest".
  expect(mergeMealDown([menu[1]!, { ...menu[2]!, day_type: 'rest' }], 0)?.text).toContain('סוג יום שונה')
  expect(mergeMealDown(menu, 2)).toBeNull()
})

test('splitting undoes merging by kind', () => {
  const menu = [
    meal('ביניים', 'תפוח'),
    meal('ארוחת בוקר — אופציה 2', 'טונה'),
    meal('ערב', 'סלט'),
    meal('בוקר — אופציה 1', 'ביצה', { day_type: 'any' }),
    meal('בוקר — אופציה 1', 'דייסה', { day_type: 'training' }),
    meal('ארוחה — אופציה 1', 'אורז'),
    meal('ארוחה — אופציה 2', 'פסטה'),
  ]
  // A group needs at least two numbered meals for the same kind of day. The breakfast for training
  // days is alone in its group, so it isn't merged. "ארוחה" has no known kind and is grouped by
  // its name.
  expect(mergeableKinds(menu)).toEqual(['breakfast', 'ארוחה'])
  const { changed } = autoMergeOptions(menu, 'breakfast')
  const rest = ['ערב: סלט', 'בוקר — אופציה 1: דייסה', 'ארוחה — אופציה 1: אורז', 'ארוחה — אופציה 2: פסטה']
  // The merged meal stands where the tuna was, the group's first meal in the menu, but the egg
  // leads because it is option 1.
  expect(written(changed)).toEqual(['ביניים: תפוח', 'בוקר: ביצה/טונה', ...rest])
  const split = splitMealOptions(changed!, 1)
  expect(split?.text).toBe('2 ארוחות נפרדות ✓')
  expect(written(split?.changed)?.slice(1, 3)).toEqual(['בוקר — אופציה 1: ביצה', 'בוקר — אופציה 2: טונה'])
  expect(written(autoMergeOptions(split!.changed!, 'breakfast').changed)).toEqual(written(changed))
  // The snack has no option number in its name, so there is nothing to merge.
  expect(autoMergeOptions(menu, 'snack')).toMatchObject({ kind: 'err' })
  expect(splitMealOptions(menu, 0)).toMatchObject({ kind: 'err' })
})
