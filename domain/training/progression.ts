/**
 * Suggestions for a workout from earlier ones. An earlier set says what somebody can do: with fewer repetitions than are
 * planned now, it stands for less weight. The rules, in the order in which they apply:
 *
 * 1. If a day has the same exercise twice, each builds on its own earlier sets: `loggedFor`.
 * 2. Rest: after weeks without the exercise, its weights start lower: `restsAround`, `liftedIn`.
 * 3. Deload: its weights are a share of those before it. Afterwards, its light sets count only if there are no others:
 *    `liftedIn`, `countedFor`.
 * 4. Each day builds on its own workouts. A new, renamed or copied day builds on another day's, but they never raise the
 *    weight: `countedFor`.
 * 5. Neighbouring sets: if an earlier workout lacks a set, the nearest of its kind counts, but never raises the weight:
 *    `earlierSets`.
 * 6. A test of strength, with few repetitions, gives way to the set beside it: `earlierSets`.
 * 7. The coach's weight counts from its change until the trainee has trained with it. In a deload, after a rest or with
 *    pain, it counts only if it is lighter: `suggestion`.
 * 8. The goal "mass": one weak day doesn't lower the weights, but two do: `guideIn`.
 * 9. Pain: nothing asks for more than the last workout with the exercise, until one has passed without a new note:
 *    `isPainful`. Weights from before it don't return from earlier sets, other days or an older copy of the plan:
 *    `withoutPain`, `givenBeforePain`.
 */
import { currentDay, daysBetween } from '../calendar.ts'
import { highest } from '../highest.ts'
import { type Deload, percentAfterRest } from './cycle-weeks.ts'
import { isSameSpelling } from './exercise-spelling.ts'
import { kilosOf, type LoggedExercise, type LoggedSet, readExercises, repsOf } from './logged-set.ts'
import { sameEffort } from './one-rep-max.ts'
import { numberInKind, setKindOf, setTypeOf } from './sets.ts'

/** A stored workout. Lists of past workouts are sorted newest first. */
export interface PastWorkout {
  day_name: string | null
  exercises: unknown
}

/** `exercise_key`: the name that the exercise had when the note was written. */
interface PainNote {
  exercise_key: string
  created_at: string
}

/** The history and settings from which suggestions are calculated. */
export interface TrainedBefore {
  logs: readonly (PastWorkout & { log_date: string; started_at?: string | null })[]
  /** The trainee's notes on pain in an exercise. */
  pains?: readonly PainNote[]
  /** The goal of the trainee's cycle. */
  goal?: string | null
  deload?: Deload | null
  /** The logs or the goal haven't loaded yet. */
  isIncomplete?: boolean
}

export interface PlannedSet {
  set_type: string
  reps_min: number
  reps_max: number
  /** The weight that the coach recommends; 0 when there is none. */
  recommended_kg: number
  /** Another exercise has replaced the one for which the coach's weight was meant. */
  done_as?: string
}

/** The app's suggestions for a set. 0 means no suggestion. */
export interface Suggestion {
  /** The weight to lift now: the same in the set's row, its timer, the exercise's tip and the log. */
  suggested_kg: number
  /** The upper end of a suggested range. */
  suggested_high: number
  /** What the trainee lifted before. */
  prev_weight: number
  prev_reps: number
  /** True when the app itself suggests more than the trainee lifted before. */
  is_progression: boolean
}

export const NO_SUGGESTION: Suggestion = {
  suggested_kg: 0,
  suggested_high: 0,
  prev_weight: 0,
  prev_reps: 0,
  is_progression: false,
}

/** The newest workouts show how strong somebody is today. */
const RECENT = 3

/**
 * Returns a function that adds suggestions to the sets of one of the day's exercises: the `nth` of those with its name.
 * `planned` has the sets of each.
 */
export function suggestionsFor(day: PlannedDay, before: TrainedBefore, today: string) {
  const { logs, goal, deload } = before
  const workouts = logs.map((log) => ({ ...log, exercises: readExercises(log.exercises) }))

  return <Planned extends PlannedSet>(
    name: string,
    planned: readonly (readonly Planned[])[],
    nth: number,
  ): (Planned & Suggestion)[] => {
    const sets = planned[nth]!
    const trained = trainedWith(name, workouts)
    const rests = restsAround(
      trained.map(({ log_date }) => log_date),
      today,
    )
    const all = trained.map((workout, at): Done => {
      const isOfDay = workout.day_name === day.dayName
      const logged = loggedFor(planned, nth, workout.same, isOfDay)
      return {
        day_name: workout.day_name,
        isOfDay,
        alike: likeness(workout.exercises, day.exercises),
        lifted: allLifted(logged, rests[at]!, deload),
      }
    })
    const pain = lastPain(name, before)
    const hurtAt = trained.findIndex((workout) => !isSince(workout, pain))
    const done = withoutPain(all, hurtAt)
    const outdated = givenBeforePain(done, hurtAt)
    const newest = done.flatMap(({ lifted }) => (lifted.length ? [lifted] : [])).slice(0, 1)
    const counted = countedFor(sets, done)
    const hurts = isPainful(name, before)
    const limits = limitsFrom(done, counted, { hurts, newest, deload })
    return sets.map((set, index) => {
      const number = numberInKind(sets, index)
      const most = Math.min(
        ...[...limits, ...(outdated.has(set.recommended_kg) ? newest : [])].map(
          (lifted) => earlierSets(set, number, [lifted])[0]?.able ?? Infinity,
        ),
      )
      const earlier = earlierSets(set, number, counted)
      return { ...set, ...suggestion(set, earlier, { goal, deload, hurts, most }) }
    })
  }
}

interface PlannedDay {
  dayName: string
  exercises: readonly { name: string }[]
}

/** Returns the share of exercises that a workout has in common with the day, up to 1. */
function likeness(exercises: readonly LoggedExercise[], planned: PlannedDay['exercises']): number {
  const shared = exercises.filter((done) => planned.some(({ name }) => name === done.name)).length
  return shared / Math.max(exercises.length, planned.length)
}

/** Returns earlier sets of the exercise whose weights must not be exceeded now. */
function limitsFrom(
  done: readonly Done[],
  counted: readonly (readonly Lifted[])[],
  { hurts, newest, deload }: Pick<Limits, 'hurts' | 'deload'> & { newest: (readonly Lifted[])[] },
): (readonly Lifted[])[] {
  const limits = hurts ? [...newest] : []
  // After lifting less than a deload asked for, the trainee doesn't return to the full weights of another day.
  const ofDay = done.find(({ isOfDay, lifted }) => isOfDay && lifted.length)
  if (ofDay && counted.flat().some(({ isGuess }) => isGuess))
    limits.push(ofDay.lifted.map((set) => ({ ...set, kilos: set.usual, percent: deload?.pct ?? 100 })))
  return limits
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

/** A workout's sets of an exercise. */
interface Done {
  day_name: string | null
  isOfDay: boolean
  /** From `likeness`. */
  alike: number
  lifted: readonly Lifted[]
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
    const since = known.slice(0, at).map(({ day_name }) => day_name)
    return !since.some((day) => since.filter((other) => other === day).length >= RECENT)
  })
  const score = ({ lifted, alike }: Done) => {
    const shared = (isSame: (set: PlannedSet, done: Lifted) => unknown) =>
      planned.filter((set, index) => {
        const number = numberInKind(planned, index)
        return lifted.some(
          (done) => done.number === number && setKindOf(done) === setKindOf(set) && isSame(set, done),
        )
      }).length / Math.max(planned.length, lifted.length)
    const isSameWeight = ({ recommended_kg }: PlannedSet, done: Lifted) =>
      recommended_kg && done.recommended_kg === recommended_kg
    return 1 + 4 * shared(isSameWeight) + 2 * shared(isSameGoal) + alike
  }
  const { day_name } = highest(current, score)!.item
  return known.filter((workout) => workout.day_name === day_name)
}

/** Tells whether the trainee has noted pain in an exercise, and hasn't trained it since without a new note. */
export function isPainful(name: string, before: TrainedBefore): boolean {
  const pain = lastPain(name, before)
  return (
    pain > 0 &&
    !before.logs.some(
      (log) =>
        isSince(log, pain) && readExercises(log.exercises).some((other) => isSameSpelling(other.name, name)),
    )
  )
}

/** Returns when the trainee last noted pain in an exercise, in ms since 1970. 0 if never. */
const lastPain = (name: string, { pains = [] }: TrainedBefore): number =>
  Math.max(
    0,
    ...pains
      .filter(({ exercise_key }) => isSameSpelling(exercise_key, name))
      .map(({ created_at }) => Date.parse(created_at)),
  )

/** Tells whether a workout began after this moment, in ms since 1970. */
const isSince = ({ log_date, started_at }: TrainedBefore['logs'][number], moment: number): boolean =>
  started_at ? Date.parse(started_at) > moment : log_date > currentDay(new Date(moment))

/**
 * Lowers the weights that the trainee gave up because of pain. `hurtAt`: the index of the workout that hurt, or -1. In it,
 * a set counts at most as much as the lighter ones after it. Once the trainee has gone on, it counts at most as the newest
 * workout of its day, and older ones of any day at most as the newest workout.
 */
function withoutPain(done: readonly Done[], hurtAt: number): readonly Done[] {
  if (hurtAt < 0) return done
  const eased = done.with(hurtAt, { ...done[hurtAt]!, lifted: withLessAfterPain(done[hurtAt]!.lifted) })
  return eased.map((workout, at) => {
    if (at < hurtAt) return workout
    const newer = eased
      .slice(0, at)
      .find(({ lifted, day_name }) => lifted.length && (at > hurtAt || day_name === workout.day_name))
    if (!newer) return workout
    const lifted = workout.lifted.map((set) =>
      atMost(set, earlierSets(set, set.number, [newer.lifted])[0]?.able),
    )
    return { ...workout, lifted }
  })
}

/**
 * Returns the coach's weights from before the pain, for a day that the trainee hasn't trained since. The coach may have
 * lowered them on another day only, such as the one from which this one was copied.
 */
function givenBeforePain(done: readonly Done[], hurtAt: number): ReadonlySet<number> {
  const isTrained = done.slice(0, Math.max(0, hurtAt)).some(({ isOfDay }) => isOfDay)
  const before = hurtAt < 0 || isTrained ? [] : done.slice(hurtAt)
  return new Set(before.flatMap(({ lifted }) => lifted.flatMap(({ recommended_kg }) => recommended_kg || [])))
}

const withLessAfterPain = (lifted: readonly Lifted[]): Lifted[] =>
  lifted.map((set, at) => {
    const later = lifted.slice(at + 1).filter((next) => next.kilos && setKindOf(next) === setKindOf(set))
    return atMost(set, ...later.map((next) => shareOf(next.kilos / plannedShare(set, next), set.percent)))
  })

/** Returns the share of a set's weight that was planned for a later one, up to 1. */
function plannedShare(set: PlannedSet, later: PlannedSet): number {
  if (set.recommended_kg && later.recommended_kg)
    return Math.min(1, later.recommended_kg / set.recommended_kg)
  return Math.min(1, sameEffort(1, repsGoal(set)[0], repsGoal(later)[0]))
}

/** Lowers the weight for which a set speaks now. */
const atMost = (set: Lifted, ...kilos: (number | undefined)[]): Lifted => {
  const most = Math.min(...kilos.map((limit) => limit || Infinity))
  return most < shareOf(set.kilos, set.percent) ? { ...set, percent: (100 * most) / set.kilos } : set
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

/** What a trainee did in a set, and what was planned for it then. 0 stands for a number that wasn't typed. */
interface Lifted extends PlannedSet {
  /** Its index among the sets of its kind. */
  number: number
  kilos: number
  reps: number
  /** The share of its weight to lift now. */
  percent: number
  /** The set was part of a deload. */
  isLight: boolean
  /** Since then, the trainee hasn't done the exercise for weeks. */
  isRested: boolean
  /** What its weight would have been without a deload. */
  usual: number
  /** It never raises the weight: it was lifted on another day, or without typed repetitions. */
  isGuess?: true
}

/** Leaves out the sets without numbers, and those with "0" repetitions: their weight was too heavy. */
const allLifted = (logged: readonly LoggedSet[], rests: Rests, deload?: Deload | null): Lifted[] =>
  logged
    .map((set, index) => ({ set, lifted: liftedIn(set, numberInKind(logged, index), rests, deload) }))
    .filter(({ set, lifted }) => (lifted.kilos || lifted.reps) && set.reps !== '0')
    .map(({ lifted }) => lifted)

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
  }
}

/**
 * Returns the weight that a set speaks for: its own if it had about the planned repetitions or more, else the one that
 * costs the same effort with the planned ones.
 */
function ableIn(planned: PlannedSet, done: Lifted): number {
  const kilos = shareOf(done.kilos, done.percent)
  const [least] = repsGoal(planned)
  return isEnough(planned, done) ? kilos : Math.floor(sameEffort(kilos, done.reps, least) * 2) / 2
}

/** One missing repetition doesn't make the weight too heavy. */
const isEnough = (planned: PlannedSet, { reps }: Lifted): boolean => !reps || reps >= repsGoal(planned)[0] - 1

/** An earlier set, as it counts for a planned one. */
interface Earlier extends Lifted {
  able: number
  /** A set that isn't sure never raises the weight: a neighbour, or a test of strength with few repetitions. */
  isSure: boolean
}

/**
 * Returns the earlier sets for a planned one, newest first: the first warm-up for the first warm-up, the second working
 * set for the second working set. `workouts` has the exercise's sets in each workout.
 */
function earlierSets(
  planned: PlannedSet,
  number: number,
  workouts: readonly (readonly Lifted[])[],
): Earlier[] {
  const away = (done: Lifted) => Math.abs(done.number - number)
  const telling = tellingSets(planned, workouts)
  const strongest = Math.max(
    0,
    ...telling
      .slice(0, RECENT)
      .flat()
      .map((done) => ableIn(planned, done)),
  )
  const [ofType, ofKind] = [setTypeOf, setKindOf].map((of) =>
    telling.map((sets) => sets.filter((done) => of(done) === of(planned))),
  )
  const earlier = (ofType!.some(({ length }) => length) ? ofType! : ofKind!).flatMap((same) => {
    const [nearest] = same.sort((a, b) => away(a) - away(b))
    if (!nearest) return []
    // After a test of strength, with few repetitions, the set beside it counts.
    const enough = same.find((done) => isEnough(planned, done)) ?? nearest
    const done = ableIn(planned, enough) < ableIn(planned, nearest) ? enough : nearest
    const able = Math.min(ableIn(planned, done), strongest)
    const isSure = !away(nearest) && isEnough(planned, nearest)
    return { ...done, recommended_kg: nearest.recommended_kg, able, isSure }
  })
  return earlier.slice(0, RECENT)
}

/**
 * Leaves out sets without typed repetitions if another number was planned for them. If there are no others, they count as
 * done with the fewest that were planned.
 */
function tellingSets(planned: PlannedSet, workouts: readonly (readonly Lifted[])[]): Lifted[][] {
  const which = (counts: (done: Lifted) => unknown, all = workouts) =>
    all.map((sets) => sets.filter(counts)).filter(({ length }) => length)
  const telling = which((done) => done.reps || isSameGoal(done, planned))
  if (telling.length) return telling
  const [least] = repsGoal(planned)
  const asPlanned = workouts.map((sets) =>
    sets.map((done): Lifted => {
      const reps = repsGoal(done)[0]
      const share = reps && reps < least ? sameEffort(1, reps, least) : 1
      return { ...done, percent: done.percent * share, isGuess: true }
    }),
  )
  return which((done) => repsGoal(done)[0], asPlanned)
}

interface Limits extends Pick<TrainedBefore, 'goal' | 'deload'> {
  /** The exercise has hurt the last time. */
  hurts: boolean
  /** The weight that must not be exceeded. */
  most: number
}

/** `earlier`: newest first. */
function suggestion(
  set: PlannedSet,
  earlier: readonly Earlier[],
  { goal, deload, hurts, most }: Limits,
): Suggestion {
  const [last] = earlier
  const coach = set.done_as ? 0 : set.recommended_kg
  // A weight of the coach counts from its change until the trainee has trained with it.
  const change = coach ? earlier.findIndex(({ recommended_kg }) => recommended_kg !== coach) : -1
  const since = change < 0 ? earlier : earlier.slice(0, change)
  const isTrained = !coach || since.length > 0
  // In a deload, after a rest or with pain, only a lighter one does.
  const isEased = !!deload || !!last?.isRested || hurts
  const given = shareOf(coach, deload?.pct ?? 100)
  // One that only writes down the last weight, before a rest, isn't lighter.
  const isTooMuch = !!last && isEased && (coach > last.kilos || (coach === last.kilos && given > last.able))
  const guide = isTrained || isTooMuch ? guideIn(isTrained ? since : earlier, goal === 'mass') : undefined
  const { kilos: prev_weight = 0, reps: prev_reps = 0 } = guide ?? last ?? {}
  const [low, high] = guide && !isEased && !guide.isGuess ? stepUp(set, guide) : [0, 0]
  return {
    prev_weight,
    prev_reps,
    is_progression: low > 0,
    suggested_kg: Math.min(low || guide?.able || given, most),
    suggested_high: high,
  }
}

/** Returns the earlier set to build on. With the goal "mass", one weak day doesn't lower the weights, but two do. */
function guideIn(earlier: readonly Earlier[], isMass: boolean): Earlier | undefined {
  const sure = earlier.find(({ isSure }) => isSure)
  const newest = earlier.slice(0, isMass && !earlier[0]?.isLight ? 2 : 1)
  return newest
    .map((done) => (done.isSure || !sure || done.able < sure.able ? done : sure))
    .sort((a, b) => b.able - a.able)[0]
}

/** Returns the range of the next weight, or zeros if the trainee should stay with the last one. */
function stepUp(set: PlannedSet, { kilos, reps, able }: Earlier): [low: number, high: number] {
  const [least, most] = repsGoal(set)
  if (!kilos || able < kilos) return [0, 0]
  if (set.set_type === 'failure') {
    if (reps && reps < least) return [0, 0]
    // Light weights have no such small steps.
    const [low, high = 0] = [shareOf(kilos, 101), shareOf(kilos, 102)].filter((next) => next > kilos)
    if (low) return [low, high]
  }
  const isReached = most && reps >= most && set.set_type !== 'warm_up'
  return isReached ? [inHalves(kilos + stepFrom(kilos)), 0] : [0, 0]
}

/** Returns the next weight increase in kg. At 40 kg it drops from 2.5 kg to 1 kg, because from there it is 2.5 %. */
function stepFrom(kilos: number): number {
  if (kilos < 20) return 1
  return kilos < 40 ? 2.5 : shareOf(kilos, 2.5)
}

const shareOf = (kilos: number, percent: number): number =>
  percent === 100 ? kilos : inHalves((kilos * percent) / 100)

/** Rounds to the nearest half kilogram, because plates allow no finer steps. */
export const inHalves = (kilos: number): number => Math.round(kilos * 2) / 2

/** Returns how many repetitions are planned. Zeros for timed sets, which have no such goal. */
export function repsGoal({
  set_type,
  reps_min,
  reps_max,
}: Pick<PlannedSet, 'set_type' | 'reps_min' | 'reps_max'>): [least: number, most: number] {
  return set_type === 'timed' ? [0, 0] : [reps_min || reps_max, reps_max || reps_min]
}

const isSameGoal = (a: PlannedSet, b: PlannedSet): boolean => String(repsGoal(a)) === String(repsGoal(b))

/** Returns the weight that the coach, a deload or a rest asks for in place of the last one. 0 if that one still applies. */
export const otherWeight = ({ prev_weight, suggested_kg, is_progression }: Suggestion): number =>
  prev_weight && !is_progression && suggested_kg !== prev_weight ? suggested_kg : 0
