/*
 * Describes exercises on leg machines and low cables as data: a viewpoint, equipment and a list of
 * poses, where later poses leave out much of what the first one set. Points in the room are
 * [forward, up, right], while the sideways number of a limb counts outwards on both sides. Parts
 * that must move with the body are anchored to a shin, thigh, foot or chest instead of a point in
 * the room. Several entries of the table are built from another exercise with `vary`, so a change
 * to a base exercise reaches its variants too.
 */
import {
  type Anchor,
  block,
  cable,
  footPlate,
  handles,
  lever,
  pad,
  post,
  rails,
  roller,
  seat,
} from '../equipment.ts'
import { type Equipment, type Exercise, vary } from '../figure/pose.ts'
import type { Vec } from '../figure/vectors.ts'
import { armsCrossed, seated } from './shared.ts'

/**
 * The feet must travel along the sloping rails. From [0.55, 1.21] to [0.4, 1.06] they move 0.15
 * back and 0.15 down, which is the same 45 degree slope as the rails from [0.45, 0.66] to [1.05,
 * 1.26].
 */
const legPress: Exercise = {
  view: 75,
  equipment: [
    seat({ at: 0, high: 0.4, back: 42 }),
    rails({ from: [0.45, 0.66], to: [1.05, 1.26], apart: 0.7 }),
    rails({ from: [0.45, 0], to: [0.45, 0.66], apart: 0.7 }),
    rails({ from: [1.05, 0], to: [1.05, 1.26], apart: 0.7 }),
    footPlate(),
  ],
  poses: [
    {
      hips: [0, 0.5],
      lean: -42,
      feet: [0.55, 1.21, 0.15],
      heels: -135,
      toes: 5,
      hands: [0.08, 0.42, 0.27],
      elbows: 'back',
      thumbs: 'front',
    },
    { feet: [0.4, 1.06, 0.15] },
  ],
}
/**
 * Seat and rails without the foot plate, so that variants can add a plate of their own. This
 * relies on the foot plate being the last item of the list.
 */
const legPressFrame = legPress.equipment!.slice(0, -1)

/** A padded roller on one shin or both, on arms that turn with the knees. */
function shinRoller(front: number, pivot: Vec, side?: 'right'): Equipment[] {
  // The end of an arm at the height of the roller. The inner `side` is separate from the outer
  // one: a one-leg roller gets a single arm, while the wide one gets a second arm whose pivot has
  // its sideways number negated.
  const end = (side?: 'left'): Anchor => ({ on: 'shin', at: [front, -0.36, 0.13], side })
  return [
    roller({ at: { on: 'shin', at: [front, -0.36, 0], side }, long: side ? 0.24 : 0.46 }),
    lever(pivot, end()),
    ...(side ? [] : [lever([pivot[0], pivot[1], -pivot[2]], end('left'))]),
  ]
}

/**
 * The roller lies in front of the shin, hence the positive 0.09. The pivot is about 0.44 m from
 * the hips, as it is in the lying and standing curls, so it has to move along if the hips do.
 */
const legExtension: Exercise = {
  view: 70,
  equipment: [seat({ high: 0.55, back: 10 }), ...shinRoller(0.09, [0.43, 0.59, 0.25])],
  poses: [
    {
      ...seated,
      hips: [0, 0.655],
      lean: -8,
      feet: { raise: 82, bend: 88 },
      ankles: 90,
      hands: [0.08, 0.55, 0.25],
      elbows: 'back',
      thumbs: 'front',
    },
    { feet: { raise: 82, bend: 4 } },
  ],
}

/**
 * The reverse of the extension: the bend grows from 6 to 108, so the shin roller sits behind the
 * leg at -0.085. The second roller lies on top of the thighs.
 */
const seatedCurl = vary(legExtension, {
  equipment: [
    seat({ high: 0.55, back: 10 }),
    ...shinRoller(-0.085, [0.43, 0.59, 0.25]),
    roller({ at: { on: 'thigh', at: [0.125, -0.3, 0] } }),
  ],
  poses: [{ feet: { raise: 82, bend: 6 } }, { feet: { raise: 82, bend: 108 } }],
})

/**
 * The pad runs from x = -0.35 to 0.59 and the pivot is at -0.45, so the shins are past its end and
 * free to swing up. The post is 0.51 high, exactly where the pad begins.
 */
const lyingCurl: Exercise = {
  view: 78,
  above: 14,
  equipment: [
    block({ at: [0.12, 0], size: [0.94, 0.07, 0.34], from: 0.51, colour: 'pad' }),
    block({ at: [0.12, 0], size: [0.08, 0.51, 0.08], colour: 'frame' }),
    block({ at: [0.12, 0], size: [0.9, 0.05, 0.3], colour: 'frame' }),
    ...shinRoller(-0.085, [-0.45, 0.67, 0.3]),
    handles(),
  ],
  poses: [
    {
      hips: [0, 0.69],
      lean: 90,
      feet: { raise: 0, bend: 8 },
      ankles: 95,
      hands: [0.5, 0.43, 0.24],
      elbows: 'out back',
      thumbs: 'up',
    },
    { feet: { raise: 0, bend: 118 } },
  ],
}

/**
 * The standing foot is at height 0.04 because it is on the base plate, which is that thick. The
 * right thigh keeps its angle while the bend goes from 12 to 112.
 */
const standingCurl: Exercise = {
  works: 'right',
  view: 105,
  equipment: [
    block({ at: [0.145, 0], size: [0.07, 0.36, 0.36], from: 0.55, colour: 'pad' }),
    block({ at: [0.36, 0], size: [0.4, 0.06, 0.06], from: 0.7, colour: 'frame' }),
    post({ at: [0.55, 0], high: 1.16 }),
    block({ at: [0.3, 0], size: [0.6, 0.04, 0.5], colour: 'frame' }),
    lever([0.55, 1.14, 0.26], [0.55, 1.14, -0.26]),
    ...shinRoller(-0.085, [0, 0.52, 0.26], 'right'),
  ],
  poses: [
    {
      hips: [-0.02, 0.96],
      lean: 16,
      hands: [0.55, 1.14, 0.19],
      elbows: 'down out',
      thumbs: 'in',
      left: { feet: [0.08, 0.04, 0.1] },
      right: { feet: { raise: 2, bend: 12, room: true }, ankles: 95 },
    },
    { right: { feet: { raise: 2, bend: 112, room: true }, ankles: 95 } },
  ],
}

/**
 * `inside` tells whether the pads press from between the thighs or from outside them. The handles
 * must stay second in the list, since the Hip Abduction Machine entry removes them by their index.
 */
const hipMachine = (inside: boolean): Equipment[] => {
  // One sign serves both legs, because offsets on a limb count outwards: -0.095 is between the
  // thighs on either side. The pivots below are points in the room, so they do need a sign for
  // each leg.
  const side = inside ? -0.095 : 0.095
  return [
    seat({ high: 0.55, back: 8 }),
    handles(),
    pad({ on: 'thigh', at: [0, -0.37, side], size: [0.14, 0.2, 0.05] }),
    pad({ on: 'foot', at: [0.05, -0.097, 0], size: [0.26, 0.02, 0.11], colour: 'frame' }),
    ...(['right', 'left'] as const).flatMap((at) => [
      lever(
        [0.12, 0.45, at === 'right' ? 0.08 : -0.08],
        { on: 'thigh', at: [-0.13, -0.36, side], side: at },
        { on: 'thigh', at: [0, -0.36, side], side: at },
      ),
      lever(
        { on: 'thigh', at: [-0.13, -0.36, side], side: at },
        { on: 'foot', at: [0.03, -0.1, inside ? -0.05 : 0.05], side: at },
      ),
    ]),
  ]
}

/**
 * Raise and bend stay at 84 and 82 while `out` goes from 4 to 42, so the legs swing apart without
 * the knees changing their angle.
 */
const abduction: Exercise = {
  view: 18,
  above: 16,
  equipment: hipMachine(false),
  poses: [
    {
      hips: [0, 0.655],
      lean: 0,
      feet: { raise: 84, out: 4, bend: 82 },
      knees: 'up',
      ankles: 90,
      hands: [0.02, 0.56, 0.25],
      elbows: 'back',
      thumbs: 'front',
    },
    { feet: { raise: 84, out: 42, bend: 82 }, hold: 0.6 },
  ],
}

/** The heels sink below a step and rise as high as they can. */
const standingCalf: Exercise = {
  view: 118,
  equipment: [
    block({ at: [0.21, 0], size: [0.36, 0.15, 0.6] }),
    pad({ on: 'chest', at: [0.01, 0.1, 0.135], size: [0.2, 0.06, 0.1] }),
    lever([0.62, 1.5, 0.135], { on: 'chest', at: [0.05, 0.14, 0.135] }),
    lever([0.62, 1.5, -0.135], { on: 'chest', at: [0.05, 0.14, 0.135], side: 'left' }),
    post({ at: [0.66, 0], high: 2 }),
  ],
  poses: [
    {
      hips: [-0.02, 1.02],
      lean: 2,
      feet: [0.08, 0.15, 0.11],
      toes: 4,
      heels: -18,
      hands: { on: 'chest', at: [0.24, 0.08, 0.17] },
      elbows: 'down out',
      thumbs: 'in',
      hold: 0.5,
    },
    { hips: [-0.01, 1.13], heels: 46, hold: 0.6 },
  ],
}

/**
 * The balls of the feet stay at x = 0.47, just inside the block's rear edge at 0.41, so the heels
 * can sink behind it. Between the poses the heels alone change, from -20 to 42, and the roller
 * follows because it is anchored to the thighs.
 */
const seatedCalf: Exercise = {
  view: 112,
  equipment: [
    seat(),
    block({ at: [0.56, 0], size: [0.3, 0.12, 0.5], colour: 'frame' }),
    roller({ at: { on: 'thigh', at: [0.12, -0.35, 0] }, radius: 0.055 }),
    lever([0.85, 0.5, 0.2], { on: 'thigh', at: [0.12, -0.35, 0.12] }),
    lever([0.85, 0.5, -0.2], { on: 'thigh', at: [0.12, -0.35, 0.12], side: 'left' }),
    post({ at: [0.87, 0], high: 0.5 }),
    lever([0.85, 0.5, 0.2], [0.85, 0.5, -0.2]),
  ],
  poses: [
    {
      ...seated,
      lean: 4,
      feet: [0.47, 0.12, 0.12],
      toes: 4,
      heels: -20,
      hands: { on: 'thigh', at: [0.2, -0.34, 0.03] },
      elbows: 'down out',
      thumbs: 'in',
      hold: 0.5,
    },
    { heels: 42, hold: 0.5 },
  ],
}

/** Holds on to a machine with one foot in a strap on its cable. */
const cableKickback: Exercise = {
  works: 'right',
  view: 82,
  equipment: [cable({ from: [0.72, 0.14, 0], to: 'right ankle', handle: 'strap' })],
  poses: [
    {
      hips: [-0.05, 0.92, -0.03],
      lean: 28,
      hands: [0.76, 1.16, 0.08],
      elbows: 'down out',
      thumbs: 'up',
      left: { feet: [0.04, 0, 0.07] },
      right: { feet: { raise: -14, out: 168, bend: 42, room: true }, ankles: 100 },
    },
    { right: { feet: { raise: 38, out: 162, bend: 8, room: true }, ankles: 110 }, hold: 0.5 },
  ],
}

/**
 * The pulley is on the left, at -0.78, so the cable crosses in front of the standing leg and pulls
 * against the right leg as it moves out. The left hand's 0.71 counts outwards, which puts it on
 * the pulley's side.
 */
const cableAbduction: Exercise = {
  works: 'right',
  view: 42,
  equipment: [cable({ from: [0.3, 0.14, -0.78], to: 'right ankle', handle: 'strap', aside: -0.2 })],
  poses: [
    {
      hips: [-0.03, 0.92, -0.05],
      lean: 0,
      left: { feet: [0.04, 0, 0.1], hands: [0.1, 1.15, 0.71], elbows: 'down', thumbs: 'up' },
      right: {
        feet: { raise: 6, out: 40 },
        ankles: 92,
        hands: { raise: 18, out: 80, bend: 20 },
        elbows: 'back',
      },
    },
    { right: { feet: { raise: 33, out: 88 }, ankles: 92 }, hold: 0.5 },
  ],
}

/**
 * Here the pulley is on the side of the working leg. The middle pose brings the leg low and partly
 * forward, before `out` turns negative and the leg crosses over in front of the standing one.
 */
const cableAdduction: Exercise = {
  works: 'right',
  view: 8,
  equipment: [cable({ from: [0.1, 0.14, 0.8], to: 'right ankle', handle: 'strap', aside: 0 })],
  poses: [
    {
      hips: [-0.03, 0.92, -0.03],
      lean: 0,
      left: { feet: [0.02, 0, 0.08], hands: { on: 'hips', at: [0, 0.12, 0.17] }, elbows: 'out' },
      right: {
        feet: { raise: 28, out: 82 },
        ankles: 92,
        hands: [0.1, 1.15, 0.73],
        elbows: 'down',
        thumbs: 'up',
      },
    },
    { right: { feet: { raise: 11, out: 40 }, ankles: 92 }, time: 0.6 },
    { right: { feet: { raise: 20, out: -46 }, ankles: 92 }, time: 0.6, hold: 0.4 },
  ],
}

/**
 * The variants of the leg press keep the feet on their plate by hand-chosen numbers. For the
 * high-foot version the plate is 0.14 further up: the foot goes from [0.55, 1.21] to [0.43, 1.29],
 * which is 0.2 / √2 = 0.14 measured across the rails' direction, and its lower pose has the same
 * shift. Move plate and feet together. Hip adduction runs the other way from abduction, closing
 * from 46 to 6.
 */
export const legMachines: Record<number, Exercise> = {
  14: legPress, // Leg Press
  17: legExtension, // Leg Extension
  18: lyingCurl, // Lying Leg Curl
  22: standingCalf, // Standing Calf Raise
  23: seatedCurl, // Seated Leg Curl
  26: vary(abduction, {
    view: 22,
    equipment: hipMachine(false).filter((_, i) => i !== 1),
    every: armsCrossed,
  }), // Hip Abduction Machine
  27: vary(abduction, {
    equipment: hipMachine(true),
    still: 0,
    poses: [{ feet: { raise: 84, out: 46, bend: 82 } }, { feet: { raise: 84, out: 6, bend: 82 } }],
  }), // Hip Adduction Machine
  29: seatedCalf, // Seated Calf Raise
  35: cableKickback, // Glute Kickback
  39: vary(legPress, {
    equipment: [...legPressFrame, footPlate({ tilt: 135, above: -0.2 })],
    poses: [
      { feet: [0.545, 1.187, 0.12], heels: -155, hold: 0.5 },
      { feet: [0.62, 1.262, 0.12], heels: -100, hold: 0.5 },
    ],
  }), // Leg Press Calf Raise
  43: cableAbduction, // Standing Cable Hip Abduction
  44: cableAdduction, // Standing Cable Hip Adduction
  45: standingCurl, // Standing Leg Curl
  46: vary(legExtension, {
    works: 'right',
    equipment: [seat({ high: 0.55, back: 10 }), ...shinRoller(0.09, [0.43, 0.59, 0.25], 'right')],
    every: { left: { feet: { raise: 82, bend: 96 } } },
  }), // Single-Leg Leg Extension
  47: vary(legPress, {
    works: 'right',
    equipment: [...legPressFrame, footPlate({ feet: 'right' })],
    every: { left: { feet: [0.42, 0, 0.22], heels: 0, toes: 10 } },
  }), // Single-Leg Leg Press
  48: vary(legPress, {
    view: 112,
    above: 34,
    equipment: [...legPressFrame, footPlate({ above: 0.14, wide: 0.7 })],
    every: { toes: 20 },
    poses: [{ feet: [0.43, 1.29, 0.27] }, { feet: [0.25, 1.11, 0.27] }],
  }), // High-Foot Leg Press
}
