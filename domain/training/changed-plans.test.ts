/** What a trainee is asked to lift after the coach has changed the plan, and after pain. */
import { expect, test } from 'vitest'
import { deloadState } from './cycle-weeks.ts'
import { isSameSpelling } from './exercise-spelling.ts'
import type { TrainedBefore } from './trained-before.ts'
import { finishedWorkout, volumesToCompare } from './workout-log.ts'
import { changedSet, easedAfterTyping, startSession, suggestAgain, swapExercise } from './workout-session.ts'

/**
 * Also the `exercise_key` of the pain notes below: a note concerns a planned exercise through this
 * same text.
 */
const BENCH = 'לחיצת חזה'

/** Days with one exercise in three sets. `kilos`: the coach's weight. */
const planned = (day: string, kilos = 60, [reps_min, reps_max] = [8, 12], name = BENCH) => ({
  day,
  exercises: [
    { name, sets: Array(3).fill({ set_type: 'working', reps_min, reps_max, recommended_kg: kilos }) },
  ],
})
/**
 * `Array(3)` is an array of `any`, so the sets have no fixed shape, and plans with warm-ups or
 * sets to failure are a `Plan` too. `fill` puts one object in all three places: a change to one
 * set of a fresh plan changes the others.
 */
type Plan = ReturnType<typeof planned>

/**
 * Workouts begin at 17:00 UTC and the helpers end them an hour later, so a note at 17:10 or 17:30
 * on the same date falls within the workout.
 */
const at = (date: string) => Date.parse(`${date}T17:00:00Z`)
/**
 * Reads only the first exercise of the day. An arrow marks a weight that was raised because the
 * last goal was reached: "↑61.5" after 60×12, but "60" if the same weight is merely kept.
 */
const suggested = (plan: Plan, before: TrainedBefore, date: string) => {
  const { sets } = startSession(plan, before, at(date)).exercises[0]!
  return sets
    .map(({ suggested_kg, is_progression }) => `${is_progression ? '↑' : ''}${suggested_kg}`)
    .join(' ')
}

/** Each set is lifted with the same weight and repetitions: "30×9". */
function trained(date: string, plan: Plan, done: string, deload: TrainedBefore['deload'] = null) {
  // An empty text leaves both weight and repetitions empty, and "32.5×" only the repetitions. The
  // sets count as completed all the same.
  const [weight = '', reps = ''] = done.split('×')
  // Starts without earlier logs, so that the workout depends only on the plan, the deload and the
  // text.
  const session = startSession(plan, { logs: [], deload }, at(date))
  const exercises = session.exercises.map((exercise) => ({
    ...exercise,
    sets: exercise.sets.map((set) => ({ ...set, weight, reps, completed: true })),
  }))
  return finishedWorkout({ ...session, exercises }, at(date) + 3_600_000).log
}

/**
 * The usual day of these tests: 60 kg from the coach for 8 to 12 repetitions. At 9 repetitions the
 * goal isn't reached, so nothing is raised afterwards.
 */
const push = planned('דחיפה')
/** Pain in the shoulder has halved the weights. */
const logs = [trained('2026-03-08', push, '32.5×9'), trained('2026-03-01', push, '60×9')]
/**
 * Newer than both logs of the bench press, so that the newest workout isn't simply the right one
 * to build on.
 */
const squats = trained('2026-03-09', planned('רגליים', 100, [8, 12], 'סקוואט'), '100×9')
const heavy = trained('2026-03-09', planned('כבד', 80, [3, 5]), '80×5')

// Fewer repetitions don't raise a weight: 32.5×9 stays 32.5 on a day of 3 to 5. More of them lower
// it: 80×5 becomes 66.5 on a day of 12 to 15. A goal reached on another day gives its weight
// without an increase, so 60×12 leads to 60 and no arrow.
test.each<[string, Plan, string, TrainedBefore['logs']?]>([
  ['the day was renamed', planned('דחיפה קלה'), '32.5 32.5 32.5'],
  ['it was copied', planned('דחיפה (עותק)'), '32.5 32.5 32.5'],
  ['the exercise was moved to a day with others', planned('רגליים'), '32.5 32.5 32.5', [squats, ...logs]],
  ['another day has it too, but heavier', planned('דחיפה קלה'), '32.5 32.5 32.5', [heavy, ...logs]],
  ['its spelling was corrected', planned('דחיפה', 60, [8, 12], 'לחיצת חזהה'), '32.5 32.5 32.5'],
  ['the day was renamed, and the coach has changed the weight', planned('דחיפה קלה', 40), '40 40 40'],
  ['it is another exercise', planned('דחיפה', 0, [8, 12], 'לחיצת כתפיים'), '0 0 0'],
  ['a light day without weights is new', planned('קל', 0, [12, 15]), '66.5 66.5 66.5', [heavy]],
  ['a heavy day without weights is new', planned('כבד', 0, [3, 5]), '32.5 32.5 32.5'],
  [
    'the last workout of another day reached its goal',
    planned('חדש'),
    '60 60 60',
    [trained('2026-03-08', push, '60×12')],
  ],
])('the trainee goes on from the own weights when %s', (_what, plan, kilos, before = logs) => {
  expect(suggested(plan, { logs: before }, '2026-03-10')).toBe(kilos)
})

test('of several days, a new one builds on the one that is most like it', () => {
  // Gives one log for each date, in the order of the dates. The callers pass the newest first.
  const on = (plan: Plan, done: string, ...dates: string[]) => dates.map((date) => trained(date, plan, done))
  const next = (plan: Plan, ...logs: TrainedBefore['logs'][]) =>
    suggested(plan, { logs: logs.flat() }, '2026-03-14')
  const strength = planned('כוח', 0, [3, 5])
  const easy = planned('קל', 0)
  const before = on(strength, '80×5', '2026-03-01')
  // The easy workout is newer, but the one of 1 March had the same 3 to 5 repetitions, so its 80
  // wins.
  expect(next(planned('חדש', 0, [3, 5]), on(easy, '40×9', '2026-03-10'), before)).toBe('80 80 80')
  // The trainee no longer does it.
  const dates = ['2026-03-12', '2026-03-10', '2026-03-08']
  // With three newer workouts on the easy day, the same repetitions no longer make up for the age
  // of the 80×5.
  expect(next(planned('חדש', 0, [3, 5]), on(easy, '40×9', ...dates), before)).toBe('40 40 40')
  // The coach's weights tell it from a day with the same repetitions, and so do the other exercises.
  const ofCoach = [planned('א', 60), planned('ב', 40)].flatMap((plan, i) =>
    on(plan, `${70 - 20 * i}×9`, dates[i]!),
  )
  // The day with the coach's 40 was trained with 50, two days before the other with 70. The
  // trainee's own 50 is suggested, not the 40 that led to it.
  expect(next(planned('חדש', 40), ofCoach)).toBe('50 50 50')
  // The bench press stays first, where `suggested` reads it. The second exercise only serves to
  // tell the days apart.
  const withOther = (day: string, name: string) => {
    const { exercises } = planned(day, 0)
    return { day, exercises: [...exercises, { ...exercises[0]!, name }] }
  }
  const [squat, row] = [
    on(withOther('א', 'סקוואט'), '70×9', dates[0]!),
    on(withOther('ב', 'חתירה'), '50×9', dates[1]!),
  ]
  // The workout with 50 is the older one, but it shares the second exercise with the new day.
  expect(next(withOther('חדש', 'חתירה'), squat, row)).toBe('50 50 50')
})

test('after five weeks, a renamed day begins as lightly as the old one', () => {
  const before = { logs: [trained('2026-03-01', push, '60×9')] }
  // After 35 days, the weight is 85% of the last one: 60 becomes 51.
  expect(suggested(push, before, '2026-04-05')).toBe('51 51 51')
  expect(suggested(planned('חדש'), before, '2026-04-05')).toBe('51 51 51')
  // The coach has only written down what the trainee lifted.
  const outgrown = { logs: [trained('2026-03-01', push, '70×9')] }
  // The coach's 70 equals what was lifted, so it isn't taken for a new decision, and the same 85%
  // applies: 59.5.
  expect(suggested(planned('דחיפה', 70), outgrown, '2026-04-05')).toBe('59.5 59.5 59.5')
})

test('a plan that is new since a deload returns to the weights before it', () => {
  const on = (date: string) => deloadState({ start_date: '2026-03-02' }, date)
  const fresh = planned('חדש')
  const before = [trained('2026-03-17', fresh, '54×9', on('2026-03-17')), trained('2026-03-01', push, '60×9')]
  // The new plan's only workout was the lighter one of the deload, with 54. The weight comes from
  // the other day's 60×9 before it.
  expect(suggested(fresh, { logs: before, deload: on('2026-03-31') }, '2026-03-31')).toBe('60 60 60')
})

test('who lifted less than a deload asked for doesn’t get another day’s full weights after it', () => {
  const deload = deloadState({ start_date: '2026-03-02' }, '2026-03-17')
  const fresh = planned('חדש')
  const before = [trained('2026-03-17', fresh, '27×9', deload), trained('2026-03-01', push, '60×9')]
  // This deload takes a tenth off, so 27 stands for a full weight of 30. The 60 of the other day
  // would be twice what the trainee managed.
  expect(suggested(fresh, { logs: before }, '2026-04-06')).toBe('30 30 30')
})

// Nobody knows how many repetitions the 32.5 was good for, so it may be lowered for a harder goal
// but not raised for an easier one.
test('weights without typed repetitions count for other repetitions too, but never raise the weight', () => {
  const before = { logs: [trained('2026-03-08', push, '32.5×')] }
  expect(suggested(planned('דחיפה', 60, [12, 15]), before, '2026-03-10')).toBe('29.5 29.5 29.5')
  expect(suggested(planned('דחיפה', 60, [3, 5]), before, '2026-03-10')).toBe('32.5 32.5 32.5')
  const { exercises } = planned('דחיפה', 60, [3, 5])
  // Copies the sets before changing their type. A set to failure mustn't get more than the 32.5
  // either.
  const toFailure = exercises.map((exercise) => ({
    ...exercise,
    sets: exercise.sets.map((set) => ({ ...set, set_type: 'failure' })),
  }))
  expect(suggested({ day: 'דחיפה', exercises: toFailure }, before, '2026-03-10')).toBe('32.5 32.5 32.5')
})

test('after a note on pain, no day asks for more weight until a workout has passed without one', () => {
  const pain = (created_at: string, exercise_key = BENCH) => ({ exercise_key, created_at })
  // The push day has reached its goal and would go up. The heavy day is older and has a higher
  // weight, which must not come back through it.
  const done = [
    trained('2026-03-08', push, '60×12'),
    trained('2026-03-06', planned('כבד', 80, [3, 5]), '80×5'),
  ]
  // `more` holds workouts newer than `done`, so it goes first.
  const next = (plan: Plan, pains: TrainedBefore['pains'], more: TrainedBefore['logs'] = []) =>
    suggested(plan, { logs: [...more, ...done], pains, goal: 'mass' }, '2026-03-12')
  // Falls within the workout of 8 March, which therefore counts as the one that hurt, with 60 as
  // its limit.
  const during = [pain('2026-03-08T17:30:00Z')]
  expect(next(push, [])).toBe('↑61.5 ↑61.5 ↑61.5')
  expect(next(push, during)).toBe('60 60 60')
  // Without the note, this day would build on its own 80×5. The workout that hurt came later and
  // holds it at 60.
  expect(next(planned('כבד', 80, [3, 5]), during)).toBe('60 60 60')
  // The limit works in one direction: the coach's 70 is cut to 60, while the 40 in the next case
  // stands.
  expect(next(planned('דחיפה', 70), during)).toBe('60 60 60')
  expect(next(planned('דחיפה', 40), during)).toBe('40 40 40')
  expect(next(push, [pain('2026-03-08T17:30:00Z', 'סקוואט')])).toBe('↑61.5 ↑61.5 ↑61.5')

  // A new weight of the coach is less than the day's last one, but more than another day's, which hurt.
  const arms = [trained('2026-03-09', planned('ידיים'), '30×12')]
  // The arms day hurt at 30, so 30 is the limit for the push day too, although the coach asks for
  // 40 there and the trainee had lifted 60.
  expect(next(planned('דחיפה', 40), [pain('2026-03-09T17:30:00Z')], arms)).toBe('30 30 30')

  // A workout after the note, without a new one, lets the weight rise again.
  const again = [trained('2026-03-10', push, '60×12')]
  expect(next(push, during, again)).toBe('↑61.5 ↑61.5 ↑61.5')
  // The second note was written two hours after that workout had ended, but still belongs to it,
  // so the increase is held back again.
  expect(next(push, [...during, pain('2026-03-10T20:00:00Z')], again)).toBe('60 60 60')
})

/** A warm-up and three working sets, and what was done of them: "40×12 80×9". "–" leaves one out. */
const warmedUp = (day: string) => {
  // The coach gives no weights here, so the suggestions come from what was lifted. The warm-up is
  // set 0, and the working sets are 1 to 3.
  const { exercises } = planned(day, 0)
  const warmUp = { set_type: 'warm_up', reps_min: 12, reps_max: 15, recommended_kg: 0 }
  return { day, exercises: exercises.map((exercise) => ({ ...exercise, sets: [warmUp, ...exercise.sets] })) }
}
/**
 * The position of a text is the index of its set, so "40×12" alone means that the trainee stopped
 * after the warm-up. "×12" is a set without a weight, such as one with a band.
 */
const benched = (date: string, done: string, plan = warmedUp('דחיפה')) => {
  const session = done.split(' ').reduce(
    (now, text, number) => {
      // "–" has no "×" and so no repetitions, which leaves the set as it was, not completed.
      const [weight = '', reps] = text.split('×')
      return reps === undefined ? now : changedSet(now, 0, number, { weight, reps, completed: true })
    },
    startSession(plan, { logs: [] }, at(date)),
  )
  return finishedWorkout(session, at(date) + 3_600_000).log
}

test('during a workout that hurts, the next sets follow a lower weight', () => {
  const usual = [trained('2026-03-01', push, '60×9')]
  // Types the weights into the sets one after another and eases the rest after each, as on the
  // workout screen. The sets aren't ticked off, so typing alone must have the effect.
  const type = (typed: string[], pains: TrainedBefore['pains'], plan = push, logs = usual) => {
    const before = { logs, pains }
    const started = startSession(plan, before, at('2026-03-08'))
    const session = typed.reduce(
      (now, weight, number) => easedAfterTyping(changedSet(now, 0, number, { weight }), 0, before),
      started,
    )
    return session.exercises[0]!.sets.map(({ suggested_kg }) => suggested_kg)
  }
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-08T17:10:00Z' }]
  // The third set follows the 40 just typed. Sets that already have a weight keep their
  // suggestion, and without a note nothing changes.
  expect(type(['60', '40'], pains)).toEqual([60, 60, 40])
  expect(type(['60', '40'], [])).toEqual([60, 60, 60])
  // A higher weight than suggested doesn't raise the sets after it.
  expect(type(['70'], pains)).toEqual([60, 60, 60])
  // The last workout climbed from 60 to 80, but nothing above the 60 typed now is suggested.
  expect(type(['60'], pains, push, [benched('2026-03-01', '60×9 70×9 80×9', push)])).toEqual([60, 60, 60])
  // Until the first of them is done, they follow the warm-up.
  const warm = [benched('2026-03-01', '40×12 80×9 80×9 80×9')]
  // Before anything is typed, the last warm-up of 40 limits the working sets, and then the 30
  // typed for it does. Once a working set has 50, the two after it follow that instead of the
  // warm-up.
  const warmUp = (...typed: string[]) => type(typed, pains, warmedUp('דחיפה'), warm)
  expect([warmUp(), warmUp('30'), warmUp('30', '50')]).toEqual([
    [40, 40, 40, 40],
    [40, 30, 30, 30],
    [40, 80, 50, 50],
  ])
  const two = warmedUp('דחיפה')
  // Adds a second warm-up, which was done with 60 the last time. After 40 in the first, it gets no
  // more than 40 either.
  two.exercises[0]!.sets.unshift(two.exercises[0]!.sets[0]!)
  const twice = [benched('2026-03-01', '40×12 60×12 80×9 80×9 80×9', two)]
  expect(type(['40'], pains, two, twice)).toEqual([40, 40, 40, 40, 40])
})

// `hurt` is what was logged on the day of the pain, and "–" means nothing at all. Then the warm-up
// of the workout before is the limit: 37.5 in the second row. If there was none, or it had no
// weight, there is nothing to go by and the answer is 0, not the earlier 82.5. In the last row,
// the warm-up of 50 comes down to the 30 of the working sets.
test.each<[what: string, usual: string, hurt: string, next: string]>([
  ['in the warm-up', '50×12 82.5×9 82.5×9 82.5×9', '40×12', '40 40 40 40'],
  ['before it was ticked off', '37.5×12 82.5×9 82.5×9 82.5×9', '–', '37.5 37.5 37.5 37.5'],
  ['without a warm-up the last time', '– 82.5×9 82.5×9 82.5×9', '–', '0 0 0 0'],
  ['in a warm-up with a band', '20×12 82.5×9 82.5×9 82.5×9', '×12', '0 0 0 0'],
  ['after a warm-up with a band', '×12 82.5×9 82.5×9 82.5×9', '–', '0 0 0 0'],
  ['after the warm-up, and went down', '50×12 82.5×9 82.5×9 82.5×9', '50×12 30×9 30×9 30×9', '30 30 30 30'],
])('who stopped because of pain %s gets no more than that', (_what, usual, hurt, next) => {
  const before = [benched('2026-03-01', usual)]
  // Without a log of 4 March, only the note tells of the pain.
  const done = hurt === '–' ? before : [benched('2026-03-04', hurt), ...before]
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-04T17:10:00Z' }]
  // Tries the day itself and one with another name, since a new name must not lift the limit.
  for (const [day, date] of [
    ['דחיפה', '2026-03-06'],
    ['חזה', '2026-03-18'],
  ] as const)
    expect(suggested(warmedUp(day), { logs: done, pains }, date)).toBe(next)
  // A painless workout doesn't bring the old weights back on another day. A light last set doesn't lower the warm-up.
  const light = benched('2026-03-06', '15×12 25×9 25×9 10×9')
  expect(suggested(warmedUp('חזה'), { logs: [light, ...done], pains }, '2026-03-08')).toBe('15 25 25 10')
})

test('a warm-up that hurt is the limit on a day with a new name, and if the day has the exercise twice', () => {
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-04T17:10:00Z' }]
  const usual = benched('2026-03-01', '50×12 82.5×9 82.5×9 82.5×9')
  const renamed = benched('2026-03-04', '40×12', warmedUp('חזה'))
  // The day that hurt has only a warm-up of 40 in its history, and the 82.5 belongs to a day with
  // another name. That higher weight must not fill the gap.
  expect(suggested(warmedUp('חזה'), { logs: [renamed, usual], pains }, '2026-03-06')).toBe('40 40 40 40')

  // The second exercise has the same name but no warm-up of its own, so it has to take its limit
  // from the first.
  const [first, second] = [warmedUp('דחיפה'), planned('דחיפה', 0)].flatMap(({ exercises }) => exercises)
  const twice = { day: 'דחיפה', exercises: [first!, second!] }
  const next = (logs: TrainedBefore['logs']) =>
    startSession(twice, { logs, pains }, at('2026-03-06')).exercises.map(({ sets }) =>
      sets.map(({ suggested_kg }) => suggested_kg),
    )
  const whole = benched('2026-03-01', '50×12 82.5×9 82.5×9 82.5×9', twice)
  // `benched` fills in only the first exercise, so the 70×9 of the second is taken from another
  // log.
  const both = { ...whole, exercises: [...whole.exercises, ...trained('2026-03-01', push, '70×9').exercises] }
  const limits = (kilos: number) => [Array(4).fill(kilos), Array(3).fill(kilos)]
  // The warm-up of 40 limits both exercises. Without a log of the painful day, the earlier warm-up
  // of 50 does, although the second exercise had reached 70.
  expect(next([benched('2026-03-04', '40×12', twice), both])).toEqual(limits(40))
  expect(next([both])).toEqual(limits(50))

  const before = { logs: [both], pains: [{ exercise_key: BENCH, created_at: '2026-03-06T17:10:00Z' }] }
  // This time the note is from the running workout, and the 30 exists only in the session, not in
  // a log.
  const now = changedSet(startSession(twice, before, at('2026-03-06')), 0, 0, {
    weight: '30',
    completed: true,
  })
  // Both exercises are marked as lacking history before the suggestions are asked for again. The
  // warm-up ticked off in the first then limits the second.
  const eased = suggestAgain(
    { ...now, exercises: now.exercises.map((exercise) => ({ ...exercise, lacksHistory: true })) },
    before,
  )
  expect(eased.exercises[1]!.sets.map(({ suggested_kg }) => suggested_kg)).toEqual([30, 30, 30])
})

test('once an exercise hurts, what was ticked off stays the limit, also after it has replaced another', () => {
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-04T17:10:00Z' }]
  const before = { logs: [benched('2026-03-01', '40×12 80×9 80×9 80×9')], pains }
  const kilos = (session: ReturnType<typeof startSession>) =>
    session.exercises[0]!.sets.map(({ suggested_kg }) => suggested_kg)
  // Ticks a set off without typing a weight, so it counts with the one suggested.
  const tick = (session: ReturnType<typeof startSession>, number: number) =>
    changedSet(session, 0, number, { completed: true })
  const ticked = tick(tick(startSession(warmedUp('דחיפה'), before, at('2026-03-04')), 0), 1)
  // Typing "40" passes through "4". The suggestions follow each state, so the short one must not
  // remain as the limit once the number is complete.
  const typed = ['4', '40'].reduce(
    (now, weight) => easedAfterTyping(changedSet(now, 0, 0, { weight }), 0, before),
    ticked,
  )
  expect(kilos(typed)).toEqual([40, 40, 40, 40])

  const press = {
    ...warmedUp('דחיפה'),
    exercises: [{ ...warmedUp('דחיפה').exercises[0]!, name: 'לחיצת רגליים' }],
  }
  // The 120 belongs to the leg press.
  const pressed = changedSet(startSession(press, before, at('2026-03-04')), 0, 0, {
    weight: '120',
    reps: '12',
  })
  // After the swap, the bench press takes its limit from its own last warm-up of 40, not from the
  // 120 typed for the other exercise.
  expect(kilos(swapExercise(pressed, 0, { id: 1, name: BENCH }, before))).toEqual([40, 40, 40, 40])

  const lighter = changedSet(startSession(warmedUp('דחיפה'), before, at('2026-03-04')), 0, 1, {
    weight: '50',
    reps: '9',
    completed: true,
  })
  // Swaps the exercise away and back. The 50 ticked off for the bench press before that must still
  // limit its two open sets, although the session held another exercise in between.
  const there = swapExercise(lighter, 0, { id: 2, name: 'לחיצת רגליים' }, before)
  expect(kilos(swapExercise(there, 0, { id: 1, name: BENCH }, before)).slice(2)).toEqual([50, 50])
})

test('an exercise that hurts the morning after it was trained, and is left out, asks for no more than its warm-up', () => {
  const plan = warmedUp('דחיפה')
  const evening = benched('2026-03-05', '40×12 80×9 80×9 80×9', plan)
  const squatted = trained('2026-03-06', planned('דחיפה', 60, [8, 12], 'סקוואט'), '100×9')
  // `trained` starts workouts in the evening. This one has to begin before the note of 09:10 for
  // the note to fall into it.
  const morning = { ...squatted, started_at: '2026-03-06T09:00:00Z' }
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-06T09:10:00Z' }]
  const next = (logs: TrainedBefore['logs']) => suggested(plan, { logs, pains }, '2026-03-10')
  // With the morning's workout, the note belongs to a day on which the bench press was left out,
  // so the last warm-up of 40 is the limit. Without it, the note belongs to the evening before,
  // whose weights were all lifted, and they stay.
  expect([next([morning, evening]), next([evening])]).toEqual(['40 40 40 40', '40 80 80 80'])
})

test('after pain, a warm-up alone doesn’t bring back the coach’s weight on a renamed day', () => {
  const given = (day: string) => {
    const plan = warmedUp(day)
    // Skips the warm-up, which stays without a weight from the coach. The plan is made anew for
    // each call, so no other test sees the change.
    for (const { sets } of plan.exercises) for (const set of sets.slice(1)) set.recommended_kg = 80
    return plan
  }
  const logs = [
    benched('2026-03-07', '40×12', given('חזה')),
    benched('2026-03-04', '40×12', given('דחיפה')),
    benched('2026-03-01', '40×12 80×9 80×9 80×9', given('דחיפה')),
  ]
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-04T17:10:00Z' }]
  // The two newest logs have only a warm-up. The coach's 80 is the weight from before the pain, so
  // it mustn't fill in for the missing working sets.
  expect(suggested(given('חזה'), { logs, pains }, '2026-03-10')).toBe('40 40 40 40')
})

test('after pain in a deload, the coach’s weight from before it doesn’t return', () => {
  const on = (date: string) => deloadState({ start_date: '2026-03-02' }, date)
  const done = [
    trained('2026-03-13', push, '30×9', on('2026-03-13')),
    trained('2026-03-10', push, '50×9', on('2026-03-10')),
    trained('2026-03-01', planned('דחיפה', 80), '80×9'),
  ]
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-10T17:30:00Z' }]
  const next = (plan: Plan) => suggested(plan, { logs: done, pains, deload: on('2026-03-17') }, '2026-03-17')
  // For the plan with 60, the trainee goes on with the last 30. The coach's 40 is new since the
  // pain, so it counts, less the deload's tenth: 36.
  expect([push, planned('דחיפה', 40)].map(next)).toEqual(['30 30 30', '36 36 36'])
})

test('weights that hurt don’t return after the trainee went down', () => {
  const pains = [{ exercise_key: BENCH, created_at: '2026-03-08T17:30:00Z' }]
  // Builds a workout whose sets differ. `trained` provides the shape with empty sets, and the
  // texts then fill in weights and repetitions.
  const down = (plan: Plan, ...done: string[]) => {
    const log = trained('2026-03-08', plan, '')
    const [exercise] = log.exercises
    const sets = done.map((text, i) => {
      const [weight, reps] = text.split('×')
      return { ...exercise!.sets[i]!, weight: weight!, reps: reps! }
    })
    return { ...log, exercises: [{ ...exercise!, sets }] }
  }
  const next = (plan: Plan, logs: TrainedBefore['logs'], goal?: string) =>
    suggested(plan, { logs, pains, goal }, '2026-03-14')
  const arms = planned('ידיים')
  // The three sets were planned alike, so the last one limits those before it: 60 and 40 count as
  // 35.
  const hurt = down(push, '60×12', '40×12', '35×12')
  const before = [trained('2026-03-05', arms, '70×9'), trained('2026-03-01', push, '70×9')]
  expect(next(push, [hurt, ...before])).toBe('35 35 35')
  expect(next(planned('חדש'), [hurt, ...before])).toBe('35 35 35')
  expect(next(planned('חדש', 0, [3, 5]), [hurt, ...before])).toBe('35 35 35')

  // A painless workout brings back neither the set that hurt nor the weights of another day.
  const painless = trained('2026-03-11', push, '35×9')
  // Neither goal may make a difference: 35×9 is within the range, and the higher weights before it
  // are held down to 35. The last case asks on the arms day, whose own log says 70.
  for (const goal of ['mass', 'strength']) {
    expect(next(push, [painless, hurt, ...before], goal)).toBe('35 35 35')
    expect(next(push, [painless, trained('2026-03-08', push, '60×9'), ...before], goal)).toBe('35 35 35')
    expect(next(arms, [painless, hurt, ...before], goal)).toBe('35 35 35')
  }
  // The coach has lowered the weight on one day, but not on its copy. A new weight there is a decision.
  const lowered = trained('2026-03-11', planned('דחיפה', 30), '30×9')
  // The copy's 60 is also the coach's weight from before the pain, so it is outdated and the
  // newest 30 replaces it. 45 and 20 weren't given before, so they stand.
  const copy = (kilos: number) => next(planned('דחיפה (עותק)', kilos), [lowered, hurt, ...before])
  expect([60, 45, 20].map(copy)).toEqual(['30 30 30', '45 45 45', '20 20 20'])
  // The next sets were planned to be lighter.
  const pyramid = planned('פירמידה')
  const kilos = [60, 50, 40]
  const { sets } = pyramid.exercises[0]!
  // Makes a new object for each set, because the three are one and the same and would otherwise
  // all end up with 40.
  pyramid.exercises[0]!.sets = sets.map((set, i) => ({ ...set, recommended_kg: kilos[i]! }))
  expect(next(pyramid, [down(pyramid, '60×9', '50×9', '40×9')])).toBe('60 50 40')
  // The coach planned the last set at 40, two thirds of the first and four fifths of the second.
  // Its 20 therefore counts as 30 for the first and 25 for the second. In the case above, the same
  // sum gives 60 and 50, and nothing is lowered.
  expect(next(pyramid, [down(pyramid, '60×9', '50×9', '20×9')])).toBe('30 25 20')
})

test('a weight that hurt doesn’t return after a month of other workouts', () => {
  const legs = planned('רגליים', 60, [8, 12], 'סקוואט')
  // These are older than the ordinary logs and reach the suggestions separately, as `painfulLogs`.
  // The trainee had gone down to 30 after the pain at 60.
  const painfulLogs = [trained('2026-02-10', legs, '30×10'), trained('2026-02-03', legs, '60×9')]
  const pains = [{ exercise_key: 'סקוואט', created_at: '2026-02-03T17:30:00Z' }]
  const next = (before: Partial<TrainedBefore>, plan = legs) =>
    suggested(plan, { logs: [trained('2026-03-20', push, '60×9')], ...before }, '2026-03-22')
  // 85% of the 30 lifted last, because of the long break. The coach's 60 is the weight that hurt.
  expect(next({ pains, painfulLogs })).toBe('25.5 25.5 25.5')
  // It takes a moment until they have loaded.
  expect(next({ pains, painfulLogs: null })).toBe('0 0 0')
  // `null` means not loaded yet, unlike an empty list. As long as the squat may have hurt, no
  // weight is shown rather than the coach's 60.
  expect(next({ pains: null, painfulLogs: null })).toBe('0 0 0')
  // Until the notes have loaded, any exercise may hurt. It gets at most the weight of the last workout.
  const unknown = (done: string, kilos: number) =>
    next(
      { logs: [trained('2026-03-20', push, done)], pains: null, painfulLogs: null },
      planned('דחיפה', kilos),
    )
  expect([unknown('60×12', 60), unknown('30×12', 60), unknown('60×12', 70), unknown('60×12', 50)]).toEqual([
    '60 60 60',
    '30 30 30',
    '60 60 60',
    '50 50 50',
  ])
  // After a new note, the last workout is enough. Once the trainee has gone on, older ones may matter.
  const noted = (created_at: string) =>
    next({ pains: [{ exercise_key: BENCH, created_at }], painfulLogs: null }, planned('דחיפה', 70))
  // The note of 21 March follows the workout of the 20th, so its 60 replaces the coach's 70. The
  // note of 10 March precedes it, so the answer waits for the older logs.
  expect([noted('2026-03-21T10:00:00Z'), noted('2026-03-10T10:00:00Z')]).toEqual(['60 60 60', '0 0 0'])
  // In other exercises, the coach's weight may be newer than what was lifted so long ago.
  expect(next({ pains, painfulLogs: null }, push)).toBe('60 60 60')
  // An empty list says that nothing hurt, so the old logs set no limit and the coach's 60 is used.
  expect(next({ pains: [], painfulLogs })).toBe('60 60 60')
})

test('two days of one name, heavy and light, each build on their own workouts', () => {
  const days = (heavy: number, light: number) => [
    planned('דחיפה', heavy, [6, 8]),
    planned('דחיפה', light, [12, 15]),
  ]
  // Goes through the days once with the coach's weights and once without, when only the
  // repetitions tell them apart.
  for (const [heavy, light] of [days(100, 60), days(0, 0)] as Plan[][]) {
    const done = [trained('2026-03-04', light!, '60×15'), trained('2026-03-01', heavy!, '100×8')]
    // 100×8 reached the top of 6 to 8, so the heavy day goes up, although the light day was
    // trained later.
    expect(suggested(heavy!, { logs: done }, '2026-03-08')).toBe('↑102.5 ↑102.5 ↑102.5')
    const next = [trained('2026-03-08', heavy!, '102.5×6'), ...done]
    expect(suggested(light!, { logs: next }, '2026-03-11')).toBe('↑61.5 ↑61.5 ↑61.5')
    // A week after pain on the heavy day, it doesn't return to its weight.
    const eased = [trained('2026-03-11', light!, '45×12'), trained('2026-03-08', heavy!, '45×8'), ...done]
    const pains = [{ exercise_key: BENCH, created_at: '2026-03-08T17:30:00Z' }]
    // The coach's weight decides whether there is an increase: 45 with it, and 46 without it.
    // Neither returns to the 100 from before the pain.
    const kilos = heavy!.exercises[0]!.sets[0].recommended_kg ? '45 45 45' : '↑46 ↑46 ↑46'
    expect(suggested(heavy!, { logs: eased, pains }, '2026-03-15')).toBe(kilos)
    // A new day goes on from the right one, too.
    expect(suggested(planned('חדש', 0, [6, 8]), { logs: done }, '2026-03-08')).toBe('100 100 100')
  }
  // Three light workouts in a row don't make the heavy day forgotten, if the plan has both.
  const [heavy, light] = days(0, 0)
  const dates = ['2026-03-10', '2026-03-07', '2026-03-04']
  const skipped = [
    ...dates.map((date) => trained(date, light!, '60×15')),
    trained('2026-03-01', heavy!, '100×8'),
  ]
  // The name stands twice because the plan has two such days. The heavy day then still finds its
  // workout behind three newer light ones.
  const dayNames = ['דחיפה', 'דחיפה']
  expect(suggested(heavy!, { logs: skipped, dayNames }, '2026-03-12')).toBe('↑102.5 ↑102.5 ↑102.5')
  // With the same repetitions, the coach's weights tell the two days apart.
  const [first, second] = [planned('דחיפה', 60), planned('דחיפה', 45)]
  const done = [trained('2026-03-04', second, '45×12'), trained('2026-03-01', first, '60×12')]
  expect(suggested(first, { logs: done, dayNames }, '2026-03-08')).toBe('↑61.5 ↑61.5 ↑61.5')
  expect(suggested(second, { logs: done, dayNames }, '2026-03-08')).toBe('↑46 ↑46 ↑46')
  // 65 fits neither day's earlier weight, so it counts as a new decision of the coach.
  expect(suggested(planned('דחיפה', 65), { logs: done, dayNames }, '2026-03-08')).toBe('65 65 65')
  // On a single day, the coach has returned to an earlier weight.
  const back = [
    trained('2026-03-08', planned('דחיפה', 60), '60×9'),
    trained('2026-03-01', planned('דחיפה', 50), '55×9'),
  ]
  // The name stands once, so the workout of 1 March isn't another day's. Its 55×9 doesn't replace
  // the 50 that the coach has set again.
  expect(suggested(planned('דחיפה', 50), { logs: back, dayNames: ['דחיפה'] }, '2026-03-15')).toBe('50 50 50')
  // It is one day if the coach changed its repetitions three workouts ago: what was lifted before is too old.
  const [before, now] = [planned('דחיפה', 0, [6, 8]), planned('דחיפה', 0, [12, 15])]
  const logs = ['2026-03-22', '2026-03-15', '2026-03-08'].map((date) => trained(date, now, '60×13'))
  const old = trained('2026-03-01', before, '100×8')
  // No `dayNames` are given, and three workouts lie between. The 100×8 is ignored in spite of its
  // matching repetitions, and 60×13 exceeds the 8 asked for, which raises the weight.
  expect(suggested(before, { logs: [...logs, old] }, '2026-03-29')).toBe('↑61.5 ↑61.5 ↑61.5')
})

test.each<[string, string, string[]?]>([
  ['כל הגוף שבוע 13', '↑61.5 ↑61.5 ↑61.5'],
  ['כל הגוף שבוע 14', '↑61.5 ↑61.5 ↑61.5'],
  ['כל הגוף שבוע 12', '↑61.5 ↑61.5 ↑61.5'],
  ['כל הגוף קל שבוע 13', '60 60 60'],
  // The old name is still that of another day.
  ['כל הגוף שבוע 13', '60 60 60', ['כל הגוף שבוע 12', 'כל הגוף שבוע 13']],
])('after "כל הגוף שבוע 12", a day named "%s" suggests %s', (name, kilos, dayNames = [name]) => {
  const logs = [trained('2026-03-01', planned('כל הגוף שבוע 12', 0), '60×12')]
  expect(suggested(planned(name, 0), { logs, dayNames }, '2026-03-08')).toBe(kilos)
  const log = trained('2026-03-08', planned(name, 0), '60×12')
  const isSame = kilos.startsWith('↑')
  // Three sets of 60×12 make 2160. If the day counts as the same, the earlier workout has that
  // volume too; if not, there is 0 to compare with. The arrow in the suggestion tells which is
  // expected.
  expect(volumesToCompare(log, logs, dayNames)).toEqual(isSame ? [2160, 2160] : [0, 2160])
})

test('a number in the name of a day with other exercises means another day', () => {
  const logs = [trained('2026-03-01', planned('אימון 1', 0), '60×12')]
  const [bench] = planned('אימון 2', 0).exercises
  const others = ['סקוואט', 'חתירה'].map((name) => ({ ...bench!, name }))
  const plan = { day: 'אימון 2', exercises: [bench!, ...others] }
  // Adds two exercises that today's plan lacks. Only the bench press is shared then, so the number
  // in the name marks another day and its goal isn't carried on.
  const done = logs.map((log) => ({
    ...log,
    exercises: [...log.exercises, ...['מתח', 'תאומים'].map((name) => ({ name, sets: [] }))],
  }))
  expect(suggested(plan, { logs: done, dayNames: ['אימון 2'] }, '2026-03-08')).toBe('60 60 60')
  // The log has nothing but the bench press, which the plan contains, so the changed number
  // doesn't separate the days.
  expect(suggested(plan, { logs, dayNames: ['אימון 2'] }, '2026-03-08')).toBe('↑61.5 ↑61.5 ↑61.5')
  // With only the bench press today, there is nothing to compare, but it isn't the day's first workout.
  const onlyBench = trained('2026-03-08', planned('אימון 2', 0), '60×12')
  // `null` differs from the pair that starts with 0 in the test above.
  expect(volumesToCompare(onlyBench, done, ['אימון 2'])).toBeNull()
})

// How many letters differ doesn't decide it. Swapped or doubled letters, a missing preposition and
// other punctuation are tolerated, while one letter separates adductor from abductor and "DB" from
// "BB". An added word such as the equipment also makes another exercise.
test.each([
  ['לחצית כתפים', 'לחיצת כתפיים', true],
  ['חתירה מוט', 'חתירה במוט', true],
  ["לאנג'", 'לאנג׳', true],
  ['Chin-Up', 'chin up', true],
  ['DB press', 'BB press', false],
  ['Hack squat', 'Back squat', false],
  ['אבדקטור', 'אבדוקטור', true],
  ['אדוקטור', 'אבדוקטור', false],
  ['מכונת אדוקטורים', 'מכונת אבוקטורים', false],
  ['hip adduction', 'hip abduction', false],
  ['Aduktor', 'Abduktor', false],
  ['פושדאון בכבל', 'פולדאון בכבל', false],
  ['קרוס אובר למעלה', 'קרוס אובר מלמעלה', false],
  ['קפיצה לקופסה', 'קפיצה מקופסה', false],
  ['כפיפת ירכיים', 'כפיפת ברכיים', false],
  ['לחיצת חזה בישיבה', 'לחיצת חזה בשכיבה', false],
  ['לחיצת חזה', 'לחיצת חזה במשקולות', false],
])('%s and %s have the same weights: %s', (name, other, isSame) => {
  expect(isSameSpelling(name, other)).toBe(isSame)
  // The order of the names must not matter, since either may be the older spelling.
  expect(isSameSpelling(other, name)).toBe(isSame)
})
