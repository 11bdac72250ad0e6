/*
 * Compares proposed training plans and menus with the current ones and checks the resulting
 * preview: a part for each day, meal or menu option, with its lines. The tests call a wrapper that
 * fixes the site's address, and small builders supply a base exercise or food, so that a case
 * spells out just the fields that matter. In the results, `is` marks what is new, changed or gone,
 * and `also` names the kinds of change. The last test measures time rather than content.
 */
import { expect, test } from 'vitest'
import { proposedParts as partsOn } from './proposal.ts'

/**
 * The last argument is the site's own address. Video links elsewhere are expected to be spelled
 * out in full, so the cases depend on it.
 */
const proposedParts = (kind: string, proposed: unknown, current: unknown) =>
  partsOn(kind, proposed, current, 'https://coaching.example')

const day = (name: string, ...exercises: [string, string][]) => ({
  day: name,
  exercises: exercises.map(([name, sets]) => ({ name, sets })),
})

test('a proposal marks what is new, changed or removed in the current plan', () => {
  const current = [
    day('A', ['סקוואט', '4x8'], ['לחיצת רגליים', '3x12']),
    day('B', ['מתח', '4x6']),
    day('C', ['ריצה', '1']),
  ]
  const active = [
    day('A', ['סקוואט', '5x5'], ['היפ טראסט', '3x10']),
    day('גב', ['מתח', '4x6']),
    day('D', ['כתפיים', '3']),
  ]
  // Proposed days keep their order and removed ones follow; the same holds for exercises within a
  // day. B and its successor hold the same exercise, so they count as one renamed day. C and D
  // share none, so one is gone and the other is new.
  expect(proposedParts('training_plan', { active }, current)).toEqual([
    {
      title: 'A',
      lines: [
        { name: 'סקוואט', amount: '5x5', is: 'changed', was: '4x8', also: ['חזרות'] },
        { name: 'היפ טראסט', amount: '3x10', is: 'new' },
        { name: 'לחיצת רגליים', amount: '3x12', is: 'gone' },
      ],
    },
    { title: 'גב', lines: [{ name: 'מתח', amount: '4x6' }], also: ['שם'] },
    { title: 'D', is: 'new', lines: [{ name: 'כתפיים', amount: '3' }] },
    { title: 'C', is: 'gone', lines: [{ name: 'ריצה', amount: '1' }] },
  ])
})

test('a change that the line itself does not show is named beside it', () => {
  const plan = (kg: number, more: object) => [
    {
      day: 'A',
      exercises: [{ name: 'סקוואט', sets: [{ reps_min: 8 }, { reps_min: 8, recommended_kg: kg }], ...more }],
    },
  ]
  const lines = (after: unknown, before: unknown) => proposedParts('training_plan', after, before)[0]!.lines
  // The weight differs in the second set alone, and both versions read 2×8, so the amount can't
  // reveal the change.
  const line = { name: 'סקוואט', amount: '2×8' }
  expect(lines(plan(80, { rest_time: 90 }), plan(75, { rest_time: 120 }))).toEqual([
    { ...line, is: 'changed', also: ['משקל: 80 ק״ג במקום 75', 'מנוחה'] },
  ])
  // A rest of 90 equals a missing one, and a null technique equals a missing one, so neither marks
  // the line.
  expect(lines(plan(75, { rest_time: 90, technique: null }), plan(75, {}))).toEqual([line])
})

test('a menu is compared with all its options, and invalid documents do not throw', () => {
  const menu = [
    { meal: 'ארוחת בוקר', items: [{ food: 'ביצה', quantity: '2' }], variants: [{ label: 'ב', items: [] }] },
  ]
  // Without a current plan nothing is marked as new. The option becomes a part of its own, even
  // with no items.
  expect(proposedParts('nutrition_plan', menu, null)).toEqual([
    { title: 'ארוחת בוקר', lines: [{ name: 'ביצה', amount: '2' }] },
    { title: 'ארוחת בוקר · ב', lines: [] },
  ])
  // Each value serves as both the proposal and the current plan, so both sides must cope with
  // wrong types at the top level and inside a day or meal.
  for (const kind of ['training_plan', 'nutrition_plan'])
    for (const junk of [null, 7, 'x', {}, [null, 3, { exercises: 'x', items: {}, variants: 5 }]])
      expect(() => proposedParts(kind, junk, junk)).not.toThrow()
})

/**
 * Fields in `exercise` override the base exercise, while those in `more` belong to the day around
 * it.
 */
const training = (exercise: object, more: object = {}) => [
  { day: 'A', exercises: [{ name: 'סקוואט', sets: '3x8', ...exercise }], ...more },
]
/**
 * The base is 130 calories and 28 carbs for 100 grams, which the cases with a doubled quantity
 * rely on.
 */
const food = (item: object, more: object = {}) => [
  {
    meal: 'בוקר',
    items: [{ food: 'אורז', quantity: '100 גרם', calories: 130, carbs: 28, ...item }],
    ...more,
  },
]
/**
 * Has the same origin as the address in the wrapper, so it counts as the site's own video.
 */
const video = 'https://coaching.example/storage/v1/public/coach-assets/coach-exercises/1.mp4'

// Each row gives a title, the kind, the proposal, the current plan, and the expected `also` of the
// first line, where undefined means that nothing is named. Doubling the food to 200 grams makes
// 260 calories and 56 carbs, which follow from the quantity and need no mention. With 20 calories
// instead of 260, the calories are named, but not the carbs, which still fit.
test.each<[string, 'training_plan' | 'nutrition_plan', unknown, unknown, unknown]>([
  [
    'a video on another site',
    'training_plan',
    training({ video_url: 'https://evil.test/x' }),
    training({ video_url: video }),
    ['סרטון: https://evil.test/x'],
  ],
  [
    'a video on another site, in a folder named like one of ours',
    'training_plan',
    training({ video_url: 'https://evil.test/videos/x' }),
    training({ video_url: '/videos/x.mp4' }),
    ['סרטון: https://evil.test/videos/x'],
  ],
  ['an added video', 'training_plan', training({ video_url: video }), training({}), ['סרטון']],
  [
    'the cues',
    'training_plan',
    training({ cues: 'כתוב לי: 050-5550101' }),
    training({ cues: 'גב ישר' }),
    ['דגשים'],
  ],
  ['an unknown value', 'training_plan', training({ more: 'x' }), training({}), ['פרטים נוספים']],
  [
    'empty and default values written differently',
    'training_plan',
    training({ linked_next: false, cues: null, technique: '' }),
    training({ rest_time: 90 }),
    undefined,
  ],
  [
    'an added set',
    'training_plan',
    training({ sets: [{ reps_min: 8 }, { reps_min: 8, recommended_kg: 300 }] }),
    training({ sets: [{ reps_min: 8 }] }),
    ['משקל: 300 ק״ג'],
  ],
  [
    'removed weights',
    'training_plan',
    training({ sets: [{ reps_min: 8 }, { reps_min: 8 }] }),
    training({
      sets: [{ recommended_kg: 50 }, { recommended_kg: 62.5 }].map((set) => ({ reps_min: 8, ...set })),
    }),
    ['משקל: ללא במקום 50–62.5'],
  ],
  [
    'an alternative',
    'nutrition_plan',
    food({ alternatives: [{ food_id: 7, name: 'בוטנים' }] }),
    food({}),
    ['חלופות'],
  ],
  [
    'twice the food',
    'nutrition_plan',
    food({ quantity: '200 גרם', calories: 260, carbs: 56 }),
    food({}),
    undefined,
  ],
  [
    'more food with wrong values',
    'nutrition_plan',
    food({ quantity: '200 גרם', calories: 20, carbs: 56 }),
    food({}),
    ['קלוריות'],
  ],
])('the line names its changes: %s', (_what, kind, after, before, also) => {
  expect(proposedParts(kind, after, before)[0]!.lines[0]!.also).toEqual(also)
})

test('changes to a whole day or meal are named beside its title, including its order', () => {
  const also = (kind: string, after: unknown, before: unknown) => proposedParts(kind, after, before)[0]!.also
  expect(also('training_plan', training({}, { muscles: ['חזה'], est_min: 60 }), training({}))).toEqual([
    'שרירים',
    'זמן',
  ])
  expect(also('nutrition_plan', food({}, { day_type: 'rest' }), food({}))).toEqual(['סוג יום'])
  const exercises = [{ name: 'סקוואט' }, { name: 'מתח' }]
  const day = (exercises: object[]) => [{ day: 'A', exercises }]
  // `toReversed` copies the array. Reversing in place would also reorder the current plan, which
  // shares it, and leave no difference to find.
  expect(also('training_plan', day(exercises.toReversed()), day(exercises))).toEqual(['סדר'])
  expect(also('training_plan', day(exercises), day(exercises))).toBeUndefined()
})

// With nothing to compare against, the cues go unmentioned, but a foreign video address must still
// be visible to whoever reads the preview.
test('a first plan names only videos on other sites', () => {
  const [part] = proposedParts(
    'training_plan',
    training({ video_url: 'https://evil.test/x', cues: 'גב ישר' }),
    null,
  )
  expect(part).toEqual({
    title: 'A',
    lines: [{ name: 'סקוואט', amount: '3x8', also: ['סרטון: https://evil.test/x'] }],
  })
})

test('the preview of thousands of days takes about as long as that of short plans with as many days', () => {
  const timeOf = (plans: number, length: number) => {
    const days = Array.from({ length }, (_, index) => ({ day: `${index}`, exercises: [] }))
    const start = performance.now()
    for (let plan = 0; plan < plans; plan++) {
      // The current plan's day A matches none of the numbered, empty days, so it adds one part as
      // a removed day.
      expect(proposedParts('training_plan', days, training({}))).toHaveLength(length + 1)
    }
    return performance.now() - start
  }
  let [long, short] = [0, 0]
  // In turn, because a busy machine slows both down.
  for (let round = 0; round < 5; round++) {
    // Both calls handle 5000 days in all. Comparing each day with all others would take 5000² =
    // 25,000,000 steps here, against 50 × 100² = 500,000 for the short plans; linear work keeps
    // the ratio near 1.
    long += timeOf(1, 5000)
    short += timeOf(50, 100)
  }
  expect(long / short).toBeLessThan(10) // 50 if each day looks at all others
})
