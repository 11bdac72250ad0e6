import { expect, test } from 'vitest'
import { addDays } from '../calendar.ts'
import { deloadState } from './cycle-weeks.ts'
import { otherWeight } from './progression.ts'
import { finishedWorkout } from './workout-log.ts'
import { type SessionSet, startSession, swapExercise, type WorkoutSession } from './workout-session.ts'

const SQUAT = 'סקוואט'
const EXTENSION = 'פשיטת ברכיים'
const TYPES: Record<string, string> = { u: 'warm_up', w: 'working', f: 'failure' }

/** A warm-up, two working sets and a set to failure, with the coach's weight for the working sets. */
const plan = (coach = 0) => ({
  day: 'רגליים',
  exercises: [
    {
      name: SQUAT,
      sets: [...'uwwf'].map((type) => ({
        set_type: TYPES[type]!,
        reps_min: type === 'u' ? 12 : 6,
        reps_max: type === 'u' ? 15 : 8,
        recommended_kg: type === 'w' ? coach : 0,
      })),
    },
  ],
})

/** Fills the sets from `first` on. "–" leaves one out. */
const lift = (session: WorkoutSession, done: string, first = 0): WorkoutSession => ({
  ...session,
  exercises: session.exercises.map((exercise) => ({
    ...exercise,
    sets: exercise.sets.map((set, index) => {
      const [weight = '', reps = ''] = done.split(' ')[index - first]?.split('×') ?? []
      return reps ? { ...set, weight, reps, completed: true } : set
    }),
  })),
})

/** "80" for a weight, "↑81–81.5" for a step up, and "80→95" for another weight than the last one. */
function shown(set: SessionSet): string {
  if (set.is_progression) return `↑${set.suggested_kg}–${set.suggested_high}`
  return `${otherWeight(set) ? `${set.prev_weight}→` : ''}${set.suggested_kg}`
}

/** `day`: days since the first workout. `swap`: the number of sets before the exercise is replaced. */
const workouts: {
  what: string
  day: number
  suggests: string
  done: string
  coach?: number
  swap?: [sets: number, suggests: string, done: string]
}[] = [
  { what: 'the first workout', day: 0, suggests: '0 0 0 0', done: '25×15 80×8 77.5×8 75×8' },
  { what: 'without its warm-up', day: 7, suggests: '25 80 77.5 ↑76–76.5', done: '– 80×8 80×8 76×8' },
  { what: 'after that', day: 14, suggests: '25 80 80 ↑77–77.5', done: '25×15 82.5×7 82.5×7 77×8' },
  {
    what: 'a test of one repetition',
    day: 21,
    suggests: '25 82.5 82.5 ↑78–78.5',
    done: '27.5×15 120×1 – 130×1',
  },
  {
    what: 'with a swap after two sets',
    day: 28,
    suggests: '27.5 82.5 82.5 ↑78–78.5',
    done: '27.5×15 85×6',
    swap: [2, '0 0 0 0', '40×12 45×12'],
  },
  {
    what: 'with the same swap again',
    day: 35,
    suggests: '27.5 85 82.5 ↑78–78.5',
    done: '27.5×15 85×7',
    swap: [2, '0 40 40 ↑45.5–46', '40×12 45×12'],
  },
  {
    what: 'after a skipped week',
    day: 49,
    suggests: '27.5 85 82.5 ↑78–78.5',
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

test.each([undefined, 'mass'])(
  'over ten workouts with the goal %s, no set gets more than its kind has held, plus one step, unless the coach wrote it',
  (goal) => {
    const logs: Parameters<typeof startSession>[1]['logs'][number][] = []
    const held = new Map<string, number>()
    const isSafe = (name: string, { set_type, suggested_kg, suggested_high, recommended_kg }: SessionSet) =>
      suggested_kg === recommended_kg ||
      Math.max(suggested_kg, suggested_high) <= (held.get(`${name} ${set_type}`) ?? 0) * 1.025

    for (const { what, day, coach, suggests, done, swap } of workouts) {
      const log_date = addDays('2026-01-04', day)
      const start = Date.parse(`${log_date}T18:00:00Z`)
      const deload = deloadState({ start_date: '2026-03-08' }, log_date)
      const before = { logs, goal, deload }
      const suggestedIn = ({ exercises: [exercise] }: WorkoutSession) => {
        expect(
          exercise!.sets.filter((set) => !set.done_as && !isSafe(exercise!.name, set)),
          what,
        ).toEqual([])
        return exercise!.sets.map(shown).join(' ')
      }

      const started = startSession(plan(coach), before, start)
      const suggested = [suggestedIn(started)]
      let session = lift(started, done)
      if (swap) {
        session = swapExercise(session, 0, { id: 7, name: EXTENSION }, before)
        suggested.push(suggestedIn(session))
        session = lift(session, swap[2], swap[0])
      }
      if (!goal) expect([what, ...suggested]).toEqual([what, suggests, ...(swap ? [swap[1]] : [])])

      const { log } = finishedWorkout(session, start)
      expect(log.exercises.map(({ name }) => name)).toEqual(swap ? [SQUAT, EXTENSION] : [SQUAT])
      logs.unshift({ ...log, created_at: log.started_at })
      for (const { name, sets } of log.exercises)
        for (const { set_type, weight, reps } of sets)
          if (reps !== '1')
            held.set(`${name} ${set_type}`, Math.max(Number(weight), held.get(`${name} ${set_type}`) ?? 0))
    }
  },
)
