/*
 * Runs answers of the AI through the steps that turn them into a menu. Tests of a change put a
 * record with `understood` first, then the meals, and pass the present menu as `current`, since
 * what the answer lacks is restored from there. The alternatives are tested on meals that have
 * already gone through `dropNonMeals`. Short names and single letters serve as foods where only
 * their equality matters.
 */
import { expect, test } from 'vitest'
import { rowFood } from './foods.ts'
import { type Meal, newItem } from './menu.ts'
import {
  applyAgentAlternatives,
  dropNonMeals,
  normalizeAgentVariants,
  readMenuAnswer,
} from './menu-answer.ts'

const item = (food: string, calories = 100, protein = 20) => ({ ...newItem(), food, calories, protein })
const meal = (name: string, ...items: Meal['items']): Meal => ({ meal: name, items })

test('rows with sums and meals without food are dropped', () => {
  // The night meal has food only in its option. That doesn't count as food of its own, so it is
  // dropped along with the sums and the blank evening.
  const variants = [{ label: 'אופציה 2', items: [item('ביצה')] }]
  const answer = [
    meal('בוקר', item('ביצה')),
    meal('סה"כ', item('סיכום', 2000)),
    meal('ערב', item(' ')),
    { meal: 'לילה', items: [], variants },
  ]
  const { plan, dropped } = dropNonMeals(answer)
  expect([plan.map((kept) => kept.meal), dropped]).toEqual([['בוקר'], 3])
})

const rice = rowFood({ id: 1, name: 'אורז לבן מבושל', calories: 130, protein: 2.7, carbs: 28, fat: 0.3 })

test('foods get the values of the food list, unless the coach has written other ones', () => {
  // The list has 130 calories for 100 g, so 600 g become 780. The same row marked `written` keeps
  // its 390, and pizza keeps its 300 because the list passed here lacks it.
  const served = { ...item('אורז לבן מבושל', 390), quantity: '600 גרם', _exp: true }
  const answer = [meal('צהריים', served, { ...served, written: true } as typeof served, item('פיצה', 300))]
  const [lunch] = dropNonMeals(answer, [rice]).plan
  expect(lunch!.items.map(({ calories }) => calories)).toEqual([780, 390, 300])
  // Each item is built anew from its food, quantity and values, so other fields of the answer
  // can't get into the menu.
  expect(lunch!.items[0]).not.toHaveProperty('_exp')
})

test('a change leaves the other foods and meals as the coach wrote them', () => {
  const alternatives = [{ food_id: 7, name: 'טופו' }]
  const eggs = { ...item('ביצה', 210), quantity: '3 יחידות', alternatives }
  const own = { ...item('אורז לבן מבושל', 111), quantity: '100 גרם' }
  const variants = [{ label: 'אופציה 2', items: [own] }]
  const current = [{ ...meal('בוקר', eggs, own), meal_type: 'breakfast', variants }]
  // The egg has another quantity than before, so its new values count and only its alternatives
  // are restored. The first rice has the same quantity, so the coach's 111 calories win over 130.
  // The second is new and gets half of the list's values, 65 calories.
  const answer = [
    { understood: 'change', targets: { calories: 2000 } },
    meal('בוקר', item('ביצה'), { ...own, calories: 130 }, { ...own, quantity: '50 גרם' }),
  ]
  const { understood, plan } = readMenuAnswer(answer, { request: '', hasFile: false, current }, [rice])
  expect(understood).toMatchObject({ kind: 'change', targets: { calories: 2000 }, avoid: [], goal: '' })
  // The spread of the present meal brings back `meal_type` and the option, which the answer
  // doesn't contain.
  expect(plan).toEqual([
    {
      ...current[0],
      items: [
        { ...item('ביצה'), alternatives },
        own,
        { ...own, quantity: '50 גרם', calories: 65, protein: 1.4, carbs: 14, fat: 0.2 },
      ],
    },
  ])
})

test('a change removes only the meals that it names without food, even if the answer was cut off', () => {
  const current = ['בוקר', 'ביניים', 'צהריים', 'ערב'].map((name) => meal(name, item('א')))
  const answer = [
    { understood: 'change' },
    meal('ביניים'),
    meal('צהריים', item('ב')),
    meal('שייק', item('ג')),
  ]
  // Three answered meals are fewer than the present four, so a missing meal doesn't count as
  // removed. Breakfast and dinner return to their places, dinner right after lunch and therefore
  // before the added shake. The snack stays out because it was named without food.
  const { plan } = readMenuAnswer(answer, { request: '', hasFile: false, current }, [])
  expect(plan).toEqual([current[0], answer[2], current[3], answer[3]])
  // A shake takes the place of the snack.
  const replaced = [current[0]!, meal('שייק', item('ג')), current[2]!, current[3]!]
  // Four meals answer four, so the snack that is missing here counts as replaced.
  const whole = readMenuAnswer([answer[0], ...replaced], { request: '', hasFile: false, current }, [])
  expect(whole.plan).toEqual(replaced)
})

test('a changed breakfast keeps the options of its own kind of day', () => {
  const training = { ...meal('בוקר', item('א')), day_type: 'training' }
  // Both breakfasts share their name and food, so the kind of day decides which is which. The
  // answer's undefined `variants` is left out while reading. Otherwise it would overwrite the
  // restored option.
  const rest = { ...meal('בוקר', item('א')), day_type: 'rest', variants: [{ label: '', items: [item('ב')] }] }
  const answer = [{ understood: 'change' }, training, { ...rest, variants: undefined }]
  const asked = { request: '', hasFile: false, current: [training, rest] }
  expect(readMenuAnswer(answer, asked, []).plan).toEqual([training, rest])
})

test('of two meals with one name, a change keeps what belongs to each', () => {
  // The alternatives differ between the two snacks, so they show which former meal each one was
  // matched with.
  const food = (name: string, other: string) => ({
    ...item(name),
    alternatives: [{ food_id: 1, name: other }],
  })
  const [breakfast, nuts, fruit, dinner] = [
    meal('בוקר', item('ביצה')),
    meal('ביניים', food('שקדים', 'אגוזים')),
    meal('ביניים', food('בננה', 'תפוח')),
    meal('ערב', item('דג')),
  ] as const
  const current = [breakfast, nuts, fruit, dinner]
  const answered = (...meals: Meal[]) => {
    const answer = [{ understood: 'change' }, ...meals]
    // The round trip through JSON leaves the answer no objects in common with the present menu, so
    // meals and foods must be matched by their contents.
    return readMenuAnswer(JSON.parse(JSON.stringify(answer)), { request: '', hasFile: false, current }, [])
      .plan
  }
  const bare = ({ meal: name, items }: Meal) => meal(name, ...items.map(({ food }) => item(food)))
  // The food in common pairs each snack with its former self, and the alternatives that `bare`
  // removed come back.
  expect(answered(...current.map(bare))).toEqual(current)
  // The first snack is removed.
  expect(answered(breakfast, meal('ביניים'), bare(fruit), dinner)).toEqual([breakfast, fruit, dinner])
  // The answer was cut off after the first snack.
  expect(answered(breakfast, bare(nuts))).toEqual(current)
  // A third one has nothing to do with the others.
  const shake = meal('ביניים', item('שייק'))
  // Both former snacks are already taken, and the shake shares no food with them. It therefore
  // gets no copy of their data and stays at the end.
  expect(answered(...current.map(bare), shake)).toEqual([...current, shake])
})

test('the targets of kinds of day stay only as long as the calories do', () => {
  const asked = {
    request: '',
    hasFile: false,
    current: [meal('בוקר', item('א'))],
    targets: { calories: 2230 },
  }
  // The present meals are repeated because an answer without meals throws.
  const dayTargets = (understood: string, calories: number) =>
    readMenuAnswer([{ understood, targets: { calories } }, ...asked.current], asked, []).dayTargets
  // The tolerance is 5% of 2230, or 111.5 calories. A change by 10 keeps the present day targets
  // (undefined), and one by 270 clears them (null). A wish clears them even with equal calories,
  // because it isn't a change.
  expect([dayTargets('change', 2240), dayTargets('change', 2500), dayTargets('wish', 2230)]).toEqual([
    undefined,
    null,
    null,
  ])
})

test('other foods become alternatives of items with the same macro, if they are known and kosher in the meal', () => {
  const foods = ['חזה עוף', 'חזה הודו', 'קוטג׳ 5%', 'טופו', 'מים'].map((name, id) =>
    rowFood({ id, name, calories: name === 'מים' ? 0 : 100, protein: 20, carbs: 0, fat: 0 }),
  )
  // Water is known but has no calories, and seitan isn't in the list, so neither is offered.
  const options = { protein_options: ['חזה עוף', 'הודו', 'חזה הודו', "קוטג' 5%", 'סייטן', 'מים', 'טופו', 7] }
  const carbs = { ...item('אורז', 130, 2), carbs: 28 }
  const lunch = { ...meal('צהריים', item('חזה עוף'), carbs, item('ביצה')), ...options }
  const { plan, count, dropped } = applyAgentAlternatives(dropNonMeals([lunch]).plan, foods)
  const offered = plan[0]!.items.map(({ alternatives }) => alternatives?.map(({ name }) => name))
  // Only meat may replace the chicken. Anything but dairy may replace the egg beside it.
  expect(offered).toEqual([['חזה הודו'], undefined, ['חזה עוף', 'חזה הודו', 'טופו']])
  // The chicken loses cottage cheese, seitan, water and tofu, and the egg loses the first three,
  // which makes 7. The two names for turkey lead to one food, so they give a single alternative
  // without counting as dropped.
  expect([count, dropped]).toEqual([4, 7])
})

test('options are named and cleaned, and at most three are kept', () => {
  const options = ['', 'עם ביצים', ' ', '', ''].map((label) => ({
    label,
    items: [item('ביצה'), item('')],
  }))
  const { plan, kept, dropped } = normalizeAgentVariants([
    { ...meal('בוקר', item('א')), variants: [{ label: 'ריקה', items: [item('')] }, ...options] },
    { ...meal('ערב', item('א')), variants: [{ label: 'ריקה', items: [] }] },
  ])
  // Empty options go before the numbering, which starts at 2 because the meal itself is the first.
  // The blank label in third place thus becomes number 4.
  expect(plan[0]!.variants?.map(({ label }) => label)).toEqual(['אופציה 2', 'עם ביצים', 'אופציה 4'])
  expect(plan[0]!.variants?.[0]?.items).toEqual([{ ...item('ביצה'), role: 'protein' }])
  expect(plan[1]).toEqual(meal('ערב', item('א')))
  // `kept` counts all five options with food, although only three stay in the menu. The two
  // dropped ones are the empty option of each meal.
  expect([kept, dropped]).toEqual([5, 2])
})
