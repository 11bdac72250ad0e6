import { beforeEach, expect, test, vi } from 'vitest'
import { type Day, openDays } from '../../../domain/training/plan.ts'
import { withCurrentWeights, withFittingWeights } from './copied-weights.ts'
import type { EditedPlan } from './plan.ts'

/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses must be created in
 * `vi.hoisted` to exist by then.
 */
const { asked, told, answers } = vi.hoisted(() => ({
  asked: [] as string[],
  told: [] as string[],
  answers: { keepsWeights: false },
}))
vi.mock('../../ui/ask.ts', () => ({
  ask: async (text: string) => {
    asked.push(text)
    return answers.keepsWeights
  },
  tell: async (text: string) => told.push(text),
}))

beforeEach(() => {
  // Setting the length empties the same arrays that the mocked functions write to.
  asked.length = told.length = 0
})

/**
 * Each pair becomes one exercise with a single working set, which is why `kilosIn` reads just the
 * first set.
 */
const day = (...kilos: [name: string, kilos: number][]) =>
  openDays([
    {
      day: 'א',
      exercises: kilos.map(([name, recommended_kg]) => ({
        name,
        sets: [{ set_type: 'working', reps_min: 8, reps_max: 12, recommended_kg }],
      })),
    },
  ])
const kilosIn = (days: readonly Day[]) =>
  days.flatMap(({ exercises }) => exercises.map(({ sets }) => sets[0]!.recommended_kg))

/** A trainee who has lifted a weight in the bench press, and done pull-ups without one. */
const exercises = [
  { name: 'לחיצת חזה', sets: [{ weight: '45', reps: '10' }] },
  { name: 'מתח', sets: [{ weight: '', reps: '6' }] },
]
const planWith = (workouts: object): EditedPlan =>
  ({ page: { trainee: { email: 'b', workouts: async () => workouts } } }) as unknown as EditedPlan
const known = planWith({ data: [{ exercises, created_at: '2026-03-08T17:00:00Z' }], error: null })

// The columns are the title, the coach's answer, the copied days, the expected weights and the
// number of questions. The bench press loses its 105 because the trainee has lifted 45. Pull-ups
// were done without a weight, so their 20 is left to ask about: "no" gives 0, "yes" keeps 20. With
// 0 there, nothing is left to ask.
test.each([
  ['asks about exercises without own weights', false, day(['לחיצת חזה', 105], ['מתח', 20]), [0, 0], 1],
  ['keeps those weights on request', true, day(['לחיצת חזה', 105], ['מתח', 20]), [0, 20], 1],
  ['asks nothing if all weights are known', true, day(['לחיצת חזה', 105], ['מתח', 0]), [0, 0], 0],
])('a plan for another trainee %s', async (_what, keepsWeights, days, kilos, questions) => {
  answers.keepsWeights = keepsWeights
  expect(kilosIn(await withFittingWeights(known, days))).toEqual(kilos)
  expect(asked).toHaveLength(questions)
})

test('without the trainee’s workouts no weight is copied, and the coach is told', async () => {
  const failed = planWith({ data: null, error: { message: 'אין חיבור' } })
  expect(kilosIn(await withFittingWeights(failed, day(['לחיצת חזה', 105])))).toEqual([0])
  expect(told).toHaveLength(1)
})

// The only workout is from 8 March. A block archived on 9 March has none after it and returns
// whole. For one archived on 1 January that workout counts, so the bench press drops to 0, while
// the squat, absent from it, keeps 140.
test('an archived plan brings back its weights without a question only if the trainee hasn’t trained since', async () => {
  answers.keepsWeights = false
  const restored = async (archived_at: string) => {
    const block = { label: 'בלוק 1', days: day(['לחיצת חזה', 105], ['סקוואט', 140]), archived_at }
    return kilosIn(openDays((await withCurrentWeights(known, block)).days))
  }
  expect(await restored('2026-03-09T08:00:00Z')).toEqual([105, 140])
  expect(asked).toEqual([])
  expect(await restored('2026-01-01T08:00:00Z')).toEqual([0, 140])
  expect(asked).toHaveLength(1)
})
