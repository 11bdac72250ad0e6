/**
 * Finds the earlier workouts on which the weights of an exercise build. The rules, in the order in which they apply:
 *
 * 1. Twice in a day: if a day has squats of 3 and of 10 repetitions, each builds on its own earlier sets (`loggedFor`).
 * 2. Rest: after five weeks without squats, 100 kg become 85 (`restsAround`, `liftedIn`).
 * 3. Deload: in its first week, 62.5 kg become 47.5 (`liftedIn`). Afterwards, the 47.5 kg count only if nothing else is
 *    known (`countedFor`).
 * 4. The same day: "כוח" and "קל" each build on their own workouts. "שבוע 13" goes on from "שבוע 12" (`sameDay`). If the plan
 *    has two days "דחיפה", those with the planned repetitions count (`withPlannedReps`).
 * 5. Another day: a new, renamed or copied one builds on the one that is most like it, but never raises the weight. 60 kg ×
 *    12 there are 60 kg here, not 61.5 (`countedFor`, `ofOtherDay`).
 * 6. Pain: after a note on pain at 60 kg, no day asks for more than 60, until a workout has passed without one
 *    (`isPainful`). If the trainee stopped in the warm-up, no set asks for more than that (`whereItHurt`). If they went down to
 *    30 kg, the 60 return neither from earlier sets and other days nor from the coach's weight in an older copy of the day
 *    (`afterPain`), however many other workouts have followed (`logsWith`).
 */
import { currentDay, daysBetween } from '../calendar.ts'
import { highest } from '../highest.ts'
import { afterPain, type Done, type MostFor, type Pain } from './after-pain.ts'
import { type Deload, percentAfterRest } from './cycle-weeks.ts'
import {
  earlierSets,
  inHalves,
  isSameGoal,
  type Lifted,
  type PlannedSet,
  RECENT,
  repsGoal,
} from './earlier-sets.ts'
import { isSameSpelling } from './exercise-spelling.ts'
import { kilosOf, type LoggedExercise, type LoggedSet, readExercises, repsOf } from './logged-set.ts'
import { type PlanDay, sameDay } from './same-day.ts'
import { numberInKind, setKindOf, setTypeOf } from './sets.ts'
import {
  isPainful,
  isSince,
  lastPain,
  logsWith,
  type PastLog,
  type TrainedBefore,
  wasLeftOut,
} from './trained-before.ts'

/** What earlier workouts say about an exercise. */
interface EarlierWorkouts {
  /** The sets to build on, by workout. */
  counted: readonly (readonly Lifted[])[]
  /** The exercise hurt the last time. */
  hurts: boolean
  mostFor: MostFor
}

/**
 * Returns a function that finds the earlier workouts for one of the day's exercises: the `nth` of those with its name.
 * `planned` has the sets of each. Null if the exercise may have hurt, and what was lifted since hasn't loaded.
 */
export function earlierWorkouts(day: PlanDay, before: TrainedBefore, startTime: number) {
  const { deload } = before
  const today = currentDay(new Date(startTime))
  const isOfDay = sameDay(day, before.dayNames)
  const namesakes = before.dayNames?.filter((name) => name === day.dayName).length || 1
  const read = (log: PastLog) => ({
    ...log,
    exercises: readExercises(log.exercises),
    isOfDay: isOfDay(log),
  })
  const logs = before.logs.map(read)

  return (name: string, planned: readonly (readonly PlannedSet[])[], nth: number): EarlierWorkouts | null => {
    const known = logsWith(name, before)
    if (!known) return null
    const sets = planned[nth]!
    const trained = trainedWith(name, known === before.logs ? logs : known.map(read))
    const rests = restsAround(
      trained.map(({ log_date }) => log_date),
      today,
    )
    const all = trained.map((workout, at): Done => {
      const logged = loggedFor(planned, nth, workout.same, workout.isOfDay)
      return {
        day: workout.isOfDay ? day.dayName : workout.day_name,
        isOfDay: workout.isOfDay,
        alike: likeness(workout.exercises, day.exercises),
        given: logged.flatMap(({ recommended_kg }) => recommended_kg || []),
        lifted: allLifted(logged, rests[at]!, deload),
        named: workout.same.flatMap(({ sets }) => allLifted(sets, rests[at]!, deload)),
      }
    })
    const own = withoutNamesake(sets, all, namesakes)
    const hurts = isPainful(name, before)
    const pain = whereItHurt(trained, lastPain(name, before), startTime, logs)
    const { done, mostFor } = pain ? afterPain(own, { ...pain, hurts }) : { done: own }
    const counted = countedFor(sets, done)
    const light = limitAfterDeload(done, counted, deload)
    return {
      counted,
      hurts,
      mostFor: (set, number) =>
        Math.min(mostFor?.(set, number) ?? Infinity, earlierSets(set, number, [light])[0]?.able ?? Infinity),
    }
  }
}

/** Returns the share of exercises that a workout has in common with the day, up to 1. */
function likeness(exercises: readonly LoggedExercise[], planned: PlanDay['exercises']): number {
  const shared = exercises.filter((done) => planned.some(({ name }) => name === done.name)).length
  return shared / Math.max(exercises.length, planned.length)
}

/**
 * Returns sets whose weights must not be exceeded: after lifting less than a deload asked for, the trainee doesn't return to
 * the full weights of another day.
 */
function limitAfterDeload(
  done: readonly Done[],
  counted: readonly (readonly Lifted[])[],
  deload?: Deload | null,
): readonly Lifted[] {
  const ofDay = done.find(({ isOfDay, lifted }) => isOfDay && lifted.length)
  if (!ofDay || !counted.flat().some(({ isGuess }) => isGuess)) return []
  return ofDay.lifted.map((set) => ({ ...set, kilos: set.usual, percent: deload?.pct ?? 100 }))
}

/** Returns null if the exercise has never hurt, or if nobody knows which weight it was. */
function whereItHurt(
  trained: readonly (PastLog & { same: readonly LoggedExercise[] })[],
  pain: number,
  startTime: number,
  logs: readonly PastLog[],
): Pick<Pain, 'at' | 'isLeftOut'> | null {
  const before = trained.filter((workout) => !isSince(workout, pain))
  const isLeftOut = wasLeftOut(before[0], pain, startTime, logs)
  // Working sets that were only ticked off don't tell which weight hurt.
  const known = before.findIndex(({ same }) => {
    const logged = same.flatMap(({ sets }) => sets)
    const hasNumbers = logged.some(({ weight, reps }) => kilosOf(weight) || repsOf(reps))
    return hasNumbers || logged.every((set) => setKindOf(set) === 'warm_up')
  })
  if (known < 0 && !isLeftOut) return null
  return { at: trained.length - before.length + Math.max(0, known), isLeftOut }
}

/**
 * Returns the workouts with an exercise, and what they have of it. If no workout has the name as it is written now, a
 * coach may have corrected its spelling.
 */
function trainedWith<Workout extends { exercises: readonly LoggedExercise[] }>(
  name: string,
  workouts: readonly Workout[],
) {
  const named = (isIt: (other: string) => boolean) =>
    workouts
      .map((log) => ({ ...log, same: log.exercises.filter((other) => isIt(other.name)) }))
      .filter(({ same }) => same.length)
  const exact = named((other) => other === name)
  return exact.length ? exact : named((other) => isSameSpelling(other, name))
}

/** Returns the sets to build on, by workout. Full sets come first, then those of the same day. */
function countedFor(planned: readonly PlannedSet[], done: readonly Done[]): Lifted[][] {
  // The light sets of a deload only count if there are no others, or if the trainee didn't go on from them.
  const isFull = ({ isLight, isRested }: Lifted) => !isLight || isRested
  for (const counts of [isFull, () => true]) {
    const known = done
      .map((workout) => ({ ...workout, lifted: workout.lifted.filter(counts) }))
      .filter(({ lifted }) => lifted.length)
    const ofDay = known.filter(({ isOfDay }) => isOfDay)
    if (ofDay.length) return ofDay.map(({ lifted }) => lifted)
    if (known.length)
      return ofOtherDay(planned, known).map(({ lifted }) => lifted.map((set) => ({ ...set, isGuess: true })))
  }
  return []
}

/**
 * Returns the workouts of the day that a new one continues, because days are renamed and copied: the one with the same
 * weights of the coach, the same repetitions and the most exercises in common. A day doesn't count if the trainee has
 * trained another one three times since.
 */
function ofOtherDay(planned: readonly PlannedSet[], known: readonly Done[]): readonly Done[] {
  const current = known.filter((_, at) => {
    const since = known.slice(0, at).map(({ day }) => day)
    return !since.some((day) => since.filter((other) => other === day).length >= RECENT)
  })
  const score = ({ lifted, alike }: Done) => {
    const shared = (isSame: (set: PlannedSet, done: Lifted) => unknown) =>
      lifted.filter((done) => {
        const set = plannedFor(done, planned)
        return set && isSame(set, done)
      }).length / Math.max(planned.length, lifted.length)
    const isSameWeight = ({ recommended_kg }: PlannedSet, done: Lifted) =>
      recommended_kg && done.recommended_kg === recommended_kg
    return 1 + 4 * shared(isSameWeight) + 2 * shared(isSameGoal) + alike
  }
  const { day } = highest(current, score)!.item
  return withPlannedReps(
    planned,
    known.filter((workout) => workout.day === day),
  )
}

/** Returns the planned set with the number of an earlier one. */
const plannedFor = (done: Lifted, planned: readonly PlannedSet[]): PlannedSet | undefined =>
  planned.find(
    (set, index) => setKindOf(set) === setKindOf(done) && numberInKind(planned, index) === done.number,
  )

/**
 * A plan may have two days of one name, heavy and light. If the newest of these workouts include some with the planned
 * repetitions, returns only those. `days`: how many days of the plan have the name. If there are several with the same
 * repetitions, the coach's weights tell them apart.
 */
function withPlannedReps(
  planned: readonly PlannedSet[],
  workouts: readonly Done[],
  days = 1,
): readonly Done[] {
  const isSameWeight = (set: PlannedSet, done: Lifted) => set.recommended_kg === done.recommended_kg
  const ofDay = (isSame: (set: PlannedSet, done: Lifted) => boolean) =>
    workouts.filter(({ lifted }) => {
      const sets = lifted.flatMap((done) => {
        const set = setKindOf(done) !== 'warm_up' && repsGoal(done)[1] && plannedFor(done, planned)
        return set ? [isSame(set, done)] : []
      })
      return sets.length > 0 && sets.every(Boolean)
    })
  const newest = workouts.slice(0, RECENT * days)
  const isKnown = (own: readonly Done[]) => newest.some((workout) => own.includes(workout))
  const sameReps = ofDay(isSameGoal)
  const same = days > 1 ? ofDay((set, done) => isSameGoal(set, done) && isSameWeight(set, done)) : sameReps
  return [same, sameReps].find(isKnown) ?? workouts
}

/** Tells the workouts of a day from those of another one with its name. */
function withoutNamesake(
  planned: readonly PlannedSet[],
  done: readonly Done[],
  days: number,
): readonly Done[] {
  const ofName = done.filter(({ isOfDay, lifted }) => isOfDay && lifted.length)
  const own = new Set(withPlannedReps(planned, ofName, days))
  return done.map((workout) =>
    ofName.includes(workout) && !own.has(workout)
      ? { ...workout, isOfDay: false, day: `${workout.day} (another one)` }
      : workout,
  )
}

/**
 * Returns what the log has of an exercise that stands several times in the day. They are told apart by their repetitions,
 * or else by their order. If the trainee left one out, the log doesn't say which. Another day may simply have fewer.
 */
function loggedFor(
  planned: readonly (readonly PlannedSet[])[],
  nth: number,
  same: readonly LoggedExercise[],
  isOfDay: boolean,
): readonly LoggedSet[] {
  const goal = goalOf(planned[nth]!)
  const alike = same.filter(({ sets }) => goalOf(sets) === goal)
  const isMeant = (sets: readonly PlannedSet[]) => !alike.length || goalOf(sets) === goal
  const logged = alike.length ? alike : same
  const index = planned.slice(0, nth).filter(isMeant).length
  if (!isOfDay) return (logged[index] ?? logged.at(-1)!).sets
  return logged.length < planned.filter(isMeant).length ? [] : logged[index]!.sets
}

/** The repetitions of the first set after the warm-up, as text. */
function goalOf(sets: readonly (PlannedSet | LoggedSet)[]): string {
  const first = sets.find((set) => setTypeOf(set) !== 'warm_up')
  return first ? String(repsGoal({ reps_min: 0, reps_max: 0, ...first })) : ''
}

/** The days without the exercise around a workout. */
interface Rests {
  /** The longest time since then. */
  since: number
  /** The time before it. */
  before: number
}

/** `dates`: the days of the workouts with the exercise, newest first. */
function restsAround(dates: readonly string[], today: string): Rests[] {
  let since = 0
  return dates.map((date, at) => {
    since = Math.max(since, daysBetween(date, dates[at - 1] ?? today))
    return { since, before: daysBetween(dates[at + 1] ?? date, date) }
  })
}

/** Leaves out the sets without numbers. */
const allLifted = (logged: readonly LoggedSet[], rests: Rests, deload?: Deload | null): Lifted[] =>
  logged
    .map((set, index) => liftedIn(set, numberInKind(logged, index), rests, deload))
    .filter(({ kilos, reps }) => kilos || reps)

function liftedIn(set: LoggedSet, position: number, rests: Rests, deload?: Deload | null): Lifted {
  const { reps_min = 0, reps_max = 0, recommended_kg = 0, deload_pct = 100 } = set
  const isLight = deload_pct < 100
  // After an equal rest before it, the weight was light already.
  const afterRest = Math.min(100, (100 * percentAfterRest(rests.since)) / percentAfterRest(rests.before))
  return {
    reps_min,
    reps_max,
    recommended_kg,
    set_type: setTypeOf(set),
    number: set.number ?? position,
    kilos: kilosOf(set.weight),
    usual: inHalves((100 * kilosOf(set.weight)) / deload_pct),
    reps: repsOf(set.reps),
    percent: isLight
      ? Math.min(100, (100 * afterRest) / deload_pct)
      : Math.min(afterRest, deload?.pct ?? 100),
    isLight,
    isRested: afterRest < 100,
    isFailed: set.reps === '0' && setTypeOf(set) !== 'timed',
  }
}
