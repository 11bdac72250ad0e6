/*
 * Feeds values of wrong types to the readers of stored JSON and checks that what they return can
 * be rendered. The fixtures put the same trap object into fields at different depths of plans,
 * menus, workouts and offers. The last test turns the leaves of each result into text, which
 * throws if a trap got through.
 */
import { expect, test } from 'vitest'
import { compoundsOf } from './cycle.ts'
import { numberOf, textOf } from './json.ts'
import { readDayTargets, stripNonMeals } from './nutrition/menu.ts'
import { readMenuArchive } from './nutrition/menu-archive.ts'
import { readPrices } from './prices.ts'
import { readSalePlans } from './sale-plans.ts'
import { readExercises } from './training/logged-set.ts'
import { openDays, readPlan } from './training/plan.ts'

/** Throws when it is rendered, added or compared. */
const trap = { toString: 1, valueOf: 1 }

test('an object is read as an empty text or 0, and a number may be stored as text', () => {
  // `[trap]` is a case of its own because turning a list into text also converts its items, and so
  // would throw.
  expect([trap, [trap], null, undefined, true].map(textOf)).toEqual(['', '', '', '', ''])
  expect([trap, [trap], null, 'x', Number.NaN, ' 7.5 ', 3].map(numberOf)).toEqual([0, 0, 0, 0, 0, 7.5, 3])
})

// Seven records get the unknown keys: a day, its exercise and its set, then a meal, its item, its
// variant and the variant's item. The plain text "red" must survive in all seven, while no list or
// object under an unknown key may.
test('lists and objects that nobody reads are dropped from plans and menus: the database refuses them', () => {
  const more = { tags: ['x'], source: { by: 'AI' }, colour: 'red' }
  const sets = [{ set_type: 'working', ...more }]
  const { active } = readPlan([{ ...more, exercises: [{ name: 'סקוואט', sets, ...more }] }])
  const items = [{ food: 'אורז', ...more }]
  const { plan } = stripNonMeals([{ ...more, items, variants: [{ items, ...more }] }])
  expect(JSON.stringify([active, plan]).match(/tags|source|red/g)).toEqual(Array(7).fill('red'))
})

/** Returns a record with a trap under each of these space-separated keys. */
const traps = (keys: string) => Object.fromEntries(keys.split(' ').map((key) => [key, trap]))

/**
 * The null stands for a list entry that isn't an object, which the readers must leave out or
 * survive.
 */
const sets = [traps('set_type reps reps_min reps_max recommended_kg work_seconds'), null]
const loggedSets = [traps('set_type reps weight completed'), null]
const exercise = traps(
  'name sets_reps notes rest_time technique description video_url demo_ex_id cues linked_next',
)
/**
 * Holds an exercise with sets, one without, and a bare number in place of an exercise.
 */
const day = { ...traps('day name est_min'), muscles: [trap], exercises: [{ ...exercise, sets }, exercise, 5] }
const item = {
  ...traps('food quantity calories protein carbs fat role _unit _qty'),
  alternatives: [traps('food_id name')],
}
const meal = {
  ...traps('meal meal_type day_type'),
  items: [item],
  variants: [{ label: trap, items: [item] }],
}

// The readers run while this table is built, so one that throws breaks the loading of the tests
// rather than a single row.
test.each<[string, unknown]>([
  ['a plan', readPlan({ active: [day, trap], archive: [{ ...traps('label archived_at'), days: [day] }] })],
  [
    'a plan with values in place of lists',
    readPlan({ active: [{ muscles: 5, exercises: trap }], archive: trap }),
  ],
  ['an opened day', openDays(readPlan([day]).active)],
  ['a workout', readExercises([{ name: trap, sets: loggedSets }, { sets: trap }])],
  ['a menu', stripNonMeals([meal, trap])],
  ['earlier menus', readMenuArchive([traps('label archived_at')])],
  ['calories of days', readDayTargets(traps('training rest'))],
  ['a cycle', compoundsOf([traps('name dose inj_per_week')])],
  [
    'offers',
    readSalePlans({ bit_link: trap, plan_3: traps('price desc gender'), extra_plans: [traps('months')] }),
  ],
  ['prices', readPrices({ 'ליווי חודשי': trap })],
])('%s with invalid values stored by another user can be rendered', (_what, read) => {
  // A trap must not be walked into like other objects: its own values are two harmless numbers,
  // and the test would pass. As a leaf it reaches the template string, which throws because
  // neither of its methods can be called.
  const draw = (value: unknown): unknown =>
    typeof value === 'object' && value !== null && value !== trap
      ? Object.values(value).map(draw)
      : `${value}`
  expect(() => draw(read)).not.toThrow()
})
