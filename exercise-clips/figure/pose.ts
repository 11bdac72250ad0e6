/** The format in which exercises are written. The README beside this folder explains it with examples. */
import type { Direction, Place } from './places.ts'
import type { Shape } from './shapes.ts'
import type { Body } from './skeleton.ts'
import type { Vec } from './vectors.ts'

/** What both sides do, or one of them. */
export interface Limbs {
  /** Where the hands hold: the middle of the fist, or of the palm. */
  hands?: Place
  /** Where the elbows point. */
  elbows?: Direction
  /** Where the thumbs point, which decides the grip: "in" is overhand, "out" underhand, "front" neutral. */
  thumbs?: Direction
  /** Where the fingers point, if the hands lie on something. Otherwise, the hands continue the forearms. */
  fingers?: Direction
  /** How far the wrists are bent towards the palm, in degrees. */
  wrists?: number
  /** Flat hands hold nothing. */
  palms?: 'flat' | 'fist'
  /** How far the shoulders are pulled up, in metres. */
  shrug?: number
  /** How far the shoulder blades are pulled back, in metres. Below 0, the shoulders reach forward. */
  squeeze?: number
  /** Where the balls of the feet touch the ground. If the place is an angle, or `ankles` is set: where the ankles are. */
  feet?: Place
  /** Where the knees point. */
  knees?: Direction
  /** How far the toes point outward, in degrees. */
  toes?: number
  /** How far the heels are lifted, in degrees. Below 0, the toes are lifted. */
  heels?: number
  /** For feet that stand on nothing: the angle between shin and foot. 90 is as in standing, 140 pointed. */
  ankles?: number
}

/** What a pose doesn't tell is as in the pose before it, or as in standing. */
export interface Pose extends Limbs {
  /** The middle between the hip joints: metres forward, above the floor, and to the right. */
  hips?: Vec | readonly [number, number]
  /** The middle between the shoulders, if that is easier to tell than the hips. */
  shoulders?: Vec | readonly [number, number]
  /** The trunk's angle: 0 is upright, 90 is face down with the head in front, -90 is lying on the back. */
  lean?: number
  /** How far the spine is rounded forward, in degrees: at the waist, and between the shoulder blades. */
  curl?: number | readonly [number, number]
  /** How far the abdomen is drawn in, in metres. */
  belly?: number
  /** Turns the chest against the hips to the right, in degrees. */
  twist?: number
  /** Bends the trunk to the right, in degrees. */
  bend?: number
  /** Turns the whole figure to the right, in degrees. */
  turn?: number
  /** Turns the figure around its own length to its right. Lying on the back, 90 puts it on its right side. */
  roll?: number
  /** How far the head nods, in degrees. Unless a pose says it, the figure looks ahead. */
  head?: number
  /** Turns the head to the right, in degrees. */
  look?: number
  /** What only the left or right side does otherwise. */
  left?: Limbs
  right?: Limbs
  /** Seconds of the movement that leads to this pose. */
  time?: number
  /** Seconds for which the figure stays in this pose. */
  hold?: number
}

/** A piece of equipment: draws itself for the figure in its present pose. */
export type Equipment = (body: Body) => Shape[]

export interface Exercise {
  /** Two to six poses. A held position is a single pose. */
  poses: readonly Pose[]
  equipment?: readonly Equipment[]
  /** The side whose muscles glow, if the other one rests. */
  works?: 'left' | 'right'
  /** From where one looks: 0 is from the front, 90 from the figure's right side, 180 from behind. */
  view?: number
  /** How far one looks down, in degrees. */
  above?: number
  /** "back" returns the way it came. "round" goes from the last pose straight to the first. */
  loop?: 'back' | 'round'
  /** The pose of the still picture, counted from 0. Without it, the one that is furthest from the first. */
  still?: number
}

export interface Changes extends Omit<Exercise, 'poses'> {
  /** Changes every pose. */
  every?: Pose
  /** Changes single poses, in their order. */
  poses?: readonly Pose[]
}

const sidesOf = (pose: Pose, change: Pose): Pose => ({
  ...(pose.left || change.left ? { left: { ...pose.left, ...change.left } } : {}),
  ...(pose.right || change.right ? { right: { ...pose.right, ...change.right } } : {}),
})

const changedPose = (pose: Pose, change: Pose): Pose => ({ ...pose, ...change, ...sidesOf(pose, change) })

/** Makes another exercise from one, with some things changed. */
export function vary(exercise: Exercise, { every = {}, poses = [], ...rest }: Changes): Exercise {
  const number = Math.max(exercise.poses.length, poses.length)
  return {
    ...exercise,
    ...rest,
    poses: Array.from({ length: number }, (_, i) =>
      changedPose(changedPose(exercise.poses[i] ?? exercise.poses.at(-1)!, every), poses[i] ?? {}),
    ),
  }
}

const STANDING: Pose = {
  hips: [-0.03, 0.925],
  hands: { raise: 6, out: 90, reach: 0.98 },
  thumbs: 'front',
  feet: [0.08, 0, 0.11],
  toes: 8,
}

const LIMBS = [
  ...(['hands', 'elbows', 'thumbs', 'fingers', 'wrists', 'palms', 'shrug', 'squeeze'] as const),
  ...(['feet', 'knees', 'toes', 'heels', 'ankles'] as const),
]

/** Returns what one side does, with every field, so that none is taken from another pose. */
function sideOf(pose: Pose, side: 'left' | 'right'): Limbs {
  const own: Limbs = { ...pose, ...pose[side] }
  return Object.fromEntries(LIMBS.map((field) => [field, own[field]]))
}

/** Fills in what each pose leaves as it was in the pose before it. */
export function complete(poses: readonly Pose[]): Pose[] {
  let last = STANDING
  return poses.map((pose) => {
    const { time: _, hold: __, left, right, ...before } = last
    if (pose.hips) delete before.shoulders
    if (pose.shoulders) delete before.hips
    // What a pose says of both sides also ends what one side did otherwise.
    const kept = (side?: Limbs): Limbs =>
      Object.fromEntries(Object.entries(side ?? {}).filter(([field]) => !(field in pose)))
    const both = standing({ ...before, ...pose }, pose)
    last = {
      ...both,
      left: standing({ ...kept(left), ...pose.left }, pose.left),
      right: standing({ ...kept(right), ...pose.right }, pose.right),
    }
    return last
  })
}

/** A foot that was hanging stands again when a pose tells a place in the room and no angle for it. */
function standing<T extends Limbs>(now: T, told: Limbs = {}): T {
  const stands = told.feet && !('raise' in told.feet) && told.ankles === undefined
  return stands && now.ankles !== undefined ? { ...now, ankles: undefined } : now
}

const acrossMiddle = (at: Pose['hips']): Pose['hips'] => at && [at[0], at[1], -(at[2] ?? 0)]
const minus = (value?: number) => (value === undefined ? undefined : -value)

/** Returns a complete pose as a mirror shows it. */
const mirrored = (pose: Pose): Pose => ({
  ...pose,
  hips: acrossMiddle(pose.hips),
  shoulders: acrossMiddle(pose.shoulders),
  twist: minus(pose.twist),
  bend: minus(pose.bend),
  turn: minus(pose.turn),
  roll: minus(pose.roll),
  look: minus(pose.look),
  left: sideOf(pose, 'right'),
  right: sideOf(pose, 'left'),
})

/**
 * Goes through the poses and back, first on one side and then on the other. An exercise with `loop: 'round'` doesn't go
 * back in between, as in walking.
 */
export function bothSides(exercise: Exercise): Exercise {
  const poses = complete(exercise.poses).map((pose) => ({
    ...pose,
    left: sideOf(pose, 'left'),
    right: sideOf(pose, 'right'),
  }))
  const way = exercise.loop === 'round' ? poses : [...poses, ...poses.slice(1, -1).reverse()]
  return { ...exercise, loop: 'round', poses: [...way, ...way.map(mirrored)] }
}
