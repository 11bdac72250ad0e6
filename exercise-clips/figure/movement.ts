/** Turns an exercise's poses into a smooth movement. */

import type { Place } from './places.ts'
import { complete, type Exercise, type Limbs, type Pose } from './pose.ts'
import { type Between, type Body, type PoseNow, type SideNow, solve } from './skeleton.ts'
import type { Vec } from './vectors.ts'

export const FRAMES_PER_SECOND = 24

interface Key {
  /**
   * The completed pose, so what the exercise left out is already filled in from the pose before.
   */
  pose: Pose
  /**
   * The right side comes first, as in `PoseNow.sides`. What a side says for itself overrides what
   * the pose says of both.
   */
  sides: [Limbs, Limbs]
  /** When the figure arrives, and when it leaves, in seconds. */
  from: number
  until: number
}

const HOLD = 0.3
const MOVE = 1.1

/**
 * Gives a held position a second pose to move to, since the interpolation needs at least two keys.
 * Only the upper part of the spine straightens: a curl of 10 is split into 5 and 5, and becomes 5
 * and 2.5.
 */
const breathing = (pose: Pose): Pose => {
  const [low, high] = curlOf(pose)
  return { ...pose, curl: [low, high - 2.5], time: 1.3 }
}

const curlOf = ({ curl = 0 }: Pose): readonly [number, number] =>
  typeof curl === 'number' ? [curl * 0.5, curl * 0.5] : curl

/**
 * Lays the poses out on a timeline. Two poses without times, looping back, give keys from 0 to 0.3
 * and from 1.4 to 1.7 seconds. With `round`, the first pose is added again at the end, so that the
 * way back to it is a move like the others.
 */
function keysOf(exercise: Exercise): Key[] {
  let poses = complete(exercise.poses)
  if (poses.length === 1) poses = [poses[0]!, breathing(poses[0]!)]
  if (exercise.loop === 'round') poses.push(poses[0]!)
  let time = 0
  return poses.map((pose, i) => {
    if (i)
      time +=
        (exercise.loop === 'round' && i === poses.length - 1 ? exercise.poses[0]!.time : pose.time) ?? MOVE
    const from = time
    const ends = i === 0 || i === poses.length - 1
    const closes = exercise.loop === 'round' && i === poses.length - 1
    // The closing key of a round gets no stay, because it is the first pose again and that one has
    // already been held.
    if (!closes) time += pose.hold ?? (ends && exercise.loop !== 'round' ? HOLD : 0)
    return {
      pose,
      from,
      until: time,
      sides: [
        { ...pose, ...pose.right },
        { ...pose, ...pose.left },
      ],
    }
  })
}

/** Interpolates a number that is `values[i]` at each key: smoothly, without going beyond any of them. */
function eased(
  keys: readonly Key[],
  values: readonly number[],
  i: number,
  t: number,
  round: boolean,
): number {
  const speed = (at: number): number => {
    const key = keys[at]!
    const last = keys.length - 1
    if (key.until > key.from) return 0
    // In a round, the first and last keys are the same pose, so the slope there is taken across
    // the seam: the neighbour before key 0 is the last but one, and the neighbour after the last
    // is key 1.
    const wraps = round && (at === 0 || at === last)
    if (!wraps && (at === 0 || at === last)) return 0
    const before = wraps ? last - 1 : at - 1
    const after = wraps ? 1 : at + 1
    const into = (values[at]! - values[before]!) / (keys[wraps ? last : at]!.from - keys[before]!.until)
    const outOf = (values[after]! - values[at]!) / (keys[after]!.from - keys[wraps ? 0 : at]!.until)
    // The harmonic mean stays near the smaller slope, which prevents overshooting: 10 and 30 give
    // 15, not 20. Where the value turns round or rests on one side, the speed is 0, which also
    // avoids dividing by zero.
    return into * outOf <= 0 ? 0 : (2 * into * outOf) / (into + outOf)
  }
  // The length of the move without the stays. It converts speeds per second into speeds per unit
  // of `t`.
  const long = keys[i + 1]!.from - keys[i]!.until
  const [a, b] = [values[i]!, values[i + 1]!]
  const [t2, t3] = [t * t, t * t * t]
  return (
    (2 * t3 - 3 * t2 + 1) * a +
    (t3 - 2 * t2 + t) * long * speed(i) +
    (3 * t2 - 2 * t3) * b +
    (t3 - t2) * long * speed(i + 1)
  )
}

const smooth = (t: number) => t * t * (3 - 2 * t)
/**
 * Only places of the same kind have numbers that can be compared. Angles that follow the body and
 * angles that follow the room count as different kinds.
 */
const kindOf = (place: Place): string =>
  'on' in place
    ? place.on
    : 'raise' in place
      ? `${'bend' in place ? 'bend' : 'reach'} ${!!place.room}`
      : 'room'
const numbersOf = (place: Place): Vec =>
  'on' in place
    ? place.at
    : 'raise' in place
      ? [place.raise, place.out ?? 0, 'bend' in place ? place.bend : (place.reach ?? 1)]
      : place
/**
 * Reverses `numbersOf`: `like` supplies the kind and what the numbers are measured from.
 */
const placeOf = (like: Place, [a, b, c]: Vec): Place =>
  'on' in like
    ? { on: like.on, at: [a, b, c] }
    : 'raise' in like
      ? { raise: a, out: b, room: like.room, ...('bend' in like ? { bend: c } : { reach: c }) }
      : [a, b, c]

const point = (at: readonly number[]): Vec => [at[0]!, at[1]!, at[2] ?? 0]
/**
 * The shoulders win if they are there. `complete` removes an inherited root when a pose tells the
 * other one.
 */
const rootOf = (pose: Pose) =>
  pose.shoulders
    ? { by: 'shoulders' as const, at: point(pose.shoulders) }
    : { by: 'hips' as const, at: point(pose.hips!) }
const isPlanted = (limbs: Limbs) => limbs.ankles === undefined && !('raise' in limbs.feet!)

/** Returns the pose at a moment of the way from the first pose to the last. */
function poseAt(keys: readonly Key[], seconds: number, round: boolean): PoseNow {
  let i = keys.findLastIndex((key) => key.from <= seconds)
  // The last key has no move after it, so its time counts as the end of the move before, with `t`
  // at 1.
  i = Math.max(0, Math.min(i, keys.length - 2))
  // During a stay the fraction is below 0 and is cut to 0, so the figure rests at key `i`.
  const t = Math.max(0, Math.min(1, (seconds - keys[i]!.until) / (keys[i + 1]!.from - keys[i]!.until)))
  const number = (of: (key: Key) => number) => eased(keys, keys.map(of), i, t, round)
  const step = <T>(of: (key: Key) => T): Between<T> => ({
    from: of(keys[i]!),
    to: of(keys[i + 1]!),
    t: smooth(t),
  })
  /** Places of one kind are interpolated as what they are, so that angles make arcs; others by where they lead. */
  const place = (of: (key: Key) => Place): Between<Place> => {
    const { from, to } = step(of)
    if (kindOf(from) !== kindOf(to)) return step(of)
    const all = keys.map((key) => (kindOf(of(key)) === kindOf(from) ? numbersOf(of(key)) : null))
    const at = [0, 1, 2].map((axis) => {
      // A key of another kind repeats the last known number. The slope towards it is then 0, and
      // the limb comes to rest before the kind changes.
      let last = numbersOf(from)[axis]!
      return eased(
        keys,
        all.map((numbers) => (last = numbers ? numbers[axis]! : last)),
        i,
        t,
        round,
      )
    })
    const now = placeOf(from, point(at))
    // Both ends must be the same object: `solve` compares them by identity, and then turns elbows
    // and knees by their own `t` instead of this 0.
    return { from: now, to: now, t: 0 }
  }
  const side = (s: 0 | 1): SideNow => {
    const limb = (of: (limbs: Limbs) => number | undefined, otherwise: number) =>
      number((key) => of(key.sides[s]) ?? otherwise)
    return {
      hands: place((key) => key.sides[s].hands!),
      feet: place((key) => key.sides[s].feet!),
      planted: step((key) => isPlanted(key.sides[s])),
      elbows: step((key) => key.sides[s].elbows),
      thumbs: step((key) => key.sides[s].thumbs!),
      fingers: step((key) => key.sides[s].fingers),
      knees: step((key) => key.sides[s].knees),
      wrists: limb((limbs) => limbs.wrists, 0),
      shrug: limb((limbs) => limbs.shrug, 0),
      squeeze: limb((limbs) => limbs.squeeze, 0),
      toes: limb((limbs) => limbs.toes, 0),
      heels: limb((limbs) => limbs.heels, 0),
      ankles: limb((limbs) => limbs.ankles, 100),
      flat: keys[t < 0.5 ? i : i + 1]!.sides[s].palms === 'flat',
    }
  }
  const root = place((key) => rootOf(key.pose).at)
  // Hips and shoulders are different points, so their numbers can't be eased into each other. If
  // the root changes, `solve` converts both to a shift of the hips and mixes those.
  const sameRoot = rootOf(keys[i]!.pose).by === rootOf(keys[i + 1]!.pose).by
  return {
    root: sameRoot
      ? step((key) => ({ by: rootOf(key.pose).by, at: point(root.from as Vec) }))
      : step((key) => rootOf(key.pose)),
    lean: number(({ pose }) => pose.lean ?? 0),
    curl: [number(({ pose }) => curlOf(pose)[0]), number(({ pose }) => curlOf(pose)[1])],
    belly: number(({ pose }) => pose.belly ?? 0),
    twist: number(({ pose }) => pose.twist ?? 0),
    bend: number(({ pose }) => pose.bend ?? 0),
    turn: number(({ pose }) => pose.turn ?? 0),
    roll: number(({ pose }) => pose.roll ?? 0),
    head: keys.some(({ pose }) => pose.head !== undefined) ? number(({ pose }) => pose.head ?? 0) : null,
    look: number(({ pose }) => pose.look ?? 0),
    sides: [side(0), side(1)],
  }
}

export interface Movement {
  /** Each different picture of the clip, once. */
  bodies: Body[]
  /** The clip: which of them is shown in each frame. */
  order: number[]
  /** The body at each pose of the data. */
  keys: Body[]
  /** Which of `bodies` is the still picture. */
  still: number
}

export function movementOf(exercise: Exercise): Movement {
  const round = exercise.loop === 'round'
  const keys = keysOf(exercise)
  const at = (seconds: number) => solve(poseAt(keys, seconds, round))
  const last = keys.at(-1)!
  const begin = round ? 0 : keys[0]!.until
  const number = Math.round((last.from - begin) * FRAMES_PER_SECOND)
  // A round leaves out its final moment, which would show the first picture twice in a row.
  const moments = Array.from(
    { length: round ? number : number + 1 },
    (_, i) => begin + (i / number) * (last.from - begin),
  )
  const way = moments.map((_, i) => i)
  // One frame fewer than the stay lasts, because `way` already shows that picture once: 0.3
  // seconds are 7 frames, of which 6 are added.
  const stay = (key: Key, i: number): number[] =>
    Array(Math.max(0, Math.round((key.until - key.from) * FRAMES_PER_SECOND) - 1)).fill(i)
  // The way back omits both ends, since the stay before it and the restart of the clip show them.
  const order = round
    ? way
    : [...stay(keys[0]!, 0), ...way, ...stay(last, number), ...way.slice(1, -1).reverse()]
  const bodies = moments.map(at)
  const poses = keys.slice(0, round ? -1 : undefined).map((key) => at(key.from))
  const telling = exercise.still ?? furthest(poses)
  const moment = keys[telling]!.from
  // The first key's time can lie before the first moment, so the nearest one is taken. The earlier
  // wins a tie.
  const still = moments.reduce(
    (best, time, i) => (Math.abs(time - moment) < Math.abs(moments[best]! - moment) ? i : best),
    0,
  )
  return { bodies, order, keys: poses, still }
}

/**
 * Adds up how far ten points of the body are from where they are in the first pose. If several
 * poses are equally far, the earliest is chosen.
 */
function furthest(bodies: readonly Body[]): number {
  const points = (body: Body) => [
    body.hips.o,
    body.head.o,
    ...body.arms.flatMap((arm) => [arm.elbow, arm.grip]),
    ...body.legs.flatMap((leg) => [leg.knee, leg.ankle]),
  ]
  const first = points(bodies[0]!)
  const way = bodies.map((body) =>
    points(body).reduce((sum, p, i) => sum + Math.hypot(...p.map((x, axis) => x - first[i]![axis]!)), 0),
  )
  return way.indexOf(Math.max(...way))
}
