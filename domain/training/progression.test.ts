/*
 * Checks which weight a new workout suggests for each set, given the past workouts, the coach's
 * weight, the goal and a deload. Small helpers turn short texts into logs and plan days,
 * `startSession` combines them, and `suggested` prints the outcome as text again, so that a case
 * fits on one line. Logs are passed with the newest first. Some tests write them by hand. Others
 * get them from `changedSet` and `finishedWorkout`, so that one workout feeds the next. The last
 * tests cover tips, replaced exercises, a history that loads late and incomplete days.
 */
import { expect, test } from 'vitest'
import { addDays } from '../calendar.ts'
import { deloadState } from './cycle-weeks.ts'
import type { TrainedBefore } from './trained-before.ts'
import { finishedWorkout } from './workout-log.ts'
import {
  changedSet,
  type SessionExercise,
  startSession,
  suggestAgain,
  swapExercise,
} from './workout-session.ts'

const TYPES: Record<string, string> = { u: 'warmup', w: 'working', f: 'failure', t: 'timed' }

/** "u30×12 w80×8 f80×5" as logged sets. "w80×8@60": the coach recommended 60 kg. "w80×8~": in a deload. */
const sets = (text: string) =>
  text.split(' ').map((set) => {
    const [weight, reps, recommended_kg = 0] = set.slice(1).split(/[×@]/)
    const deload_pct = set.endsWith('~') ? 76 : 100
    return { weight, reps, recommended_kg, deload_pct, completed: true, set_type: TYPES[set[0]!]! }
  })
/**
 * An object is enough while each name is there once. The list of pairs is for a day that has the
 * same exercise twice, which object keys can't express.
 */
const log = (
  day_name: string,
  exercises: Record<string, string> | [name: string, sets: string][],
  date = '2026-03-01',
) => ({
  day_name,
  log_date: date,
  exercises: (Array.isArray(exercises) ? exercises : Object.entries(exercises)).map(([name, text]) => ({
    name,
    sets: sets(text),
  })),
})
/**
 * Each letter becomes one set of 8 to 12 repetitions, the range on which most expected weights
 * below depend. 0 kg means that the coach recommends nothing.
 */
const planned = (types: string, kg = 0) =>
  [...types].map((type) => ({ set_type: TYPES[type]!, reps_min: 8, reps_max: 12, recommended_kg: kg }))
/**
 * The title is the one that the logs of the same day use. A log with another title counts as
 * another day.
 */
const day = (...exercises: [name: string, types: string, kg?: number][]) => ({
  day: 'רגליים',
  exercises: exercises.map(([name, types, kg]) => ({ name, sets: planned(types, kg) })),
})
const startOn = (date: string, planned: ReturnType<typeof day>, before: TrainedBefore) =>
  startSession(planned, before, Date.parse(`${date}T17:00:00Z`))
/**
 * The default date is a week after the default date of `log`, too soon for the weights to be
 * lowered because of a long rest.
 */
const squat = (types: string, before: TrainedBefore, kg = 0, date = '2026-03-08') =>
  startOn(date, day(['סקוואט', types, kg]), before).exercises[0]!
/** The last values of each set, then the weight to lift: "100×5 ↑101–102", or "80×8 →80". */
const suggested = ({ sets }: SessionExercise) =>
  sets
    .map((set) => {
      const last = `${set.prev_weight}×${set.prev_reps}`
      // An upper weight of 0 means that there is a single weight and no range, as in "↑102.5–0".
      if (set.is_progression) return `${last} ↑${set.suggested_kg}–${set.suggested_high}`
      return `${last} →${set.suggested_kg}`
    })
    .join(', ')

// Each row has the planned set types, the last workout, the coach's weight and the result. Sets to
// failure rise by about 1% to 2%, in half kilos: 60 gives 60.6 to 61.2, so 60.5–61. Lowered
// weights fit the estimate weight × (1 + repetitions / 30): 100×6 is worth 120, and 120 / (1 +
// 8/30) is 94.7, rounded down to 94.5. For 100×0 the same sum gives 78.9, so 78.5.
test.each([
  ['f', 'f100×8', 0, '100×8 ↑101–102'],
  ['f', 'f60×8', 0, '60×8 ↑60.5–61'],
  // A step up is always more than the last weight.
  ['f', 'f17.5×8', 0, '17.5×8 ↑18–0'],
  ['ff', 'f8×8 f8×12', 0, '8×8 →8, 8×12 ↑9–0'],
  ['f', 'f75×8@75', 75, '75×8 ↑76–76.5'],
  // Other sets get more weight once they have reached the upper end of the range.
  ['uwww', 'u20×15 w100×12 w100×11 w30×14', 0, '20×15 →20, 100×12 ↑102.5–0, 100×11 →100, 30×14 ↑32.5–0'],
  // One missing repetition is forgiven. With fewer, the same effort is less weight: 100×6 is about 94.7×8.
  ['wwf', 'w100×7 w100×6 f100×7', 0, '100×7 →100, 100×6 →94.5, 100×7 →100'],
  // Each set builds on the one with its number among the sets of its type, and a new one on its neighbour.
  ['uwwf', 'w80×8@50 w90×8@50 f100×8@50', 50, '0×0 →50, 80×8 →80, 90×8 →90, 100×8 ↑101–102'],
  ['www', 'w80×8@50 w80×8@50', 50, '80×8 →80, 80×8 →80, 80×8 →80'],
  // The coach has turned the last set into one to failure, or back.
  ['wwf', 'w60×8@50 w70×8@50 w80×8@50', 50, '60×8 →60, 70×8 →70, 80×8 ↑81–81.5'],
  ['www', 'w60×8 w70×8 f80×8', 0, '60×8 →60, 70×8 →70, 70×8 →70'],
  // No repetition at all means that the weight was too heavy.
  ['ww', 'w120×0 w100×8', 0, '120×0 →100, 100×8 →100'],
  ['ww', 'w100×0@100 w100×0@100', 100, '100×0 →78.5, 100×0 →78.5'],
  ['uw', 'u20×12 u30×12 w80×8', 0, '20×12 →20, 80×8 →80'],
  ['ww', 'w0×8@50 w×@50', 50, '0×8 →50, 0×8 →50'],
  // Another weight of the coach counts at once. One that hasn’t changed doesn’t: trainees outgrow their plan.
  ['wf', 'w80×8@60 f80×8', 95, '80×8 →95, 80×8 →95'],
  ['wf', 'w80×8@95 f80×8@95', 60, '80×8 →60, 80×8 →60'],
  ['wf', 'w80×8@60 f80×8@60', 60, '80×8 →80, 80×8 ↑81–81.5'],
  // A test of strength with few repetitions doesn’t raise the weight.
  ['ww', 'w80×8 w110×1', 0, '80×8 →80, 110×1 →80'],
  ['ww', 'w80×8 w105×3', 0, '80×8 →80, 105×3 →80'],
])(
  'a day with the set types %s, after %s and with the coach’s %d kg, suggests %s',
  (types, last, kg, result) => {
    // The newest log is from another day, and its 200 kg must not win over the log of the same
    // day. The oldest has the right day but lacks the exercise.
    const logs = [log('גב', { סקוואט: 'w200×8' }), log('רגליים', { סקוואט: last }), log('רגליים', {})]
    expect(suggested(squat(types, { logs }, kg))).toBe(result)
  },
)

// The coach went from 80 to 60 kg, and the newest workout was already done with the 60. That it
// was lighter must not be taken for a weak day, and the 80 kg still shown as the last real numbers
// must not come back. In the deload's first week the share is 76%: 60 gives 45.6, so 45.5.
test.each([
  ['after a workout whose sets were only ticked off', 'w×@60', {}, '80×8 →60'],
  ['with the goal "mass"', 'w60×8@60', { goal: 'mass' }, '60×8 →60'],
  [
    'in a deload',
    'w60×8@60',
    { deload: deloadState({ start_date: '2026-03-06' }, '2026-03-07') },
    '60×8 →45.5',
  ],
  [
    'in a deload after it',
    'w×@60',
    { deload: deloadState({ start_date: '2026-03-06' }, '2026-03-07') },
    '80×8 →45.5',
  ],
])('a lighter weight of the coach still counts %s', (_when, newest, settings, result) => {
  const logs = [
    log('רגליים', { סקוואט: newest }, '2026-03-05'),
    log('רגליים', { סקוואט: 'w80×8@80' }, '2026-03-01'),
  ]
  expect(suggested(squat('w', { logs, ...settings }, 60))).toBe(result)
})

// For "mass", the better of the two newest workouts counts. In the first row that is 90×8, whose
// step up is 91. It has no "↑", although it is far above the last 80. In the second row the 90 is
// a third workout back and no longer counts.
test.each([
  ['one weak day lowers nothing', ['f80×8', 'f90×8', 'f85×8'], '80×8 →91'],
  ['two do', ['f80×8', 'f75×8', 'f90×8'], '80×8 ↑81–81.5'],
  ['a test of strength raises nothing', ['f85×8', 'f120×1', 'f80×8'], '85×8 ↑86–86.5'],
])('with the goal "mass", %s', (_what, typed, result) => {
  const logs = typed.map((text) => log('רגליים', { סקוואט: text }))
  expect(suggested(squat('f', { logs, goal: 'mass' }))).toBe(result)
  // `toMatch` finds a text anywhere in the result, so this compares only the last values, such as
  // "80×8", and not the weight suggested after them.
  expect(suggested(squat('f', { logs, goal: 'cut' }))).toMatch(typed[0]!.slice(1))
})

// Each entry of `done` is one workout, and the entry of `next` with the same index is the
// suggestion after it. In the first row, 6×7 misses the 12 repetitions, so 6 is tried again. After
// 6×8 the weight returns to 5, and 5×13 isn't enough to leave it: only 5×15 brings back the 6. In
// the last row nobody had suggested 105, so 105×5 is converted at once, to 96.7 and then 96.5.
test.each<[what: string, reps: [number, number], done: string[], next: string[]]>([
  [
    'is tried once more, and then the old weight returns until all its repetitions are done again',
    [12, 15],
    ['5×15', '6×7', '6×8', '5×13', '5×15'],
    ['5×15 ↑6', '6×7 →6', '6×8 →5', '5×13 →5', '5×15 ↑6'],
  ],
  [
    'also lowers no heavy weight',
    [8, 12],
    ['100×12', '102.5×6', '102.5×6'],
    ['100×12 ↑102.5', '102.5×6 →102.5', '102.5×6 →100'],
  ],
  [
    'counts no longer once it succeeds',
    [8, 12],
    ['20×12', '22.5×6', '22.5×8'],
    ['20×12 ↑22.5', '22.5×6 →22.5', '22.5×8 →22.5'],
  ],
  [
    'with very few repetitions lowers the weight at once',
    [8, 12],
    ['100×12', '102.5×3'],
    ['100×12 ↑102.5', '102.5×3 →89'],
  ],
  [
    'without any repetition brings back the old weight at once, and then a lighter one',
    [8, 12],
    ['100×12', '102.5×0', '100×0'],
    ['100×12 ↑102.5', '102.5×0 →100', '100×0 →78.5'],
  ],
  [
    'that was the trainee’s own idea is not tried again',
    [8, 12],
    ['100×9', '105×5'],
    ['100×9 →100', '105×5 →96.5'],
  ],
])('a failed step up %s', (_what, [reps_min, reps_max], done, next) => {
  const plan = {
    day: 'רגליים',
    exercises: [{ name: 'סקוואט', sets: [{ set_type: 'working', reps_min, reps_max }] }],
  }
  const logs: ReturnType<typeof finishedWorkout>['log'][] = []
  // The order matters: each workout starts from the logs of those before it, is finished, and goes
  // to the front of the list before the next suggestion is read.
  for (const [index, text] of done.entries()) {
    const [weight, reps] = text.split('×')
    logs.unshift(finishedWorkout(changedSet(startSession(plan, { logs }), 0, 0, { weight, reps })).log)
    expect(suggested(startSession(plan, { logs }).exercises[0]!).replace('–0', '')).toBe(next[index])
  }
})

test('a weight with which no repetition was possible gives way to the set beside it', () => {
  // Here the sets are written as text, and the log comes from a real session, unlike in the
  // similar row above.
  const plan = { day: 'רגליים', exercises: [{ name: 'סקוואט', sets: '2x8-12' }] }
  const [first, second] = [
    { weight: '120', reps: '0' },
    { weight: '100', reps: '8' },
  ]
  const session = changedSet(changedSet(startSession(plan, { logs: [] }), 0, 0, first!), 0, 1, second!)
  const { log } = finishedWorkout(session)
  expect(suggested(startSession(plan, { logs: [log] }).exercises[0]!)).toBe('120×0 →100, 100×8 →100')
})

test('a set that the last workouts lack counts at most as much as the others are now', () => {
  // The newest three workouts have no set to failure. The fourth still supplies the last values
  // shown, 100×8, but its weight is held down to the 60 kg of the working set.
  const logs = ['w60×8', 'w60×8', 'w60×8', 'w100×8 f100×8'].map((text) => log('רגליים', { סקוואט: text }))
  expect(suggested(squat('wf', { logs }))).toBe('60×8 →60, 100×8 →60')
})

test('with the goal "mass", a light workout in a deload is no weak day', () => {
  // Both workouts are marked as light. Otherwise the better of the two would count for "mass", and
  // the result would be 53.
  const logs = ['w45×8~', 'w53×8~'].map((text) => log('רגליים', { סקוואט: text }))
  expect(suggested(squat('w', { logs, goal: 'mass' }))).toBe('45×8 →45')
})

test('a workout whose sets were only ticked off doesn’t hide the numbers of the one before', () => {
  // The newest log has two sets without numbers, so the set to failure builds on 80×8, and not on
  // the older 90×6.
  const logs = ['f× f×', 'f80×8', 'f90×6'].map((text) => log('רגליים', { סקוואט: text }))
  expect(suggested(squat('f', { logs }))).toBe('80×8 ↑81–81.5')
})

test('after a rest the weights are lighter once, not each time if the exercise is always done rarely', () => {
  const logs = ['2026-03-29', '2026-03-01', '2026-02-01'].map((date) =>
    log('רגליים', { סקוואט: 'w100×8' }, date),
  )
  // `newest` skips the logs that are later than the day in question. The first case has only the
  // workout of 56 days before, and the weight drops to 76%. In the other two the gap is 28 days,
  // but the gap before it was just as long, so nothing is lowered.
  const on = (date: string, newest: number) => suggested(squat('w', { logs: logs.slice(newest) }, 0, date))
  expect([on('2026-03-29', 2), on('2026-03-29', 1), on('2026-04-26', 0)]).toEqual([
    '100×8 →76',
    '100×8 →100',
    '100×8 →100',
  ])
})

test('a set that was left out keeps its own weight when the sets of its type get heavier', () => {
  const ramp = day(['סקוואט', 'www'])
  const done = (...typed: string[]) => doneWith(ramp, ...typed)
  const doneWith = (plan: typeof ramp, ...typed: string[]) => {
    const session = typed.reduce(
      (session, text, number) => {
        // An empty text leaves the set without weight and repetitions, which is how a set is left
        // out here.
        const [weight = '', reps = ''] = text.split('×')
        return changedSet(session, 0, number, { weight, reps })
      },
      startSession(plan, { logs: [] }),
    )
    return finishedWorkout(session).log
  }
  const next = (...logs: TrainedBefore['logs']) => suggested(startSession(ramp, { logs }).exercises[0]!)
  // The first set was left out last time, so it goes back to its own 40×12 and gets a step up from
  // there, although the set beside it is at 60.
  expect(next(done('', '60×8', '82.5×8'), done('40×12', '60×8', '80×8'))).toBe(
    '40×12 ↑41–0, 60×8 →60, 82.5×8 →82.5',
  )
  // Without one of its own it follows its neighbour, and so does one whose own is heavier than what is lifted now.
  expect(next(done('', '60×8', '80×8'))).toBe('60×8 →60, 60×8 →60, 80×8 →80')
  // The third set's own 60 is from a heavier time. Following it would double the 30 kg now lifted
  // beside it.
  expect(next(done('30×8', '30×8'), done('60×8', '60×8', '60×8'))).toBe('30×8 →30, 30×8 →30, 30×8 →30')
  // After a failed step up, too.
  expect(next(done('', '4×9'), done('22.5×6', '22.5×6'), done('20×12', '20×12'))).toBe(
    '4×9 →4, 4×9 →4, 4×9 →4',
  )
  // An unchanged weight of the coach doesn't come before a neighbour's.
  const coached = day(['סקוואט', 'www', 40])
  // The past workout is done on the coached plan, too, so the 40 kg are no new weight.
  const before = { logs: [doneWith(coached, '', '60×8', '80×8')] }
  expect(suggested(startSession(coached, before).exercises[0]!)).toBe('60×8 →60, 60×8 →60, 80×8 →80')
})

test('once a deload is over or cancelled, the weights from before it count again', () => {
  const stored = { start_date: '2026-03-06' }
  // The same time starts and finishes the session, and `deload` is the state on that day, so the
  // log is what a workout in that week leaves behind.
  const trained = (date: string, deload: TrainedBefore['deload'], ...typed: string[]) => {
    const time = Date.parse(`${date}T17:00:00Z`)
    const session = typed.reduce(
      (session, weight, number) => changedSet(session, 0, number, { weight, reps: '8' }),
      startSession(day(['סקוואט', 'wf']), { logs: [], deload }, time),
    )
    return finishedWorkout(session, time).log
  }
  const light = trained('2026-03-08', deloadState(stored, '2026-03-08'), '61', '61')
  const full = trained('2026-03-01', null, '80', '80')
  // Without a deload now, the newer 61 kg are passed over for the 80 before them.
  expect(suggested(squat('wf', { logs: [light, full] }))).toBe('80×8 →80, 80×8 ↑81–81.5')
  // A deload that starts again isn't a share of the light weights.
  const again = deloadState({ start_date: '2026-03-10' }, '2026-03-10')
  // 76% of 80 is 60.8, so 61. A share of the light 61 would be only about 46.
  expect(suggested(squat('w', { logs: [light, full], deload: again }))).toBe('80×8 →61')
  // Known only from the deload, it is the best guide there is. In its last week, the weights are the usual ones.
  expect(suggested(squat('w', { logs: [light] }))).toBe('61×8 →61')
  // This is 29 days after the start, in the fifth week, so the workout counts like any other.
  const last = trained('2026-04-04', deloadState(stored, '2026-04-04'), '82.5')
  expect(suggested(squat('w', { logs: [last, light, full] }))).toBe('82.5×8 →82.5')
})

test('an exercise that stands twice in a day is known by its repetitions after it has changed places', () => {
  // The two entries differ only in their range: 3 to 5 repetitions, or 10 to 12.
  const twice = (...reps: number[]) => ({
    day: 'רגליים',
    exercises: reps.map((reps) => ({
      name: 'סקוואט',
      sets: [{ set_type: 'working', reps_min: reps, reps_max: reps + 2 }],
    })),
  })
  const done = (session: ReturnType<typeof startSession>, ...typed: string[]) =>
    finishedWorkout(
      typed.reduce((now, text, index) => {
        const [weight = '', reps = ''] = text.split('×')
        return changedSet(now, index, 0, { weight, reps })
      }, session),
    ).log
  const logs = [done(startSession(twice(3, 10), { logs: [] }), '140×3', '100×10')]
  const next = (...reps: number[]) => startSession(twice(...reps), { logs }).exercises.map(suggested)
  // Matching by position would swap the weights and suggest 140 kg for ten repetitions.
  expect(next(10, 3)).toEqual(['100×10 →100', '140×3 →140'])
  expect(next(10)).toEqual(['100×10 →100'])
})

test('an exercise that stands twice in a day builds each time on its own sets', () => {
  const twice: [string, string][] = [
    ['סקוואט', 'w60×11'],
    ['סקוואט', 'w100×8'],
  ]
  const logs = [log('רגליים', { סקוואט: 'w105×8' }), log('רגליים', twice)]
  // Both entries have the same range, so repetitions can't tell them apart. The older log has
  // both, and its order decides.
  const { exercises } = startOn('2026-03-08', day(['סקוואט', 'w'], ['סקוואט', 'w']), { logs })
  // The newest log has only one of them, and doesn't say which.
  expect(exercises.map(suggested)).toEqual(['60×11 →60', '100×8 →100'])
})

test.each([
  [0, '12.5', '47.5', 3],
  [7, '14', '53', 6],
  [14, '15', '56.5', 6],
  [21, '15.5', '59.5', 6],
  [28, '16.5', '62.5', 6],
])(
  '%i days into a deload, a warm-up of 16.5 kg gets %s kg and a set of 62.5 kg gets %s kg, in %i sets',
  (days, warmUp, work, count) => {
    const today = addDays('2026-03-20', days)
    const deload = deloadState({ start_date: '2026-03-20' }, today)
    // The light workouts are those since the start of the deload, newest first, and on day 0 one
    // from the same day. Their 45 kg must not become the base: the weights expected are shares of
    // the 16.5 and 62.5 lifted before the deload, at 76, 85, 90, 95 and 100% by week. On day 7,
    // 62.5 gives 53.1, so 53.
    const logs = [
      log('גב', { מתח: 'w20×8' }, today),
      ...[21, 14, 7, 0]
        .filter((light) => light < days || !light)
        .map((light) =>
          log('רגליים', { סקוואט: 'u10×12~ w45×12~', חדש: 'w10×8~' }, addDays('2026-03-20', light)),
        ),
      log('רגליים', { סקוואט: 'u16.5×15 w62.5×12 w62.5×12 f62.5×12 f100×1' }, '2026-03-15'),
    ]
    const plan = day(['סקוואט', 'uwwwff'], ['חדש', 'w'], ['מתח', 'w'], ['לחיצה', 'w', 50])
    const { exercises } = startOn(today, plan, { logs, deload, goal: 'mass' })
    const [lighter, ...others] = exercises
    expect(lighter!.sets).toHaveLength(count)
    // Comparing as sets ignores repeated rows. The row that ends in the single 100×1 is missing in
    // the first week, when only three of the six sets are left.
    expect(new Set(suggested(lighter!).split(', '))).toEqual(
      new Set([`16.5×15 →${warmUp}`, `62.5×12 →${work}`, ...(days ? [`100×1 →${work}`] : [])]),
    )
    // The sets reached 12 repetitions, but in a deload no tip asks for more, not even in the week
    // at 100%.
    expect(exercises.map(({ overloadTip }) => overloadTip)).toEqual([null, null, null, null])
    // One is new since the deload began, one is known from another day, and of one only the coach's weight is known.
    const share = (kilos: number) => Math.round((kilos * deload!.pct) / 50) / 2
    // The 10 kg are already a deload weight and must not be reduced a second time. The 20 and 50
    // kg are full weights, so they are.
    expect(others.map(suggested)).toEqual(['10×8 →10', `20×8 →${share(20)}`, `0×0 →${share(50)}`])
  },
)

// The tip is about the top set, the heaviest that the plan has: in the fifth row that is 100×12,
// and neither the 60×15 before it nor the weaker 100×6 after it.
test.each([
  ['w39.5×12', 'נסה להגיע ל-42 ק״ג'],
  ['w40×12', 'נסה להגיע ל-41 ק״ג'],
  ['w50×13', 'נסה להגיע ל-51.5 ק״ג'],
  ['w19×12', 'נסה להגיע ל-20 ק״ג'],
  ['w60×15 w100×12 w100×6', 'הגעת ליעד בטופ סט (100 ק״ג × 12) — נסה להגיע ל-102.5 ק״ג'],
  ['w60×7', 'בטופ סט (60 ק״ג) עוד לא בטווח — שמור משקל והתמקד בטכניקה עד 8 חזרות'],
  ['w60×9', 'אותו משקל בטופ סט (60 ק״ג) — שאף להגיע ל-12 חזרות'],
  // Sets that the plan doesn't have are not judged by it.
  ['w60×9 w60×9 w60×9 w110×2', 'אותו משקל בטופ סט (60 ק״ג)'],
  // Fewer repetitions are less weight next time, and the row says it.
  ['w60×6', undefined],
  ['w0×9', undefined],
  ['w60×', undefined],
])('after %s the tip says %s', (last, text) => {
  const before = { logs: [log('רגליים', { סקוואט: last })] }
  const { overloadTip } = squat('www', before)
  // A row without a text expects no tip at all, and not an empty one.
  if (text) expect(overloadTip?.text).toContain(text)
  else expect(overloadTip).toBeNull()
  expect(squat('www', before, 200).overloadTip).toBeNull() // the coach already asks for more
})

test('a replaced exercise keeps its done sets, and the others get their own suggestions', () => {
  const before = { logs: [log('רגליים', { סקוואט: 'w100×12 f100×12', האק: 'w70×8 f70×8' })] }
  const started = startOn('2026-03-08', day(['סקוואט', 'wwf', 90]), before)
  const done = changedSet(started, 0, 0, { weight: '60', completed: true })
  // The second set has a weight but isn't completed, so the swap may empty it. The first is
  // completed and keeps its 60 kg, marked with the name of the exercise it was done as.
  const prepared = changedSet(done, 0, 1, { weight: '100' })
  const swapped = swapExercise(prepared, 0, { id: 24, name: 'האק' }, before)
  const [hack] = swapped.exercises
  expect(hack).toMatchObject({ name: 'האק', demo_ex_id: 24, video_url: '', overloadTip: { tone: 'cold' } })
  // The squat's 90 kg from the coach don't carry over: the new exercise builds on its own 70×8.
  expect(suggested(hack!)).toBe('70×8 →70, 70×8 →70, 70×8 ↑70.5–71.5')
  expect(hack!.sets).toMatchObject([{ weight: '60', done_as: 'סקוואט' }, { weight: '' }, { reps_max: 12 }])
  // Once it is undone and emptied, the set is one of the new exercise.
  const [undone] = changedSet(swapped, 0, 0, { weight: '', completed: false }).exercises
  expect(undone!.sets[0]).not.toHaveProperty('done_as')

  // `prepared` is used a second time, so the first swap must have left it unchanged. An exercise
  // without a history gets no weight, and none from the squat either.
  const [unknown] = swapExercise(prepared, 0, { id: 14, name: 'לחיצת רגליים' }, before).exercises
  expect(suggested(unknown!)).toBe('0×0 →0, 0×0 →0, 0×0 →0')
  expect(unknown!.overloadTip).toBeNull()
})

test('a workout started before the history had loaded gets its suggestions later, and keeps what was typed', () => {
  // `isIncomplete` marks the history as not loaded yet, so that `suggestAgain` may fill in the
  // suggestions later.
  const early = startOn('2026-03-08', day(['סקוואט', 'wf', 90]), { logs: [], isIncomplete: true })
  const begun = changedSet(early, 0, 1, { weight: '60', completed: true })
  const complete = suggestAgain(begun, { logs: [log('רגליים', { סקוואט: 'w90×11@90 f100×12@90' })] })
  expect(suggested(complete.exercises[0]!)).toBe('90×11 →90, 100×12 ↑101–102')
  expect(complete.exercises[0]!.sets[1]).toMatchObject({ weight: '60', completed: true })
  // Once the history is there, a further call changes nothing. An empty list can't wipe out the
  // suggestions.
  expect(suggestAgain(complete, { logs: [] })).toEqual(complete)
})

test('a session is complete even when the stored day lacks values', () => {
  // The day has no title and no estimate. One exercise lacks a rest time and the other has 0, and
  // both get 90 seconds. The timed set names no duration and gets 60 seconds, while sets of
  // repetitions have 0.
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
