import { expect, test } from 'vitest'
import { deloadState } from './cycle-weeks.ts'
import { computeOverloadTip } from './progression.ts'
import { startSession, suggestAgain, swapExercise, type TrainedBefore } from './workout-session.ts'

/** "60×8 80×5" as logged sets. */
const sets = (text: string) =>
  text.split(' ').map((set) => {
    const [weight, reps] = set.split('×')
    return { weight, reps, completed: true, set_type: 'working' }
  })
const log = (day_name: string, exercises: Record<string, string>) => ({
  day_name,
  exercises: Object.entries(exercises).map(([name, text]) => ({ name, sets: sets(text) })),
})
const planned = (types: string, kg = 0) =>
  [...types].map((type) => ({
    set_type: { u: 'warmup', w: 'working', f: 'failure', t: 'timed' }[type]!,
    reps_min: 8,
    reps_max: 12,
    recommended_kg: kg,
  }))
const day = (exercises: Record<string, ReturnType<typeof planned>>) => ({
  day: 'רגליים',
  exercises: Object.entries(exercises).map(([name, sets]) => ({ name, sets })),
})
const squat = (types: string, before: TrainedBefore, kg = 0) =>
  startSession(day({ סקוואט: planned(types, kg) }), before).exercises[0]!
/** The last values of each set, then the suggested range in kg: "100×5 101-102". An end of 0 means no range. */
const suggested = ({ sets }: ReturnType<typeof squat>) =>
  sets.map((set) => `${set.prev_weight}×${set.prev_reps} ${set.suggested_kg}-${set.suggested_high}`)

test.each([
  ['f', '100×5', ['100×5 101-102']],
  ['f', '60×5', ['60×5 60.5-61']],
  ['f', '17.5×5', ['17.5×5 17.5-18']],
  ['f', '75×5', ['75×5 76-76.5']],
  ['w', '100×5', ['100×5 50-0']],
  // Sets added since the last workout use the values of its last set.
  ['wwff', '80×8 90×6 100×5', ['80×8 50-0', '90×6 50-0', '100×5 101-102', '100×5 101-102']],
  ['wf', '0×8 ×', ['0×8 50-0', '0×0 50-0']],
])('a day with the set types %s, after a workout with %s, suggests %j', (types, last, result) => {
  const before = {
    logs: [log('גב', { סקוואט: '200×1' }), log('רגליים', { סקוואט: last }), log('רגליים', {})],
  }
  expect(suggested(squat(types, before, 50))).toEqual(result)
})

test('with the goal "mass", suggestions use the heaviest workout’s weights and the last workout’s repetitions', () => {
  const logs = ['80×8', '90×6', '90×5', '85×5'].map((text) => log('רגליים', { סקוואט: text }))
  expect(suggested(squat('f', { logs, goal: 'mass' }))).toEqual(['90×8 91-92'])
  expect(suggested(squat('f', { logs, goal: 'cut' }))).toEqual(['80×8 81-81.5'])
})

test('a workout whose sets were only ticked off doesn’t hide the numbers of the one before', () => {
  const logs = ['× ×', '80×8', '90×6'].map((text) => log('רגליים', { סקוואט: text }))
  expect(suggested(squat('f', { logs }))).toEqual(['80×8 81-81.5'])
  expect(suggested(squat('f', { logs, goal: 'mass' }))).toEqual(['90×8 91-92'])
})

test.each([
  [0, 47.5, 3],
  [7, 53, 6],
  [14, 56.5, 6],
  [21, 59.5, 6],
  [28, 62.5, 6],
])('%i days into a deload from 62.5 kg the weight is %d, in %i sets', (days, kilos, count) => {
  const today = new Date(Date.UTC(2026, 2, 20 + days)).toISOString().slice(0, 10)
  const deload = deloadState({ start_date: '2026-03-20', anchor: { סקוואט: 62.5 } }, today)
  const logs = [log('רגליים', { ' סקוואט ': '50×12', מתח: '10×8' })]
  const session = startSession(day({ ' סקוואט ': planned('uwwwff'), מתח: planned('wwwwwf') }), {
    logs,
    deload,
  })
  const [lighter, other] = session.exercises
  expect(lighter!.sets).toHaveLength(count)
  expect(lighter!.sets.map((set) => [set.prev_weight, set.is_progression])).toEqual(
    lighter!.sets.map(() => [kilos, false]),
  )
  // The tip still uses the full weights from the history.
  expect(lighter!.overloadTip?.text).toContain('50 ק״ג')
  // Exercises without a deload weight keep their own weight, but also get fewer sets.
  expect(other!.sets).toHaveLength(days ? 6 : 2)
  expect(other!.sets[0]).toMatchObject({ prev_weight: 10, completed: false, weight: '', reps: '' })
})

test.each([
  [[39.5], [12], 'נסה להגיע ל-42 ק״ג'],
  [[40], [12], 'נסה להגיע ל-41 ק״ג'],
  [[50], [13], 'נסה להגיע ל-51.5 ק״ג'],
  [[19], [12], 'נסה להגיע ל-20 ק״ג'],
  [[60, 100, 100], [15, 12, 6], 'הגעת ליעד בטופ סט (100 ק״ג × 12) — נסה להגיע ל-102.5 ק״ג'],
  [[60], [6], 'בטופ סט (60 ק״ג) עוד לא בטווח — שמור משקל והתמקד בטכניקה עד 8 חזרות'],
  [[60], [9], 'אותו משקל בטופ סט (60 ק״ג) — שאף להגיע ל-12 חזרות'],
  [[0], [9], undefined],
  [[60], [], undefined],
])('after %j kg for %j repetitions the tip says %s', (weights, reps, text) => {
  const tip = computeOverloadTip(planned('w'), reps, weights)
  if (text) expect(tip?.text).toContain(text)
  else expect(tip).toBeNull()
})

test('a swapped exercise keeps typed values and gets its own suggestions', () => {
  const before = { logs: [log('רגליים', { סקוואט: '100×12', האק: '70×8' })] }
  const old = squat('wf', before, 90)
  const typed = { ...old, sets: old.sets.map((set) => ({ ...set, weight: '60', completed: true })) }
  const hack = swapExercise(typed, { id: 24, name: 'האק' }, 'רגליים', before)
  expect(hack).toMatchObject({ name: 'האק', demo_ex_id: 24, video_url: '', overloadTip: { tone: 'cold' } })
  expect(suggested(hack)).toEqual(['70×8 0-0', '70×8 70.5-71.5'])
  expect(hack.sets[1]).toMatchObject({ weight: '60', completed: true, reps_max: 12, set_type: 'failure' })

  const unknown = swapExercise(typed, { id: 14, name: 'לחיצת רגליים' }, 'רגליים', before)
  expect(suggested(unknown)).toEqual(['0×0 0-0', '0×0 0-0'])
  expect(unknown.overloadTip).toBeNull()
})

test('a workout started before the history had loaded gets its suggestions later, and keeps what was typed', () => {
  const early = startSession(day({ סקוואט: planned('wf', 90) }), { logs: [], isIncomplete: true })
  const [exercise] = early.exercises
  const ticked = exercise!.sets.map((set) => ({ ...set, weight: '60', completed: true }))
  const begun = { ...early, exercises: [{ ...exercise!, sets: ticked }] }
  const before = { logs: [log('רגליים', { סקוואט: '100×12' })] }
  const complete = suggestAgain(begun, before)
  expect(suggested(complete.exercises[0]!)).toEqual(['100×12 90-0', '100×12 101-102'])
  expect(complete.exercises[0]!.sets[1]).toMatchObject({ weight: '60', completed: true })
  expect(suggestAgain(complete, { logs: [] })).toEqual(complete)
})

test('a session is complete even when the stored day lacks values', () => {
  const session = startSession(
    {
      exercises: [
        { name: 'פלאנק', sets: planned('t') },
        { name: 'מתח', sets: '3x8', rest_time: 0 },
      ],
    },
    { logs: [] },
    5,
  )
  expect(session).toMatchObject({ dayName: '', estMin: 0, startTime: 5, restRemaining: 0 })
  expect(
    session.exercises.map(({ restTime, sets }) => [restTime, sets.length, sets[0]!.work_seconds]),
  ).toEqual([
    [90, 1, 60],
    [90, 3, 0],
  ])
})
