/*
 * Follows a workout from typed sets to its log, and from there to records, messages and the
 * comparison with earlier workouts. `session` builds a started workout from short texts,
 * `finishedWorkout` turns it into a log, and `stored` makes such a log look like a row of the
 * history. Most expected numbers are volumes, weight times repetitions, and can be worked out from
 * those texts.
 */
import { expect, test } from 'vitest'
import {
  finishedWorkout,
  noticeData,
  personalRecords,
  pushTexts,
  recordNote,
  recordsToShare,
  volumesToCompare,
  workoutsBefore,
} from './workout-log.ts'
import { changedNow, endOf, startSession, swapExercise, trainedFor } from './workout-session.ts'

const START = Date.parse('2026-03-04T21:30:00Z') // 23:30 in Israel

/** Sets as typed: "100×5" is completed, "100×5?" is filled but not completed, "" is untouched. */
function session(exercises: [name: string, ...sets: string[]][], est_min = 0) {
  const started = startSession(
    {
      day: 'רגליים',
      est_min,
      exercises: exercises.map(([name, ...sets]) => ({ name, sets: `${sets.length}x8` })),
    },
    { logs: [] },
    START,
  )
  // The plan asks for as many sets as there are texts, so each set finds its own text at the same
  // index. An empty text therefore still adds a planned set.
  for (const [i, [, ...typed]] of exercises.entries())
    started.exercises[i]!.sets.forEach((set, index) => {
      const [weight = '', reps = ''] = typed[index]!.replace('?', '').split('×')
      Object.assign(set, { weight, reps, completed: !!typed[index] && !typed[index]!.endsWith('?') })
    })
  return started
}
/**
 * The 59 seconds check that minutes are rounded down.
 */
const minutesLater = (minutes: number) => START + minutes * 60_000 + 59_000

test('completed and filled sets are logged as typed, untouched ones are left out', () => {
  const { log } = finishedWorkout(
    session([
      ['סקוואט', '40×10', '100×5', '72,5×8?', ''],
      ['מתח', '×', '×12?'],
      ['תאומים', '', ''],
    ]),
    minutesLater(47),
  )
  const asPlanned = { set_type: 'working', reps_min: 8, reps_max: 8, recommended_kg: 0 }
  expect(log.exercises).toEqual([
    {
      name: 'סקוואט',
      planned: '4×8',
      sets: [
        { weight: '40', reps: '10', completed: true, number: 0, ...asPlanned },
        { weight: '100', reps: '5', completed: true, number: 1, ...asPlanned },
        { weight: '72.5', reps: '8', completed: false, number: 2, ...asPlanned },
      ],
    },
    {
      name: 'מתח',
      planned: '2×8',
      sets: [
        { weight: '', reps: '', completed: true, number: 0, ...asPlanned },
        { weight: '', reps: '12', completed: false, number: 1, ...asPlanned },
      ],
    },
  ])
  // 400 + 500 + 72.5 × 8 = 1480, so a filled set counts even if it isn't completed. The workout
  // began on 4 March in Israel, but its end, after midnight, decides the date.
  expect(log).toMatchObject({
    total_volume: 1480,
    minutes: 47,
    notes: 'משך אימון: 47 דקות',
    log_date: '2026-03-05',
    started_at: '2026-03-04T21:30:00.000Z',
  })
})

test.each([
  [45, 47, 'משך אימון: 47 דקות · יעד 45 דקות', 'רגליים — 47 דקות · בזמן ✓'],
  [45, 52, 'משך אימון: 52 דקות · יעד 45 דקות', 'רגליים — 52 דקות · איטי ב-7 דק׳'],
  [0, 52, 'משך אימון: 52 דקות', 'רגליים — 52 דקות'],
])('planned %i minutes, took %i: %s', (planned, took, notes, body) => {
  const finished = finishedWorkout(session([['מתח', '×8']], planned), minutesLater(took))
  expect(finished.log.notes).toBe(notes)
  expect(pushTexts('דנה', finished, [])).toEqual({ title: 'דנה סיים אימון', body })
  // Spreading a `planned` of 0 adds no keys, just as a workout without planned minutes has no
  // pace. With 45 planned minutes, up to 50 are in time, hence the 51.
  expect(noticeData(finished, [])).toEqual({
    day_name: 'רגליים',
    duration_min: took,
    exercises_count: 1,
    prs: [],
    ...(planned && { est_min: planned, pace_ok: took < 51, over_min: took - planned }),
  })
})

test('day and minutes are those of the first press on "finish", even when the log is saved later', () => {
  const ended = { ...session([['מתח', '×8']]), endedAt: START + 20 * 60_000 }
  const { log } = finishedWorkout(ended, minutesLater(600))
  expect([log.log_date, log.minutes]).toEqual(['2026-03-04', 20])
})

// Minutes count from the start at 23:30. In the first case the training ends with the change at
// minute 40, ten minutes past midnight, and not at 2900. A pause of 90 minutes still counts, as
// the second case shows. In the third, the time before the change at 2880 is dropped: 2920 - 2880
// = 40.
test.each([
  ['finished two days late', [10, 40], 2900, '2026-03-05', 40],
  ['finished after a long stretch without a set', [10], 100, '2026-03-05', 100],
  ['opened two days before it began', [2880, 2910], 2920, '2026-03-07', 40],
])('a workout %s has the day and minutes of the training', (_name, changes, finish, day, minutes) => {
  const at = (minute: number) => START + minute * 60_000
  const left = changes.reduce((kept, minute) => changedNow(kept, at(minute)), session([['מתח', '×8']]))
  const finished = finishedWorkout({ ...left, endedAt: endOf(left, at(finish)) })
  expect(trainedFor(left, at(finish))).toBe(minutes * 60_000) // what the workout's clock shows
  expect([finished.log.log_date, finished.log.minutes]).toEqual([day, minutes])
})

/**
 * Without a start, `workoutsBefore` keeps the row as an earlier one. No end is passed either, so
 * date and minutes come from the real clock: tests should rely only on exercises and volumes.
 */
const stored = (exercises: [name: string, ...sets: string[]][], day_name = 'רגליים') => ({
  ...finishedWorkout(session(exercises)).log,
  day_name,
  started_at: null,
})

test('a record is an estimate above all earlier ones for exactly this name, once for each exercise', () => {
  const { log } = finishedWorkout(
    session([
      ['סקוואט', '100×5', '110×3'],
      ['לחיצת חזה', '80×5'],
      ['מתח', '×12'],
      ['סקוואט', '100×8?'],
      ['דדליפט', '60×8'],
    ]),
  )
  const history = [
    stored([
      ['סקוואט', '100×5'],
      ['לחיצת חזה', '80×5'],
    ]),
    stored([['סקוואט ', '200×5']], 'גב'),
  ]
  // The squat's best set is the uncompleted 100×8 in its second entry, 126.7 against 116.7 before.
  // The 200×5 doesn't count, as its name ends in a space. An equal estimate, as in the bench
  // press, is no record, nor is a set without a weight. The deadlift has no history, so its first
  // estimate is one.
  const records = personalRecords(log.exercises, history)
  expect(records).toEqual([
    { exercise: 'סקוואט', orm: 126.7 },
    { exercise: 'דדליפט', orm: 76 },
  ])
  expect(recordNote(records[0]!, log.exercises)).toBe('🏆 שיא חדש! 100×8 (≈127 ק"ג 1RM)')
  expect(pushTexts('דנה', finishedWorkout(session([])), records).body).toContain(' 🏆 שיא בסקוואט!')
  // The records are passed in reverse to show that the text sorts them, highest first.
  expect(recordsToShare(records.toReversed())).toBe(
    '💥 שיא אישי חדש! סקוואט — 127 ק״ג (1RM משוער) · דדליפט — 76 ק״ג (1RM משוער) 💪 #Zorvane',
  )
})

test('earlier workouts include neither later ones nor the same workout saved before', () => {
  const { log } = finishedWorkout(session([['סקוואט', '100×5']]))
  const before = stored([['סקוואט', '76.85×7']])
  // The second row is the same moment as the log's start, but written differently, so starts must
  // be compared as times and not as text.
  const history = [
    { ...stored([['סקוואט', '200×5']]), started_at: '2026-03-05T07:00:00+00:00' },
    { ...log, started_at: '2026-03-04T21:30:00+00:00' },
    { ...before, total_volume: null },
  ]
  const earlier = workoutsBefore(history, log)
  expect(earlier).toHaveLength(1)
  expect(personalRecords(log.exercises, earlier)).toHaveLength(1)
  // Whole kg, like the new workout's volume. Otherwise an identical workout would look like a decline.
  expect(volumesToCompare(log, earlier)).toEqual([538, 500])
  // No earlier workout counts as the same day, so the first number is 0.
  expect(volumesToCompare({ ...log, day_name: 'גב' }, earlier)).toEqual([0, 500])
  const onlyTicked = { day_name: 'רגליים', exercises: [], total_volume: 0 }
  // The newest workout has no sets to compare, so the search goes on to the one before it.
  expect(volumesToCompare(log, [onlyTicked, ...earlier])).toEqual([538, 500])
})

// The last workout has 1000 + 200 + 500 = 1700 kg. Only exercises with the same name and planned
// sets are compared: with one swapped, 200 + 500 against 220 + 500. An extra empty set changes the
// plan to 2×8, so the squat drops out. With one shared exercise out of three, more than half
// differ and the result is null.
test.each<[what: string, done: [name: string, ...sets: string[]][], volumes: [number, number] | null]>([
  [
    'all of it',
    [
      ['סקוואט', '100×11'],
      ['מתח', '20×10'],
      ['תאומים', '50×10'],
    ],
    [1700, 1800],
  ],
  [
    'one exercise left out',
    [
      ['סקוואט', '100×11'],
      ['מתח', '20×10'],
    ],
    [1200, 1300],
  ],
  [
    'one swapped',
    [
      ['האק', '300×10'],
      ['מתח', '20×11'],
      ['תאומים', '50×10'],
    ],
    [700, 720],
  ],
  [
    'one planned otherwise',
    [
      ['סקוואט', '100×11', ''],
      ['מתח', '20×9'],
      ['תאומים', '50×10'],
    ],
    [700, 680],
  ],
  ['most left out', [['תאומים', '50×10']], null],
  [
    'most swapped',
    [
      ['האק', '300×10'],
      ['חתירה', '20×10'],
      ['תאומים', '50×10'],
    ],
    null,
  ],
])('a workout is compared in the exercises that it shares with the last one: %s', (_what, done, volumes) => {
  const last = stored([
    ['סקוואט', '100×10'],
    ['מתח', '20×10'],
    ['תאומים', '50×10'],
  ])
  expect(volumesToCompare(finishedWorkout(session(done)).log, [last])).toEqual(volumes)
})

test('an exercise that was replaced halfway is not compared with a whole one', () => {
  // Below 50 kg the second squat set stays empty, so there is still a set left to do under the new
  // name.
  const twice = (kilos: number): Parameters<typeof session>[0] => [
    ['סקוואט', '100×10', kilos < 50 ? '' : '100×10'],
    ['מתח', `${kilos}×10`, ''],
    ['תאומים', '50×10', ''],
  ]
  const replaced = swapExercise(session(twice(22)), 0, { id: 7, name: 'האק' }, { logs: [] })
  replaced.exercises[0]!.sets[1]!.reps = '10'
  const { log } = finishedWorkout(replaced)
  expect(log.exercises.map(({ name, planned }) => `${name} ${planned}`)).toEqual([
    'סקוואט 1×8',
    'האק 1×8',
    'מתח 2×8',
    'תאומים 2×8',
  ])
  // The log has four entries and shares two with the last workout, just enough to compare them:
  // 500 + 500 against 220 + 500. The squat drops out because it was planned as 2×8 before and as
  // 1×8 now.
  expect(volumesToCompare(log, [stored(twice(50))])).toEqual([1000, 720])
})

test('the lighter weeks of a deload are not compared with the workouts before it', () => {
  const logOf = (kilos: number, pct?: number) =>
    finishedWorkout({
      ...session([['סקוואט', `${kilos}×10`]]),
      deload: pct ? { week: 1, pct } : null,
    }).log
  // A `pct` of 100 doesn't count as light, so the last workout is compared with the lighter one
  // before it. The reverse, a light workout after a full one, gives null.
  const [full, first, second, last] = [logOf(100), logOf(85, 85), logOf(90, 90), logOf(100, 100)]
  expect(volumesToCompare(first!, [full!])).toBeNull()
  expect(volumesToCompare(second!, [first!, full!])).toEqual([850, 900])
  expect(volumesToCompare(last!, [second!, first!, full!])).toEqual([900, 1000])
})
