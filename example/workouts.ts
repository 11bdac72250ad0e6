/** Adds logged workouts: everybody follows their plan on their own weekdays, a little heavier from month to month. */
import type { ISql as Sql } from 'postgres'
import type { LoggedExercise } from '../domain/training/logged-set.ts'
import type { Day, TrainingPlan } from '../domain/training/plan.ts'
import { setsInShort } from '../domain/training/sets-notation.ts'
import { totalVolume } from '../domain/training/volume.ts'
import { roni } from './coaches.ts'
import { at, calendarDay, daysTo, hoursAgo, weekdayOf } from './days.ts'
import { addRows, signIn } from './rows.ts'
import { address, periods, type Trainee } from './trainees.ts'

/** The weekdays on which each trainee works out (0 is Sunday), and the time at which they finish. */
// biome-ignore format: a table reads best with a person on each line
const habits: Partial<Record<Trainee, [weekdays: string, time: string]>> = {
  uri: ['0135', '19:10'],
  dana: ['024', '08:50'],
  yuval: ['14', '20:40'],
  maya: ['03', '17:30'],
  noam: ['0235', '13:15'],
  shira: ['0134', '06:55'],
  tomer: ['26', '16:20'],
  lior: ['135', '06:45'],
  adi: ['024', '19:40'],
  rotem: ['146', '18:05'],
  guy: ['0246', '20:30'],
  eitan: ['03', '09:20'],
  hila: ['012345', '10:10'],
  omer: ['25', '21:50'],
  tal: ['135', '11:25'],
  ido: ['01346', '17:45'],
  noga: ['024', '15:30'],
  amir: ['136', '14:10'],
  karin: ['0246', '08:15'],
  zehava: ['03', '10:00'],
  svetlana: ['14', '11:10'],
  itamar: ['03', '18:20'],
  michal: ['0123456', '20:50'],
  ronit: ['135', '09:40'],
  meital: ['0246', '18:30'],
  lihi: ['14', '17:15'],
  yosef: ['25', '10:20'],
}

/** Trainees who have just finished a workout: how many hours ago, and which day of the plan it was. */
const today: Partial<Record<Trainee, [hours: number, planDay: number]>> = {
  uri: [0.4, 0],
  shira: [0.6, 2],
  amir: [0.9, 2],
}

/** Trainees who are getting weaker: for this many weeks, they do one repetition fewer each week. */
const tired: Partial<Record<Trainee, number>> = { adi: 4 }

/** Heavy attempts after the planned sets. */
const attempts: [trainee: Trainee, day: number, exercise: string, weight: string, reps: string][] = [
  ['uri', 0, 'לחיצת חזה בשכיבה עם מוט', '100', '1'],
  ['amir', 0, 'סקוואט עם מוט על הגב', '95', '6'],
  ['ido', -4, 'סקוואט עם מוט על הגב', '140', '6'],
  ['guy', -11, 'סקוואט עם מוט על הגב', '190', '1'],
]

export async function workouts(sql: Sql) {
  const plans = await sql<{ client_email: string; plan: TrainingPlan; joined: string; seen: string }[]>`
    select client_email, plan, to_char(created_at at time zone 'Asia/Jerusalem', 'YYYY-MM-DD') as joined,
      to_char(last_seen at time zone 'Asia/Jerusalem', 'YYYY-MM-DD') as seen
    from training_plans join clients on email = client_email`
  const logs = plans.flatMap(({ client_email, plan, joined, seen }) => {
    const { trainee, frozen } = periods.find(({ email }) => email === client_email)!
    const last = frozen ? frozen.left - frozen.days : daysTo(seen)
    const sessions = sessionsOf(trainee, Math.max(daysTo(joined), -182), Math.min(last, 0))
    const [, planDay = 0] = today[trainee] ?? []
    return sessions.map(({ day, finished }, sessionsAgo) => {
      const { days, weeksLeft } = planOn(plan, day)
      const planned = days[(((planDay - sessionsAgo) % days.length) + days.length) % days.length]!
      return {
        client_email,
        log_date: calendarDay(day),
        created_at: finished,
        ...logged(planned, weeksLeft, day, Math.max(0, Math.ceil((tired[trainee] ?? 0) + day / 7))),
      }
    })
  })
  for (const attempt of attempts) addAttempt(logs, attempt)
  sendInParts(logs)
  await addRows(
    sql,
    'workout_logs',
    logs.reverse().map((log) => ({ ...log, total_volume: Math.round(totalVolume(log.exercises)) })),
  )
  // The coach gives Rotem lighter weeks from today on.
  await signIn(sql, roni)
  await sql`select start_deload(${address('rotem')})`
  await signIn(sql, '')
}

/** Returns the days on which the trainee worked out, latest first. A few are missed. */
function sessionsOf(trainee: Trainee, first: number, last: number) {
  const [weekdays, time] = habits[trainee] ?? ['', '']
  const sessions = []
  if (today[trainee]) sessions.push({ day: 0, finished: hoursAgo(today[trainee][0]) })
  for (let day = last - 1; day >= first; day--) {
    const isMissed = day % 17 === 0 || day % 23 === 0
    if (weekdays.includes(String(weekdayOf(day))) && !isMissed)
      sessions.push({ day, finished: at(day, time) })
  }
  return sessions
}

/** Returns the plan that was valid on that day, and for how many more weeks it was. */
function planOn({ active, archive }: TrainingPlan, day: number) {
  const replaced = archive.find(({ archived_at }) => daysTo(archived_at.slice(0, 10)) > day)
  const until = replaced ? daysTo(replaced.archived_at.slice(0, 10)) : 0
  return { days: (replaced?.days ?? active) as Day[], weeksLeft: Math.floor((until - day) / 7) }
}

/**
 * Returns the log of a workout. Weights reach the planned ones by the plan's end, and the last sets have fewer reps.
 * `missing`: how many more reps a tired trainee leaves out in each set.
 */
function logged(
  { day: day_name, exercises, est_min = 45 }: Day,
  weeksLeft: number,
  day: number,
  missing: number,
) {
  const share = Math.max(0.75, 1 - weeksLeft * 0.012)
  const minutes = est_min + ((day * 7) % 13) + 4
  return {
    day_name,
    minutes,
    notes: `משך אימון: ${minutes} דקות · יעד ${est_min} דקות`,
    exercises: exercises.map(({ name, sets }) => ({
      name,
      planned: setsInShort(sets),
      sets: sets.map(({ set_type = 'working', reps_min = 0, reps_max = 0, recommended_kg = 0 }, index) => {
        const kilos = Math.round((recommended_kg * share) / 2.5) * 2.5
        const reps = Math.max(reps_min, reps_max - index - (day % 2 ? 0 : 1)) - missing
        const isTimed = set_type === 'timed'
        return {
          weight: kilos ? String(kilos) : '',
          reps: isTimed ? '' : String(reps),
          completed: true,
          set_type,
          reps_min,
          reps_max,
          recommended_kg,
        }
      }),
    })),
  }
}

interface Logged {
  client_email: string
  log_date: string
  exercises: LoggedExercise[]
  minutes: number
  notes: string
  created_at: string
}

/** Splits Lior's last workout: he pressed "finish" in the middle of it, and then went on. */
function sendInParts(logs: Logged[]) {
  const index = logs.findIndex(({ client_email }) => client_email === address('lior'))
  const whole = logs[index]!
  const part = (from: number, to: number | undefined, minutes: number, time: string) => ({
    ...whole,
    exercises: whole.exercises.slice(from, to),
    minutes,
    notes: `משך אימון: ${minutes} דקות`,
    created_at: at(daysTo(whole.log_date), time),
  })
  logs.splice(index, 1, part(2, undefined, 41, '06:45'), part(0, 2, 23, '06:04'))
}

/** Adds the attempt to the latest workout with this exercise, up to that day. */
function addAttempt(logs: Logged[], [trainee, day, name, weight, reps]: (typeof attempts)[number]) {
  const log = logs
    .filter((log) => log.client_email === address(trainee) && log.log_date <= calendarDay(day))
    .flatMap(({ exercises }) => exercises)
    .find((exercise) => exercise.name === name)
  log?.sets.push({ weight, reps, completed: true, set_type: 'working' })
}
