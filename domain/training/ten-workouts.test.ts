/*
 * Plays whole training histories through the real session code and checks the weights that it
 * suggests. For each `Workout`, `train` builds the plan, starts a session, compares the
 * suggestions with the expected text, fills in the lifted sets, and puts the finished log before
 * the older ones, where the next workout finds it. Later rows therefore depend on what earlier
 * rows lifted. The last tests use the same helpers to check `doubtfulNumbers`.
 */
import { expect, test } from 'vitest'
import { addDays } from '../calendar.ts'
import { deloadState } from './cycle-weeks.ts'
import { kilosOf, repsOf } from './logged-set.ts'
import { otherWeight } from './progression.ts'
import { doubtfulNumbers, finishedWorkout } from './workout-log.ts'
import { type SessionSet, startSession, swapExercise, type WorkoutSession } from './workout-session.ts'

const SQUAT = 'סקוואט'
const EXTENSION = 'פשיטת ברכיים'
/**
 * The letters of the string "uwwf" in `plan`, one for each set.
 */
const TYPES: Record<string, string> = { u: 'warm_up', w: 'working', f: 'failure' }

/**
 * One row of a simulated history. The rows must be in the order of their days, because each
 * finished log goes to the front of the list.
 */
interface Workout {
  what: string
  /** Days since the first workout. */
  day: number
  /**
   * What `shown` writes for each set, separated by spaces. The recovery week expects two sets in
   * place of four.
   */
  suggests: string
  /**
   * Weight×repetitions for each set, separated by spaces. Sets missing at the end stay unfinished.
   */
  done: string
  /** The coach's weight for the working sets, and the repetitions. */
  coach?: number
  /**
   * 6 to 8 when left out. The warm-up keeps its own 12 to 15.
   */
  reps?: [least: number, most: number]
  /** The number of sets before the exercise is replaced. */
  swap?: [sets: number, suggests: string, done: string]
  /** The coach has added an exercise to the day. */
  added?: boolean
}

/** A warm-up, two working sets and a set to failure. */
const plan = ({ coach = 0, reps: [reps_min, reps_max] = [6, 8], added }: Workout) => ({
  day: 'רגליים',
  exercises: [SQUAT, ...(added ? [EXTENSION] : [])].map((name) => ({
    name,
    sets: [...'uwwf'].map((type) => ({
      set_type: TYPES[type]!,
      ...(type === 'u' ? { reps_min: 12, reps_max: 15 } : { reps_min, reps_max }),
      recommended_kg: type === 'w' ? coach : 0,
    })),
  })),
})

/** Fills the sets of the first exercise from `first` on. "–" leaves one out. */
const lift = (session: WorkoutSession, done: string, first = 0): WorkoutSession => ({
  ...session,
  exercises: session.exercises.map((exercise, nth) => ({
    ...exercise,
    sets: exercise.sets.map((set, index) => {
      // "–" has no "×", so it leaves `reps` empty and the set is skipped. So is a set before
      // `first`, whose negative index finds nothing. With `first` 2, the third set takes the first
      // entry.
      const [weight = '', reps = ''] = done.split(' ')[index - first]?.split('×') ?? []
      // `nth` is 0 for the first exercise, the only one that is filled.
      return reps && !nth ? { ...set, weight, reps, completed: true } : set
    }),
  })),
})

/** "80" for a weight, "↑81–81.5" for a step up, and "80→95" for another weight than the last one. */
function shown(set: SessionSet): string {
  const { suggested_kg: low, suggested_high: high } = set
  // `high` is 0 when a single weight is suggested: "↑82", but "↑76–76.5" for a range.
  if (set.is_progression) return `↑${low}${high ? `–${high}` : ''}`
  return `${otherWeight(set) ? `${set.prev_weight}→` : ''}${low}`
}

type Log = ReturnType<typeof finishedWorkout>['log']

/** The most that somebody can do: by Epley's formula from the last three workouts, plus one step. */
function limit(name: string, { reps_min }: SessionSet, logs: readonly Log[]): number {
  // The logs are newest first, so this takes the last three workouts that include the exercise,
  // however many others lie between them.
  const recent = logs.flatMap(({ exercises }) => exercises.filter((done) => done.name === name)).slice(0, 3)
  // Turns each set into the weight it shows for `reps_min` repetitions. 122.5 kg lifted 5 times is
  // worth 122.5 × 35 / 42 = 102.1 kg for 12 repetitions.
  const able = recent
    .flatMap(({ sets }) => sets)
    .map(({ weight, reps }) => (kilosOf(weight) * (30 + repsOf(reps))) / (30 + reps_min))
  // The 0 covers an exercise that has no logs, where `Math.max` of nothing would be -Infinity.
  const most = Math.max(0, ...able)
  // A step is 1 kg below 20 kg and 2.5 kg from there on, until 2.5% is more, which is above 100
  // kg. At 120 kg it is 3 kg.
  return most + Math.max(most < 20 ? 1 : 2.5, most * 0.025)
}

/**
 * Without `isTold` the suggestions are not compared with the rows' texts, but the limit and the
 * logged names are still checked.
 */
function train(workouts: readonly Workout[], goal?: string, isTold = true): void {
  const logs: Log[] = []
  for (const workout of workouts) {
    const { what, day, suggests, done, swap } = workout
    const log_date = addDays('2026-01-04', day)
    const start = Date.parse(`${log_date}T18:00:00Z`)
    // 8 March is 63 days after the first date, so the rows with day 63 fall in the recovery week.
    const deload = deloadState({ start_date: '2026-03-08' }, log_date)
    // Holds the `logs` array itself. The current workout is added to it only at the end of the
    // loop, so a swap sees the same history as the start did.
    const before = { logs, goal, deload }
    const suggestedIn = ({ exercises: [exercise] }: WorkoutSession) => {
      // A set that suggests exactly the coach's weight is exempt, because the coach may go beyond
      // what was shown. On day 56 the coach's 95 kg is suggested, although the best earlier set,
      // 85×8, allows only 85 × 38 / 36 + 2.5 = 92.2.
      const tooMuch = exercise!.sets.filter(
        (set) =>
          !set.done_as &&
          set.suggested_kg !== set.recommended_kg &&
          Math.max(set.suggested_kg, set.suggested_high) > limit(exercise!.name, set, logs),
      )
      // Compares with an empty list, so that a failure prints the offending sets along with the
      // workout's name.
      expect(tooMuch, what).toEqual([])
      return exercise!.sets.map(shown).join(' ')
    }

    const started = startSession(plan(workout), before, start)
    const suggested = [suggestedIn(started)]
    let session = lift(started, done)
    if (swap) {
      // The replacement takes the first place in the session, where `suggestedIn` and `lift` look
      // for it.
      session = swapExercise(session, 0, { id: 7, name: EXTENSION }, before)
      suggested.push(suggestedIn(session))
      // The new exercise again shows four sets, so filling starts after the `swap[0]` sets that
      // were already done as squats.
      session = lift(session, swap[2], swap[0])
    }
    // `what` is part of both arrays, so that a failure tells which workout it was.
    if (isTold) expect([what, ...suggested]).toEqual([what, suggests, ...(swap ? [swap[1]] : [])])

    const { log } = finishedWorkout(session, start)
    // An exercise that the coach added is not expected here: `lift` leaves its sets unfinished,
    // and it stays out of the log.
    expect(log.exercises.map(({ name }) => name)).toEqual(swap ? [SQUAT, EXTENSION] : [SQUAT])
    // Newest first, the order that `limit` relies on when it takes the first three.
    logs.unshift(log)
  }
}

const tenWorkouts: Workout[] = [
  { what: 'the first workout', day: 0, suggests: '0 0 0 0', done: '25×15 80×8 77.5×8 75×8' },
  { what: 'without its warm-up', day: 7, suggests: '25 ↑82 ↑79.5 ↑76–76.5', done: '– 80×8 80×7 76×8' },
  { what: 'after that', day: 14, suggests: '25 ↑82 80 ↑77–77.5', done: '25×15 82.5×7 82.5×7 77×8' },
  {
    what: 'a test of one repetition',
    day: 21,
    suggests: '25 82.5 82.5 ↑78–78.5',
    done: '27.5×15 120×1 – 130×1',
  },
  {
    what: 'with a swap after two sets',
    day: 28,
    suggests: '27.5 120→82.5 82.5 130→78',
    done: '27.5×15 85×6',
    swap: [2, '0 0 0 0', '40×12 45×12'],
  },
  {
    what: 'with the same swap again',
    day: 35,
    suggests: '27.5 85 82.5 130→78',
    done: '27.5×15 85×7',
    swap: [2, '0 ↑41 ↑41 ↑45.5–46', '40×12 45×12'],
  },
  {
    what: 'after a skipped week',
    day: 49,
    suggests: '27.5 85 85 130→78',
    done: '27.5×15 85×8 85×8 80×8',
  },
  {
    what: 'with weights that the coach has raised',
    day: 56,
    coach: 95,
    suggests: '27.5 85→95 85→95 ↑81–81.5',
    done: '30×15 95×6 95×6 80×8',
  },
  { what: 'in the recovery week', day: 63, coach: 95, suggests: '30→23 95→72', done: '22.5×15 72×8' },
  {
    what: 'in the week after it',
    day: 70,
    coach: 95,
    suggests: '30→25.5 95→81 95→81 80→68',
    done: '25×15 80×8 80×8 67.5×8',
  },
]

/** By what happens: the goal, and the workouts in the order of `Workout`. */
const others: Record<string, Workout[]> = {
  'the coach changes the repetitions': [
    { day: 0, reps: [5, 5], what: 'of 5', suggests: '0 0 0 0', done: '60×12 122.5×5 122.5×5 120×5' },
    {
      day: 7,
      reps: [12, 15],
      what: 'to 12',
      suggests: '60 122.5→102 122.5→102 120→100',
      done: '60×12 100×12 100×12 95×13',
    },
    {
      day: 14,
      reps: [8, 8],
      what: 'to 8',
      suggests: '60 ↑102.5 ↑102.5 ↑96–97',
      done: '60×12 105×8 105×8 97×8',
    },
    {
      day: 21,
      reps: [20, 20],
      what: 'to 20',
      suggests: '60 105→79.5 105→79.5 97→73.5',
      done: '60×12 80×20 80×20 72.5×20',
    },
    { day: 28, reps: [5, 5], what: 'to 5', suggests: '60 ↑82 ↑82 ↑73–74', done: '60×12 130×3 130×3 120×3' },
  ],
  'a test of three repetitions is all there is': [
    { day: 0, what: 'the test', suggests: '0 0 0 0', done: '60×12 180×3 180×3 180×3' },
    { day: 7, what: 'after it', suggests: '60 180→165 180→165 180→165', done: '60×12 160×8 160×8 160×8' },
  ],
  'the trainee has a break': [
    { day: 0, what: 'before', suggests: '0 0 0 0', done: '40×12 100×8 100×7 90×8' },
    { day: 35, what: 'of 5 weeks', suggests: '40→34 100→85 100→85 90→76.5', done: '35×12 85×7 85×7 75×7' },
    { day: 42, what: 'a week later', suggests: '35 85 85 ↑76–76.5', done: '35×12 87.5×7 87.5×7 77.5×7' },
    { day: 126, what: 'of 12 weeks', suggests: '35→26.5 87.5→66.5 87.5→66.5 77.5→59', done: '25×12 65×8' },
  ],
  'the trainee stops in the recovery week': [
    { day: 60, what: 'before', suggests: '0 0 0 0', done: '40×12 100×7 100×7 90×7' },
    { day: 63, what: 'in it', suggests: '40→30.5 100→76', done: '30×12 76×7' },
    { day: 91, what: 'after 4 weeks', suggests: '30 76 76 90→76.5', done: '30×12 76×7' },
  ],
  'the coach adds an exercise': [
    { day: 0, coach: 40, what: 'as planned', suggests: '0 40 40 0', done: '20×12 60×7 60×7 60×7' },
    { day: 7, coach: 40, added: true, what: 'after it', suggests: '20 60 60 ↑60.5–61', done: '20×12 60×7' },
  ],
}

/** With the goal "mass". */
const injury: Workout[] = [
  { day: 0, what: 'before it', suggests: '0 0 0 0', done: '40×12 100×7 100×7 90×7' },
  { day: 7, what: 'the first light workout', suggests: '40 100 100 ↑91–92', done: '20×12 50×7 50×7 45×7' },
  { day: 14, what: 'after one', suggests: '20→40 50→100 50→100 45→91', done: '20×12 52.5×7 52.5×7 45×7' },
  { day: 21, what: 'after two', suggests: '20 52.5 52.5 ↑45.5–46', done: '20×12 55×7 55×7 45×7' },
]

test('over ten workouts, no set asks for more than the last three show, plus one step', () => {
  train(tenWorkouts)
  // The texts in the rows hold for no goal, so this run with "mass" checks the limit and not the
  // exact weights.
  train(tenWorkouts, 'mass', false)
})

test.each(Object.entries(others))('nor does it when %s', (_what, workouts) => train(workouts))

// One light workout is not enough: 50 lifted still gives 50→100. After the second one the
// suggestion stays at the 52.5 that was lifted.
test('with the goal "mass", weights stay low while an injury lasts', () => train(injury, 'mass'))

test('a weight without its decimal point is found before it is stored', () => {
  // The first set of each text fills the warm-up. In `second`, 925 is therefore the only working
  // set and has none beside it to compare with, while `only` also has a working set of 92.5.
  const [first, second, only] = ['25×15 90×8', '92.5×7 925×8', '20×15 92.5×7 925×8'].map(
    (done) => finishedWorkout(lift(startSession(plan(tenWorkouts[0]!), { logs: [] }), done)).log,
  )
  expect(doubtfulNumbers(second!.exercises, [first!])).toEqual([
    { exercise: SQUAT, of: 'kilos', typed: 925, highest: 90 },
  ])
  expect(doubtfulNumbers(first!.exercises, [first!])).toEqual([])
  // In the first workout with an exercise, only working sets say what is usual.
  expect(doubtfulNumbers(second!.exercises, [])).toEqual([])
  expect(doubtfulNumbers(only!.exercises, [])).toEqual([
    { exercise: SQUAT, of: 'kilos', typed: 925, highest: 92.5 },
  ])
})

// The highest is 15 because the warm-up counts too: 25×15 in the earlier workout, or the planned
// 12 to 15 when there is none. 28 is also above 15, but at 40 kg against an earlier 90 it is
// believable.
test.each([
  ['12 as 120', '90×120', [{ typed: 120, highest: 15 }]],
  ['8 as 88, in the second set', '90×8 90×88', [{ typed: 88, highest: 15 }]],
  ['a light set with many repetitions', '40×28', []],
])('repetitions that cannot be are found before they are stored: %s', (_what, done, found) => {
  // `${done}` in the array is the test case's text, while the `done` inside the callback is each
  // whole workout.
  const [first, second] = ['25×15 90×8', `20×15 ${done}`].map(
    (done) => finishedWorkout(lift(startSession(plan(tenWorkouts[0]!), { logs: [] }), done)).log,
  )
  const doubts = found.map((doubt) => ({ exercise: SQUAT, of: 'reps', ...doubt }))
  expect(doubtfulNumbers(second!.exercises, [first!])).toEqual(doubts)
  // In the first workout with an exercise, the planned ones say what is usual.
  expect(doubtfulNumbers(second!.exercises, []).map(({ typed }) => typed)).toEqual(
    found.map(({ typed }) => typed),
  )
})
