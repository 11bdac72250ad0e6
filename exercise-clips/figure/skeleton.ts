/** Finds where every bone is from a few numbers. Limbs keep their length; elbows and knees follow from hands and feet. */

import type { Direction, Part, Place } from './places.ts'
import {
  across,
  add,
  at,
  cross,
  directionIn,
  distance,
  dot,
  type Frame,
  frameAlong,
  length,
  mix,
  pointIn,
  room,
  sub,
  times,
  turned,
  turnedFrame,
  unit,
  type Vec,
} from './vectors.ts'

/** Lengths in metres, of a figure 1.78 m tall. */
export const SIZE = {
  hipWidth: 0.095,
  thigh: 0.43,
  shin: 0.415,
  /** From the sole to the ankle, and from the ball of the foot back to it. */
  ankle: 0.085,
  foot: 0.125,
  /** From the hips up to the two hinges of the spine, and from there to the line of the shoulders. */
  waist: 0.11,
  ribs: 0.15,
  chest: 0.2,
  shoulderWidth: 0.175,
  neck: 0.062,
  head: 0.12,
  upperArm: 0.285,
  forearm: 0.255,
  /** From the wrist to the middle of the fist. */
  hand: 0.085,
}

/** 1 is the right side, -1 the left. */
export type Side = 1 | -1

/** Frames of limbs are as in standing: x is the front, y points up to the trunk, and z to the right. */
export interface Arm {
  side: Side
  shoulder: Vec
  elbow: Vec
  wrist: Vec
  /** The middle of the fist, or of the palm. */
  grip: Vec
  upper: Frame
  fore: Frame
  /** y points to the wrist, x is where the palm faces. */
  hand: Frame
  /** The direction of the thumb, and of whatever the fist holds. */
  thumb: Vec
  flat: boolean
  /** How far the hand is from where it should be, in metres. */
  miss: number
}

export interface Leg {
  side: Side
  hip: Vec
  knee: Vec
  ankle: Vec
  ball: Vec
  thigh: Frame
  shin: Frame
  /** At the ankle: x points to the toes, y up from the sole. */
  foot: Frame
  /** How far the toes are bent up against the foot, in degrees. */
  toeBend: number
  miss: number
}

export interface Body {
  hips: Frame
  /** At the lower and upper hinge of the spine. */
  waist: Frame
  ribs: Frame
  /** In the middle between the shoulders. */
  chest: Frame
  neck: Frame
  head: Frame
  /** How far the abdomen is drawn in, in metres. */
  belly?: number
  /** The right one first. */
  arms: [Arm, Arm]
  legs: [Leg, Leg]
}

/** A value that changes from one pose to the next: `t` is 0 at the first and 1 at the second. */
export interface Between<T> {
  from: T
  to: T
  t: number
}

export interface SideNow {
  hands: Between<Place>
  elbows: Between<Direction | undefined>
  thumbs: Between<Direction>
  fingers: Between<Direction | undefined>
  knees: Between<Direction | undefined>
  feet: Between<Place>
  planted: Between<boolean>
  wrists: number
  shrug: number
  squeeze: number
  toes: number
  heels: number
  ankles: number
  flat: boolean
}

export interface PoseNow {
  root: Between<{ by: 'hips' | 'shoulders'; at: Vec }>
  lean: number
  curl: readonly [number, number]
  belly: number
  twist: number
  bend: number
  turn: number
  roll: number
  head: number | null
  look: number
  sides: [SideNow, SideNow]
}

const WORDS: Record<string, Vec> = {
  front: [1, 0, 0],
  back: [-1, 0, 0],
  up: [0, 1, 0],
  down: [0, -1, 0],
  out: [0, 0, 1],
  in: [0, 0, -1],
}

const outward = (v: Vec, side: Side): Vec => [v[0], v[1], v[2] * side]

function inRoom(direction: Direction, part: Frame, side: Side): Vec {
  if (typeof direction !== 'string') return unit(outward(direction, side))
  const sum = direction.split(' ').reduce((all, word) => add(all, WORDS[word]!), [0, 0, 0] as Vec)
  return unit(directionIn(part, outward(sum, side)))
}

const blended = (a: Vec, b: Vec, t: number): Vec => (t <= 0 ? a : t >= 1 ? b : unit(mix(a, b, t), a))

/** Turns `v` in the same way as a limb that was hanging down and now points along `limb`. */
function carried(v: Vec, limb: Vec, part: Frame): Vec {
  const down = times(part.y, -1)
  const cosine = Math.max(-1, Math.min(1, dot(down, limb)))
  const axis = cross(down, limb)
  if (cosine < -0.999) return turned(v, part.z, 180)
  return turned(v, unit(axis, part.z), (Math.acos(cosine) * 180) / Math.PI)
}

/** Returns the elbow or knee between two ends, on the side of `pole`, and the end that the limb reaches. */
function bent(from: Vec, to: Vec, upper: number, lower: number, pole: Vec): { joint: Vec; end: Vec } {
  const line = unit(sub(to, from), [0, -1, 0])
  const far = Math.min(upper + lower - 0.001, Math.max(distance(from, to), Math.abs(upper - lower) + 0.02))
  const along = (upper * upper - lower * lower + far * far) / (2 * far)
  const aside = Math.sqrt(Math.max(0, upper * upper - along * along))
  const joint = add(add(from, times(line, along)), times(across(pole, line), aside))
  return { joint, end: add(from, times(line, far)) }
}

export function solve(pose: PoseNow): Body {
  let hips = turnedFrame(room, [0, 1, 0], -pose.turn)
  hips = turnedFrame(hips, hips.z, -pose.lean)
  hips = turnedFrame(hips, hips.y, -pose.roll)
  const spine = trunk(hips, pose)
  const shoulders = spine.chest.o // with the hips at the middle of the room
  const placed = ({ by, at }: { by: 'hips' | 'shoulders'; at: Vec }) =>
    by === 'hips' ? at : sub(at, shoulders)
  const move = mix(placed(pose.root.from), placed(pose.root.to), pose.root.t)
  const moved = (frame: Frame) => at(frame, add(frame.o, move))
  const parts = {
    hips: moved(hips),
    waist: moved(spine.waist),
    ribs: moved(spine.ribs),
    chest: moved(spine.chest),
    neck: moved(spine.neck),
    head: moved(spine.head),
  }
  const heading = turnedFrame(room, [0, 1, 0], -pose.turn)
  const [right, left] = pose.sides
  const legs: [Leg, Leg] = [leg(right, 1, parts, heading), leg(left, -1, parts, heading)]
  return {
    ...parts,
    belly: pose.belly || undefined,
    legs,
    arms: [arm(right, 1, parts, legs[0]), arm(left, -1, parts, legs[1])],
  }
}

type Trunk = Pick<Body, 'hips' | 'waist' | 'ribs' | 'chest' | 'neck' | 'head'>

function trunk(hips: Frame, { curl, twist, bend, head, look }: PoseNow): Omit<Trunk, 'hips'> {
  const hinge = (below: Frame, height: number, forward: number, share: number): Frame => {
    let frame = turnedFrame(below, below.z, -forward)
    frame = turnedFrame(frame, frame.x, bend * share)
    frame = turnedFrame(frame, frame.y, -twist * share)
    return at(frame, add(below.o, times(below.y, height)))
  }
  const waist = hinge(hips, SIZE.waist, curl[0], 0.5)
  const ribs = hinge(waist, SIZE.ribs, curl[1], 0.5)
  const chest = at(ribs, add(ribs.o, times(ribs.y, SIZE.chest)))
  // Unless told otherwise, the figure looks ahead rather than at the floor.
  const down = (Math.asin(Math.max(-1, Math.min(1, -chest.x[1]))) * 180) / Math.PI
  const nod = head ?? -Math.min(35, Math.max(0, down) * 0.5)
  let neck = turnedFrame(chest, chest.z, -nod / 2)
  neck = turnedFrame(neck, neck.y, -look / 2)
  neck = at(neck, pointIn(chest, [-0.005, 0.045, 0]))
  let skull = turnedFrame(neck, neck.z, -nod / 2)
  skull = turnedFrame(skull, skull.y, -look / 2)
  skull = at(skull, add(pointIn(neck, [0.01, SIZE.neck, 0]), times(skull.y, SIZE.head)))
  return { waist, ribs, chest, neck, head: skull }
}

interface Limb {
  parts: Trunk
  /** What the limb can be placed on, beside the trunk. */
  leg?: Leg
  /** Where the limb begins, how long its two bones are, and what its angles are measured from. */
  joint: Vec
  long: readonly [number, number]
  part: Frame
  /** Returns where the elbow or knee points when the limb, or its upper bone, has this direction. */
  pole(line: Vec): Vec
}

/** Returns the point of the room where a hand or foot should be, and where the elbow or knee points. */
function goalOf(place: Place, side: Side, limb: Limb): { point: Vec; pole: Vec } {
  const { joint, long, part, parts } = limb
  const to = (point: Vec) => ({ point, pole: limb.pole(unit(sub(point, joint), times(part.y, -1))) })
  if ('on' in place) {
    const { on } = place
    const frame = on === 'hips' || on === 'chest' || on === 'head' ? parts[on] : legPart(limb.leg, on)
    return to(pointIn(frame, outward(place.at, side)))
  }
  if (!('raise' in place)) return to(outward(place, side))
  const frame = place.room ? room : part
  const [raise, out] = [(place.raise * Math.PI) / 180, ((place.out ?? 0) * Math.PI) / 180]
  const way: Vec = [Math.sin(raise) * Math.cos(out), -Math.cos(raise), Math.sin(raise) * Math.sin(out) * side]
  const line = directionIn(frame, way)
  if (!('bend' in place))
    return to(add(joint, times(line, (long[0] + long[1]) * Math.min(0.999, place.reach ?? 1))))
  const pole = across(limb.pole(line), line)
  const bend = (Math.max(2, place.bend) * Math.PI) / 180
  const lower = sub(times(line, Math.cos(bend)), times(pole, Math.sin(bend)))
  return { point: add(joint, add(times(line, long[0]), times(lower, long[1]))), pole }
}

function legPart(leg: Leg | undefined, part: Part): Frame {
  if (!leg) throw Error('A foot cannot be placed on a leg')
  return part === 'thigh' ? leg.thigh : part === 'shin' ? leg.shin : leg.foot
}

function arm(now: SideNow, side: Side, parts: Trunk, leg: Leg): Arm {
  const { chest } = parts
  const hanging = times(chest.y, -1)
  const resting = pointIn(chest, [
    -now.squeeze,
    now.shrug,
    side * (SIZE.shoulderWidth - Math.abs(now.squeeze) * 0.3),
  ])
  const poleOf = (direction?: Direction) => (line: Vec) =>
    direction
      ? inRoom(direction, chest, side)
      : carried(directionIn(chest, [-1, 0, side * 0.25]), line, chest)
  const goal = (joint: Vec) => {
    const limb = { parts, leg, joint, long: [SIZE.upperArm, SIZE.forearm + SIZE.hand] as const, part: chest }
    const from = goalOf(now.hands.from, side, { ...limb, pole: poleOf(now.elbows.from) })
    const to = goalOf(now.hands.to, side, { ...limb, pole: poleOf(now.elbows.to) })
    const t = now.hands.from === now.hands.to ? now.elbows.t : now.hands.t
    return { point: mix(from.point, to.point, now.hands.t), elbows: blended(from.pole, to.pole, t) }
  }
  // The shoulder blade follows the arm: up when it is raised, and a little forward when it reaches.
  const way = unit(sub(goal(resting).point, resting), hanging)
  const raised = Math.max(0, dot(way, chest.y) * 0.6 + 0.4)
  const shoulder = add(
    resting,
    directionIn(chest, [Math.max(0, dot(way, chest.x)) * 0.02, raised * 0.055, -side * raised * 0.022]),
  )
  const { point: target, elbows } = goal(shoulder)
  const thumbs = blended(
    inRoom(now.thumbs.from, chest, side),
    inRoom(now.thumbs.to, chest, side),
    now.thumbs.t,
  )
  const fingersOf = (direction: Direction | undefined, fore: Vec) =>
    direction ? inRoom(direction, chest, side) : wristBent(fore, thumbs, side, now.wrists)
  const fingersNow = (fore: Vec) =>
    blended(fingersOf(now.fingers.from, fore), fingersOf(now.fingers.to, fore), now.fingers.t)
  const straight = !now.wrists && !now.fingers.from && !now.fingers.to
  let way2 = bent(shoulder, target, SIZE.upperArm, SIZE.forearm + SIZE.hand, elbows)
  let elbow = way2.joint
  let fore = unit(sub(way2.end, elbow))
  let fingers = fore
  let wrist = add(elbow, times(fore, SIZE.forearm))
  if (!straight) {
    fingers = fingersNow(fore)
    // The bent hand changes where the wrist is, and that changes the forearm.
    for (let i = 0; i < 12; i++) {
      way2 = bent(shoulder, sub(target, times(fingers, SIZE.hand)), SIZE.upperArm, SIZE.forearm, elbows)
      elbow = way2.joint
      wrist = way2.end
      fore = unit(sub(wrist, elbow))
      fingers = unit(mix(fingers, fingersNow(fore), 0.6))
    }
  }
  const grip = add(wrist, times(fingers, SIZE.hand))
  const thumb = across(thumbs, fingers, chest.x)
  const palm = times(cross(fingers, thumb), -side)
  // Where the elbow really is decides which way the bones face. Only a straight arm needs to be told.
  const line = unit(sub(wrist, shoulder))
  const aside = sub(elbow, add(shoulder, times(line, dot(sub(elbow, shoulder), line))))
  const front = times(length(aside) > 0.005 ? aside : across(elbows, line), -1)
  const upper = frameAlong(shoulder, sub(shoulder, elbow), front)
  const along = times(fore, -1)
  return {
    side,
    shoulder,
    elbow,
    wrist,
    grip,
    thumb,
    upper,
    // Both bones turn around the elbow's axis, so the forearm doesn't turn over when the hand is near the shoulder.
    fore: { o: elbow, x: cross(along, upper.z), y: along, z: upper.z },
    hand: frameAlong(grip, times(fingers, -1), palm),
    flat: now.flat,
    miss: distance(grip, target),
  }
}

function wristBent(fore: Vec, thumbs: Vec, side: Side, degrees: number): Vec {
  const thumb = across(thumbs, fore)
  return turned(fore, thumb, degrees * side)
}

function leg(now: SideNow, side: Side, parts: Trunk, heading: Frame): Leg {
  const { hips } = parts
  const hip = pointIn(hips, [0, 0, side * SIZE.hipWidth])
  const toes = turned(heading.x, [0, 1, 0], -side * now.toes)
  const planted = turnedFrame(
    { o: [0, 0, 0], x: toes, y: [0, 1, 0], z: cross(toes, [0, 1, 0]) },
    cross(toes, [0, 1, 0]),
    -now.heels,
  )
  const angle = (now.toes * Math.PI) / 180
  const poleOf = (direction?: Direction) => (line: Vec) =>
    direction
      ? inRoom(direction, hips, side)
      : carried(directionIn(hips, [Math.cos(angle), 0, side * Math.sin(angle)]), line, hips)
  const goal = (place: Place, stands: boolean, knees?: Direction) => {
    const limb = {
      parts,
      joint: hip,
      long: [SIZE.thigh, SIZE.shin] as const,
      part: hips,
      pole: poleOf(knees),
    }
    const { point, pole } = goalOf(place, side, limb)
    return { pole, point: stands ? add(point, directionIn(planted, [-SIZE.foot, SIZE.ankle, 0])) : point }
  }
  const from = goal(now.feet.from, now.planted.from, now.knees.from)
  const to = goal(now.feet.to, now.planted.to, now.knees.to)
  const target = mix(from.point, to.point, now.planted.t)
  const knees = blended(from.pole, to.pole, now.feet.from === now.feet.to ? now.knees.t : now.feet.t)
  const { joint: knee, end: ankle } = bent(hip, target, SIZE.thigh, SIZE.shin, knees)
  // Measured across the line from hip to ankle, the front of the bones never turns over.
  const front = across(knees, unit(sub(ankle, hip)))
  const shin = frameAlong(knee, sub(knee, ankle), front)
  const hanging = turnedFrame(shin, shin.z, -(now.ankles - 90))
  const stands = (now.planted.from ? 1 - now.planted.t : 0) + (now.planted.to ? now.planted.t : 0)
  const up = blended(hanging.y, planted.y, stands)
  const foot = frameAlong(ankle, up, blended(hanging.x, planted.x, stands))
  return {
    side,
    hip,
    knee,
    ankle,
    ball: pointIn(foot, [SIZE.foot, -SIZE.ankle, 0]),
    thigh: frameAlong(hip, sub(hip, knee), front),
    shin,
    foot,
    toeBend: stands * (now.heels > 95 ? 0 : Math.max(0, Math.min(70, now.heels))),
    miss: distance(ankle, target),
  }
}
