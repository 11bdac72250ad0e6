import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { foodsFrom, foodsPrompt } from '../../domain/nutrition/food-catalogue.ts'
import { findFood } from '../../domain/nutrition/food-names.ts'
import { fileFoods } from '../../domain/nutrition/foods.ts'
import { type MealItem, macroSum, type Values } from '../../domain/nutrition/menu.ts'
import { dropNonMeals, readMenuAnswer, retryPrompt } from '../../domain/nutrition/menu-answer.ts'
import {
  betterCorrection,
  correctionPrompt,
  macroDeviations,
} from '../../domain/nutrition/menu-correction.ts'
import { buildMenuPrompt } from '../../domain/nutrition/menu-prompt.ts'
import { parseAiJson } from '../../domain/read-json.ts'
import { exercisesFrom, exercisesPrompt } from '../../domain/training/exercise-catalogue.ts'
import { baseLibrary } from '../../domain/training/exercise-library.ts'
import { buildExerciseList, buildPlanPrompt } from '../../domain/training/plan-prompt.ts'
import { planPickerLine } from '../../domain/training/plan-request.ts'
import { foodsIn } from './ai/foods.ts'
import type { Spoil } from './ai/spoil.ts'
import { aiAnswer } from './ai-answers.ts'

const read = (file: string) =>
  JSON.parse(readFileSync(new URL(`../../public/data/${file}`, import.meta.url), 'utf8'))
const foods = fileFoods(read('food_all.json'))
const exercises = baseLibrary(read('strength_exercises.json'), [])

type Content = string | object[]
/**
 * A refusal comes back as text that starts with its status, such as 400, so a test can match it
 * like any other answer. An answer without content gives an empty string.
 */
const conversation = async (
  messages: { role: string; content: Content }[],
  system?: string,
  spoil?: Spoil,
) => {
  const answer = aiAnswer({ system, messages }, spoil)
  if (answer instanceof Response) return `${answer.status} ${(await answer.json()).error.message}`
  return (answer as { content: { text: string }[] }).content[0]?.text ?? ''
}
const ask = (content: Content, system?: string, spoil?: Spoil) =>
  conversation([{ role: 'user', content }], system, spoil)

/**
 * The calories agree with the other values at 4, 4 and 9 kcal a gram: 640 + 660 + 495 = 1795.
 * Targets that contradict each other couldn't all be met within a few percent.
 */
const targets = { calories: 1795, protein: 160, carbs: 165, fat: 55 }
const asked = { request: 'חיטוב, 4 ארוחות', hasFile: false, wantVariants: false, foods, targets }
const file = { type: 'document', source: { type: 'base64', media_type: 'application/pdf', data: 'JVBERi0=' } }

/** The largest deviation from a target, in percent. */
const largestDeviation = (got: Values, wanted: Values) =>
  Math.max(
    ...(['calories', 'protein', 'carbs', 'fat'] as const).map(
      (value) => Math.abs(got[value] / wanted[value] - 1) * 100,
    ),
  )

test.each([
  targets,
  { calories: 3210, protein: 200, carbs: 400, fat: 90 },
  { calories: 1325, protein: 110, carbs: 120, fat: 45 },
])('a menu meets its targets with listed foods, in their usual measures: %o', async (wanted) => {
  const { plan } = dropNonMeals(JSON.parse(await ask(buildMenuPrompt({ ...asked, targets: wanted }))))
  const items = plan.flatMap((meal) => meal.items)
  // For 1795 kcal and 160 g of protein this allows a difference of just under 90 kcal and 8 g.
  expect(largestDeviation(macroSum(items), wanted)).toBeLessThan(5)
  // The name must be exactly the listed one. A food that findFood knows only under another
  // spelling fails here too.
  expect(items.filter(({ food }) => findFood(food, foods)?.name !== food)).toEqual([])
  const measured = items.filter(({ quantity }) =>
    /^[\d.]+ (כפות|כפיות|כוסות|יחידות|יחידה|מנה|כף|כוס) \(/.test(quantity),
  )
  expect(measured.length).toBeGreaterThan(5)
  expect(plan.filter(({ day_type }) => day_type === 'training')).toHaveLength(1)
  expect(plan.some(({ variants }) => variants)).toBe(false)
})

test('a listed food’s values are for 100 grams, or for the weight in front of them', () => {
  // Four numbers after the name are the values for 100 g. With five, the first is the weight: 75
  // kcal in 30 g become 250, and 3 g of protein become 10. The braces give the weight of one unit.
  const listed = 'ביצה|143|12.6|0.7|9.5 {יחידה=60ג}\nלחם מלא|30|75|3|15|0.9'
  expect(foodsIn(listed)).toMatchObject([
    { name: 'ביצה', calories: 143, protein: 12.6, carbs: 0.7, fat: 9.5, unit_g: 60 },
    { name: 'לחם מלא', calories: 250, protein: 10, carbs: 50, fat: 3, unit_g: null },
  ])
})

test('full options are added on request, a written menu is kept as it is, and a file’s menu says where it is from', async () => {
  const full = dropNonMeals(JSON.parse(await ask(buildMenuPrompt({ ...asked, wantVariants: true })))).plan
  expect(full.every(({ variants }) => variants?.[0]?.items.length)).toBe(true)

  // Breakfast has two options and the evening asks for the same options as breakfast, so both
  // meals must come out alike.
  const request =
    'בוקר אופציה 1: 3 ביצים, 2 פרוסות לחם מלא\nאופציה 2: 150 גרם קוטג׳\nערב: אותן אופציות של בוקר'
  const [understood, ...written] = JSON.parse(await ask(buildMenuPrompt({ ...asked, request })))
  expect(understood.understood).toBe('menu')
  const shown = (items: MealItem[]) => items.map(({ food, quantity }) => `${quantity} ${food}`)
  for (const meal of written)
    expect([shown(meal.items), shown(meal.variants[0].items)]).toEqual([
      ['3 יחידות ביצים', '2 פרוסות לחם מלא'],
      ['150 גרם קוטג׳'],
    ])
  // 150 g at 95 kcal and 11 g of protein per 100 g.
  expect(written[0].variants[0].items[0]).toMatchObject({ calories: 142.5, protein: 16.5 })

  const text = buildMenuPrompt({ ...asked, hasFile: true })
  expect(JSON.parse(await ask([file, { type: 'text', text }]))[1].meal).toContain('מתוך הקובץ המצורף')
})

/** Requests as coaches write them. None of them is a menu. */
const wishes: [request: string, calories: number][] = [
  ['לא יותר מ-2 ביצים ביום ולא יותר מ-1 כוס אורז', 1795],
  ['לא יותר מ-2 ביצים', 1795],
  ['תוסיף 50 גרם אורז לצהריים', 1795],
  ['פחות פחמימות, יותר חלבון', 1791],
  ['פחות פחמימות', 1695],
  ['3 ביצים בבוקר, את השאר תבנה אתה', 1795],
  ['בבוקר הוא אוהב 3 ביצים ו-2 פרוסות לחם, בלי דגים', 1795],
  ['מקסימום 2 כפות טחינה ו-100 גרם לחם ביום', 1795],
  ['לפחות 200 גרם ירקות בצהריים ועוד 150 גרם בערב', 1795],
  ['בלי 30 גרם אבקת חלבון ובלי 2 פריכיות', 1795],
  ['רוצה 150 גרם עוף בצהריים ו-150 גרם דג בערב, את השאר תשלים', 1795],
  ['תחליף את 3 הביצים ב-200 גרם קוטג׳', 1795],
  ['במקום 200 גרם אורז תן לו 250 גרם בטטה', 1795],
  ['תפריט חיטוב, 1,500 קלוריות', 1500],
  ['2,000 קלוריות, 4 ארוחות, בלי לקטוז', 2000],
  ['תפריט עם 180 גרם חלבון ביום', 1875],
  ['1500 ביום מנוחה ו-2000 ביום אימון', 2000],
  ['בניית מסה לגבר 3 ארוחות ביום', 1795],
  ['דיאטה לאישה בת 40, עד 2 פירות ועד 3 פרוסות לחם', 1795],
  ['בלי לקטוז', 1795],
]

// Each wish is asked twice, without a present menu and with one. Many wishes name foods and
// amounts as a written menu would, but they may only steer the five usual meals. The expected
// calories follow the wish: raising protein from 160 to 180 g adds 20 × 4 = 80 kcal, hence 1875.
// With 1500 for rest days and 2000 for training days, 2000 counts.
test('no wish replaces the menu by the foods that it names, and its targets are sensible', async () => {
  const current = dropNonMeals(JSON.parse(await ask(buildMenuPrompt(asked)))).plan
  for (const [request, calories] of wishes)
    for (const question of [
      { ...asked, request },
      { ...asked, request, current },
    ]) {
      const answer = JSON.parse(await ask(buildMenuPrompt(question)))
      const { understood, plan } = readMenuAnswer(answer, question, foods)
      // The request stands on both sides, so that a failure shows which wish caused it.
      expect([request, understood.kind === 'menu', plan.length]).toEqual([request, false, 5])
      expect([request, understood.targets.calories]).toEqual([request, calories])
      // Measured against the targets understood from the wish, not against those in asked.
      expect([request, macroDeviations(plan, understood.targets)]).toEqual([request, []])
      expect(plan.every(({ meal }, i) => meal === current[i]!.meal)).toBe(true)
    }
})

test('a change keeps the present menu', async () => {
  const current = dropNonMeals(JSON.parse(await ask(buildMenuPrompt(asked)))).plan
  const question = { ...asked, request: 'תוסיף 50 גרם אורז לצהריים', current }
  const { understood, plan } = readMenuAnswer(
    JSON.parse(await ask(buildMenuPrompt(question))),
    question,
    foods,
  )
  expect(understood.kind).toBe('change')
  // Only the second meal, lunch, may grow. If it had 4 foods it must now have 5, as 5 - 1 = 4 - 0,
  // while the other meals keep their count.
  expect(plan.map(({ items }) => items.length - 1)).toEqual(
    current.map(({ items }, i) => items.length - (i === 1 ? 0 : 1)),
  )
  expect(plan[1]!.items.at(-1)).toMatchObject({ food: 'אורז', quantity: '50 גרם' })
})

test('a correction returns the same menu in other amounts, and a second request a valid menu', async () => {
  // The spoil makes the menu miss all four targets, so the correction has something to do for each
  // value.
  const { plan } = dropNonMeals(JSON.parse(await ask(buildMenuPrompt(asked), '', 'off')))
  const deviations = macroDeviations(plan, targets)
  expect(deviations).toHaveLength(4)
  const corrected = JSON.parse(await ask(correctionPrompt(plan, deviations, targets, asked.request)))
  expect(macroDeviations(betterCorrection(plan, corrected, targets)!, targets)).toEqual([])
  const names = (menu: typeof plan) => menu.map(({ items }) => items.map(({ food }) => food))
  expect(names(corrected)).toEqual(names(plan))
  // The prompt quotes an answer without JSON and the reason why it couldn't be used; the reply
  // must be a whole menu again.
  expect(
    dropNonMeals(JSON.parse(await ask(retryPrompt('אשמח לעזור!', 'אין בה מערך JSON')))).plan,
  ).toHaveLength(5)
})

const planRequest = (workouts: number) =>
  buildPlanPrompt({
    prompt: 'מסה',
    pickerLine: planPickerLine(workouts, 'chest'),
    exerciseList: buildExerciseList(exercises, 'מסה'),
  })

test.each([2, 5, 6])(
  'a plan says what was understood, and has %i days of allowed exercises with one superset',
  async (count) => {
    const [understood, ...days] = JSON.parse(await ask(planRequest(count)))
    expect(understood).toEqual({
      understood: 'plan',
      goal: 'mass',
      powerlifting: false,
      split: 'method',
      avoid: [],
    })
    const exercisesOf = (day: { exercises: { name: string; linked_next: boolean }[] }) => day.exercises
    const names = days.flatMap(exercisesOf).map(({ name }: { name: string }) => name)
    // As many different names as names: no exercise occurs twice in the plan, not even on
    // different days.
    expect([days.length, new Set(names).size]).toEqual([count, names.length])
    expect(names.filter((name: string) => !exercises.some((known) => known.name === name))).toEqual([])
    // An exercise with linked_next is tied to the one after it, so one flag in the whole plan
    // means one superset.
    expect(
      days.flatMap(exercisesOf).filter((exercise: { linked_next: boolean }) => exercise.linked_next),
    ).toHaveLength(1)
  },
)

test('a photo plan has the requested days, each with exercises for its muscles', async () => {
  // One exercise a line, with its muscles in brackets. The chest exercise fits neither day and
  // must be left out of both.
  const library =
    'מקבילים [חזה]\nלחיצת כתפיים [כתפיים/כתף קדמית]\nמתח [גב/רוחב גב]\nסקוואט [4 ראשי]\nפטישים [יד קדמית]'
  const system = `בנה תוכנית.\nיום 1=Pull (משיכה) · יום 2=רגליים\nחזרות 6-12\n${library}`
  const days = JSON.parse(await ask('בנה את התוכנית לפי החוקים. החזר אך ורק JSON.', system))
  const names = ({ exercises }: { exercises: { name: string }[] }) => [
    ...new Set(exercises.map(({ name }) => name)),
  ]
  expect(days.map(names)).toEqual([['מתח', 'לחיצת כתפיים', 'פטישים'], ['סקוואט']])
  expect(days[0].exercises[0].sets[0]).toMatchObject({ reps_min: 6, reps_max: 12, set_type: 'warm_up' })
})

test('damaged answers are read as far as possible', async () => {
  const meals = async (spoil: Spoil) => {
    try {
      // isCut is false for each way, even for cut, so the parser has to cope with the text alone.
      return dropNonMeals(
        parseAiJson({ text: await ask(buildMenuPrompt(asked), '', spoil), isCut: false }, 'תפריט').list,
      ).plan.length
    } catch (error) {
      return (error as Error).message
    }
  }
  const unreadable = 'התשובה מה-AI לא תקינה'
  // A cut answer loses one of the five meals and keeps the rest. Broken and empty ones end in an
  // error instead of a partial menu.
  const ways = {
    wrapped: 5,
    quotes: 5,
    cut: 4,
    sums: 5,
    off: 5,
    broken: unreadable,
    empty: unreadable,
  } as const
  for (const [spoil, read] of Object.entries(ways))
    expect([spoil, await meals(spoil as Spoil)]).toEqual([spoil, read])
  expect(await meals('refused')).toBe('ה-AI לא החזיר תפריט בפורמט צפוי')
  expect(await ask(planRequest(3), '', 'unknown')).toContain('דמיוני')
})

/**
 * The first line is what foodChat is recognised by. The food lines start at the margin because its
 * pattern matches from the start of a line; spaces in front would become part of the food's name.
 */
const chat = (left: string) => `אתה דיאטן ספורט מקצועי של אפליקציית כושר. ענה תמיד בעברית בלבד.
${left}
חזה עוף: 165קק"ל P31g C0g F3.6g
חזה הודו: 147קק"ל P30g C0g F2g
קוטג' 3%: 77קק"ל P11g C1.5g F3g
אורז מבושל: 129קק"ל P2.7g C27.5g F0.3g
מלפפון: 15קק"ל P0.6g C3.1g F0.1g`

test('the food chat suggests another meal each time, of the requested kind, within what is left', async () => {
  const system = chat('קלוריות: 420 קק"ל | חלבון: 45g | פחמימה: 40g | שומן: 9g')
  const messages = [{ role: 'user', content: 'בשרית. הפיזיותרפיסט אמר לאכול יותר' }]
  // Carbohydrates limit this meal: the usual 180 g of rice hold 49.5 g and only 40 g are left, so
  // all portions shrink by the same share.
  const first = await conversation(messages, system)
  // The first answer goes back as part of the conversation. Its 📋 line raises the count of earlier
  // suggestions to 1, which picks the second meat, turkey. Rice is the only food that fits its
  // place, so it stays.
  const second = await conversation(
    [...messages, { role: 'assistant', content: first }, { role: 'user', content: 'משהו אחר?' }],
    system,
  )
  expect([first, second].map((answer) => answer.split('\n')[0])).toEqual([
    '🍽️ **חזה עוף עם אורז מבושל**',
    '🍽️ **חזה הודו עם אורז מבושל**',
  ])
  const [calories, protein, carbs, fat] = /קלוריות (\d+)קק"ל \| חלבון (\d+)g \| פחמימה (\d+)g \| שומן (\d+)g/
    .exec(first)!
    .slice(1)
    .map(Number)
  expect([calories! <= 420, protein! <= 45, carbs! <= 40, fat! <= 9]).toEqual([true, true, true, true])
  expect(await ask('חלבית', system)).toContain("קוטג' 3%")
  // With fewer than 200 kcal left, only the main food is offered, as a snack.
  expect(await ask('בשרית', chat('קלוריות: 150 קק"ל | חלבון: 20g | פחמימה: 10g | שומן: 4g'))).toContain(
    'ארוחת ביניים',
  )
  // At 30 kcal or less no meal is suggested, and a negative remainder is treated the same way.
  expect(await ask('בשרית', chat('קלוריות: -80 קק"ל | חלבון: 0g | פחמימה: 0g | שומן: 0g'))).toContain(
    'הגעת ליעד',
  )
})

test('injury advice names the plan’s exercises that strain the injured part, and none without a plan', async () => {
  const system = 'אתה פיזיותרפיסט-ספורט. בהינתן פציעות של מתאמן …'
  const answer = await ask(
    'פציעות: כאב בברך ימין\nתרגילים בתוכנית: סקוואט קדמי, מתח (פול אפ, רחב), לחיצת חזה',
    system,
  )
  expect(answer).toMatch(/• סקוואט קדמי — .+\n.*\n• במקום סקוואט קדמי: .+\n⚠️ .+\n.*רופא/s)
  expect(answer).not.toMatch(/מתח|לחיצת חזה/)
  expect(await ask('פציעות: ברך\nתרגילים בתוכנית: לא הוגדרה תוכנית', system)).toMatch(/^⚠️/)
})

test('what the real service may refuse is refused', async () => {
  const photo = (data: string) => [
    { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data } },
    { type: 'text', text: 'חשב את הערכים התזונתיים של הארוחה בתמונה.' },
  ]
  const system = 'אתה דיאטן ספורט. נתח את תמונת הארוחה וחשב ערכים תזונתיים. (900 קק"ל, 80g חלבון)'
  expect(await ask(photo('/9j/4AAQ'), system)).toMatch(/סה"כ משוער: 600-700 קק"ל .*\n💡 .*כ-274 קק"ל/)
  // The request still declares image/jpeg, but the data doesn't begin with /9j/.
  expect(await ask(photo('iVBORw0K'), system)).toMatch(/^400 /)
  expect(await ask(' ')).toMatch(/^400 /)
  const greeting = { role: 'assistant', content: 'היי! 👋' }
  const asked = { role: 'user', content: 'היי' }
  // The first conversation starts with the assistant and the second ends with it; either is
  // refused.
  for (const turns of [
    [greeting, asked],
    [asked, greeting],
  ])
    expect(await conversation(turns)).toMatch(/^400 /)
})

test('a library gets what was requested, with values that its table allows', async () => {
  const exercises = JSON.parse(await ask(exercisesPrompt('3 תרגילי ישבן בכבל, חתירה עם משקולות')))
  // Reading must leave the rows unchanged, which shows that no value had to be dropped or
  // replaced.
  expect(exercisesFrom(exercises)).toEqual(exercises)
  expect(exercises.map((row: Record<string, string>) => [row.muscle_group, row.equipment])).toEqual([
    ...Array(3).fill(['ישבן', 'כבל']),
    ['גב', 'משקולות'],
  ])
  const added = JSON.parse(
    await ask([file, { type: 'text', text: foodsPrompt('4 סוגי קטניות\nחזה עוף צלוי') }]),
  )
  expect(foodsFrom(added)).toEqual(added)
  expect(added).toHaveLength(5)
  expect(added.at(-1)).toMatchObject({ name: 'חזה עוף צלוי', protein: 31, category: 'בשרי' })
})
