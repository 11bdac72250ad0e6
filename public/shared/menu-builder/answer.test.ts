/*
 * Tests `buildMenu` from request to finished menu, with the real food file but without a network.
 * A stub of `fetch` plays both the AI service and the database of signed documents. Each test
 * fills `answers` before it calls `build`, and each call to the AI takes the next one from the
 * front, while `asked` collects the prompts. The cases cover forbidden foods, declared
 * pregnancies, answers that are cut off or malformed, and the summary that the coach reads.
 */
import { readFileSync } from 'node:fs'
import { beforeAll, expect, test, vi } from 'vitest'
import { addDays, currentDay } from '../../../domain/calendar.ts'
import { HEALTH_QUESTIONS } from '../../../domain/health-declaration.ts'
import { wordOf } from '../../../domain/nutrition/avoided-list.ts'
import { fileFoods } from '../../../domain/nutrition/foods.ts'
import { type Meal, newItem } from '../../../domain/nutrition/menu.ts'
import { buildMenu } from './answer.ts'

/**
 * The path is relative to the working directory, so the tests have to run from the project's root.
 */
const foods = fileFoods(JSON.parse(readFileSync('public/data/food_all.json', 'utf8')))

const item = (food: string) => ({ ...newItem(), food, quantity: '100 גרם', calories: 100 })

interface Answer {
  text: string
  stop_reason: 'end_turn' | 'max_tokens'
}
/**
 * Answers that the AI will give, in order. The stub removes each one it hands out.
 */
let answers: Answer[] = []
const whole = (answer: unknown): Answer => ({ text: JSON.stringify(answer), stop_reason: 'end_turn' })

const asked: string[] = []
/** The trainee's health declaration. */
let signed: { answers: object; signed_at: string }[] = []

beforeAll(() => {
  vi.stubGlobal('fetch', async (url: string, { body }: { body: string }) => {
    // Requests for signed documents must not use up an answer of the AI.
    if (url.includes('signed_documents')) return Response.json(signed)
    asked.push(JSON.parse(body).messages[0].content)
    // With no answer left, the destructuring throws and the request fails. A test therefore has to
    // queue as many answers as `buildMenu` will ask for.
    const { text, stop_reason } = answers.shift()!
    return Response.json({ content: [{ text }], stop_reason })
  })
})

const build = (request: string, current: Meal[] = [], avoid: string[] = []) => {
  const asked = { request, current, avoid, targets: {}, weight: null, goal: '' }
  return buildMenu({ ...asked, about: '', files: [], wantVariants: true }, foods, () => {})
}

/**
 * Collects alternatives and the items of all options too, since a forbidden food could hide in any
 * of them.
 */
const namesIn = (plan: readonly Meal[]): string[] => {
  const items = plan.flatMap(({ items, variants = [] }) => [...items, ...variants.flatMap((o) => o.items)])
  return items.flatMap(({ food, alternatives = [] }) => [food, ...alternatives.map(({ name }) => name)])
}

// Each row holds the request, the entry expected in the list of avoided foods, three foods that
// must disappear, and one that may stay.
test.each([
  ['אלרגיה לאגוזים', 'אגוזים (אלרגיה)', ['שקדים', 'אגוזי מלך', 'חמאת בוטנים'], 'טחינה גולמית'],
  ['יש לו אלרגיה לבוטנים', 'בוטנים (אלרגיה)', ['חמאת בוטנים', 'בוטנים', 'במבה'], 'שקדים'],
  ['אלרגית לשומשום', 'שומשום (אלרגיה)', ['טחינה גולמית', 'חלווה', 'חומוס ביתי'], 'אבוקדו'],
  ['רגישות לחלב', 'חלב (רגישות)', ["קוטג' 5%", 'יוגורט יווני 0%', 'אבקת חלבון ויי'], 'משקה סויה'],
  ['אלרגי לביצים', 'ביצים (אלרגיה)', ['ביצה קשה', 'חלבון ביצה', 'שקשוקה'], 'יוגורט יווני 0%'],
  ['אלרגיה לדגים', 'דגים (אלרגיה)', ['טונה במים', 'סלמון בתנור', 'דג לבן'], 'חזה עוף צלוי'],
  ['אלרגי לסויה', 'סויה (אלרגיה)', ['טופו', 'משקה סויה', 'רוטב סויה'], 'עדשים מבושלות'],
  ['חולת צליאק', 'גלוטן (צליאק)', ['לחם מלא', 'פסטה מבושלת', 'שיבולת שועל'], 'אורז לבן מבושל'],
  ['היא בהיריון', 'דג נא (היריון)', ['סושי דג', 'סלמון מעושן', 'סשימי טונה'], 'סלמון בתנור'],
])('%s: no menu has any, whatever the AI names and leaves in', async (request, entry, bad, good) => {
  const [first = '', second = '', third = ''] = bad
  const alternatives = bad.map((name) => ({ food_id: 1, name }))
  const meals: Meal[] = [
    {
      meal: 'ארוחת בוקר',
      items: [{ ...item(good), alternatives }, item(first)],
      variants: [
        { label: 'אופציה 2', items: [item(good), item(second)] },
        { label: 'אופציה 3', items: [item(good)] },
      ],
    },
    { meal: 'ביניים', items: [item(third)] },
  ]
  // The forbidden foods are also offered as options of every meal, besides being items,
  // alternatives and parts of a variant.
  const lists = { protein_options: bad, carbs_options: bad, fat_options: bad }
  const answer = (understood: object) => whole([understood, ...meals.map((meal) => ({ ...meal, ...lists }))])
  // Five ways to learn of the same ban: from the AI alone, from the request alone, from both with
  // the AI giving just the bare word, from the request and a bare word listed before, and from the
  // earlier list alone.
  const tries = [
    [{ understood: 'wish', avoid: [entry] }, 'מסה', [], []],
    [{ understood: 'wish' }, request, [], []],
    [{ understood: 'change', avoid: [wordOf(entry)] }, request, meals, []],
    [{ understood: 'change', avoid: [] }, request, meals, [wordOf(entry)]],
    [{ understood: 'change', avoid: [] }, 'תוסיף אורז', meals, [entry]],
  ] as const
  for (const [understood, text, current, before] of tries) {
    answers = [answer(understood)]
    const { plan, avoid, warnings } = await build(text, [...current], [...before])
    const names = namesIn(plan)
    expect(bad.filter((name) => names.includes(name))).toEqual([])
    // The second meal loses its only item but stays in the plan as an empty meal, which the
    // warning below names.
    expect(plan.map(({ meal, items }) => [meal, items.length])).toEqual([
      ['ארוחת בוקר', 1],
      ['ביניים', 0],
    ])
    // The option with the removed food has gone as a whole.
    expect(plan[0]!.variants?.map(({ label }) => label)).toEqual(['אופציה 3'])
    // Even where the AI or the earlier list has only the bare word, the result is one full entry
    // with its reason, and no duplicate.
    expect(avoid).toEqual([entry])
    expect(warnings).toContain('⚠️ ארוחות ריקות: ביניים')
  }
})

test('a menu keeps what harms nobody, and foods that the coach has written. Both are named', async () => {
  const meals = [{ meal: 'בוקר', items: [item('ביצה קשה'), item('שקדים')], fat_options: ['קשיו', 'אבוקדו'] }]
  // Almonds stay in all three cases: twice the entry names no allergy, and once the coach wrote
  // the almonds into the menu.
  const tries = [
    ['wish', 'לא אוהב אגוזים', ['אגוזים'], []],
    ['change', 'תוסיף ביצה', [], ['אגוזים']],
    ['menu', 'בוקר: 3 ביצים קשות, 10 גרם שקדים', [], ['אגוזים (אלרגיה)']],
  ] as const
  for (const [understood, request, named, before] of tries) {
    answers = [whole([{ understood, avoid: named }, ...meals])]
    const { plan, warnings } = await build(request, [], [...before])
    // Cashews were only offered as an option, so they are dropped, while the avocado beside them
    // remains.
    expect(namesIn(plan)).toEqual(['ביצה קשה', 'שקדים', 'אבוקדו'])
    expect(warnings).toEqual(['⚠️ יש בתפריט: שקדים (בוקר)'])
  }
  // The same request forbids them, also if it is sent again.
  answers = [whole([{ understood: 'menu' }, ...meals])]
  const again = await build('אלרגי לאגוזים. בוקר: 3 ביצים, 10 גרם שקדים', [], ['אגוזים (אלרגיה)'])
  expect(namesIn(again.plan)).toEqual(['ביצה קשה'])
})

// The two rows lie on either side of the limit: after 270 days the declaration still removes raw
// fish, after 280 days it no longer does.
test.each([
  ['270 days ago', 270, ['דג נא (היריון)'], ['אורז לבן מבושל']],
  ['280 days ago', 280, [], ['אורז לבן מבושל', 'סושי דג']],
])(
  'a pregnancy that was declared %s counts as if the request named it, or no longer',
  async (...declared) => {
    const [, days, avoid, foods] = declared
    signed = [
      { answers: { [HEALTH_QUESTIONS[7]]: 'כן' }, signed_at: `${addDays(currentDay(), -days)}T12:00` },
    ]
    for (const understood of ['wish', 'menu']) {
      answers = [whole([{ understood }, { meal: 'ערב', items: ['אורז לבן מבושל', 'סושי דג'].map(item) }])]
      const built = await build('ערב: אורז וסושי דג')
      expect([built.avoid, namesIn(built.plan)]).toEqual([avoid, foods])
    }
    // The stub reads this shared variable, so a declaration left here would affect the tests that
    // follow.
    signed = []
  },
)

test('wherever an answer is cut off, a changed menu loses nothing, and nobody is told that it is complete', async () => {
  // The quotation mark in the second meal's name is deliberate: JSON has to escape it, and the
  // second text below contains it unescaped, as an AI might write it.
  const current: Meal[] = ['ארוחת בוקר', 'פיתה 15 ס"מ', 'ארוחת ערב'].map((meal, i) => ({
    meal,
    items: [item(foods[i]!.name), item(foods[i + 9]!.name)],
  }))
  const shake = { meal: 'שייק', items: [item('בננה')] }
  const answered = [{ understood: 'change', avoid: [] }, current[0], shake, ...current.slice(1)]
  for (const text of [JSON.stringify(answered), JSON.stringify(answered).replace('ס\\"מ', 'ס"מ')])
    for (let end = 10; end < text.length; end += 10) {
      // Some services don't say that they have stopped early.
      const stop_reason = end % 20 ? 'max_tokens' : 'end_turn'
      // The second answer lacks the evening meal, so a retry alone can't bring that meal back. It
      // has to come from the current menu.
      answers = [{ text: text.slice(0, end), stop_reason }, whole(current.slice(0, 2))]
      // A rejection becomes a value, because both outcomes are allowed, depending on where the
      // text ends.
      const built = await build('תוסיף בננה', current).catch((error: Error) => error)
      if (built instanceof Error) {
        // Refunded: not even the first meal is whole.
        expect(text.slice(0, end)).not.toContain(shake.meal)
        continue
      }
      // Order and additional meals don't matter here. What counts is that no meal of the current
      // menu is missing.
      expect(built.plan.map(({ meal }) => meal)).toEqual(
        expect.arrayContaining(current.map(({ meal }) => meal)),
      )
      expect([built.isOff, built.summary]).toEqual([true, expect.stringContaining('נקטעה')])
      expect(built.summary).not.toContain('✓')
    }
})

// With 1,400 the average is (1800 + 1400) / 2 = 1600, close enough to 1,500 to go unmentioned.
// With 1,700 it is 1750, and the summary names the deviation.
test.each([
  [1400, /אופציה אחת$/],
  [1700, /אופציה אחת · סטיית מאקרו נותרה — שים לב: קלוריות 1750\/1500$/],
])(
  'the message names what the average of the options misses: 1,800 and %i of 1,500 calories',
  async (...row) => {
    const [calories, summary] = row
    const of = (calories: number) => [{ ...item('תבשיל של סבתא'), calories }]
    const meal = { meal: 'ערב', items: of(1800), variants: [{ label: '', items: of(calories) }] }
    // The correction repeats the same meal, so the deviation is still there when the summary is
    // written.
    answers = [whole([{ understood: 'wish', targets: { calories: 1500 } }, meal]), whole([meal])]
    const built = await build('1,500 קלוריות')
    expect([built.summary, built.isOff]).toEqual([expect.stringMatching(summary), calories === 1700])
    expect(answers).toEqual([]) // the AI was asked for a correction
  },
)

test('the second try says what was wrong with the first, and keeps what the first had understood', async () => {
  const current: Meal[] = [{ meal: 'בוקר', items: [item('ביצה קשה')] }]
  // The start of the answer is intact. The comma missing after the meal's name makes the whole
  // text invalid as JSON.
  const said = '{"understood":"change","targets":{},"avoid":["דגים"],"meals":['
  answers = [
    { text: `${said}{"meal":"ערב" "items":[{"food":"אורז"}]}]}`, stop_reason: 'end_turn' },
    whole([...current, { meal: 'ערב', items: [item('אורז לבן מבושל')] }]),
  ]
  const { understood, plan } = await build('תוסיף אורז בערב', current)
  // The last prompt has to quote the parser's own message, whose wording comes from the JavaScript
  // engine.
  expect(asked.at(-1)).toMatch(/מה לא היה תקין בתשובה: \S.*JSON at position \d+/)
  expect([understood.kind, understood.avoid, plan.length]).toEqual(['change', ['דגים'], 2])
})
