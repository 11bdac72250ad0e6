/*
 * Describes hip extension and hip opening movements as pairs of poses, with the equipment drawn
 * around them. Hip thrust and glute bridge are the two bases that vary turns into the other
 * entries, while the clamshell stands alone. Variant poses line up with the base poses by
 * position, so adding or reordering a base pose means revisiting each variant. Equipment placed on
 * a spot such as the hips moves with the body, while equipment given plain coordinates stays where
 * it is.
 */
import {
  ball,
  barbell,
  barPad,
  block,
  lever,
  loopBand,
  mat,
  oneDumbbell,
  plate,
  roller,
} from '../equipment.ts'
import { type Equipment, type Exercise, vary } from '../figure/pose.ts'
import { onFloor, onSide, palmsDown } from './shared.ts'

/**
 * The feet are set once and not repeated, so they stay planted while the hips rise from 0.27 to
 * 0.51 and lean goes from -48 to -88, which brings the trunk almost level. The hand position is
 * measured from the hips, which turn during the lift, so the second pose has to restate it: 0.07
 * becomes 0.01 to keep the grip at the bar. The pad is 0.41 high and carries the upper back;
 * changing its height means adjusting hips and lean in both poses.
 */
const hipThrust: Exercise = {
  view: 42,
  above: 12,
  equipment: [
    barbell({ plates: 0.2 }),
    barPad(),
    block({ at: [-0.62, 0], size: [0.55, 0.41, 1], colour: 'pad' }),
  ],
  poses: [
    {
      hips: [-0.01, 0.27],
      lean: -48,
      feet: [0.54, 0, 0.17],
      toes: 12,
      hands: { on: 'hips', at: [0.17, 0.07, 0.34] },
      elbows: 'back out',
      thumbs: 'in',
      head: 20,
    },
    { hips: [0.01, 0.51], lean: -88, hands: { on: 'hips', at: [0.15, 0.01, 0.34] }, head: 25, hold: 0.7 },
  ],
}

/** The shoulders stay on the floor. */
const gluteBridge: Exercise = {
  view: 75,
  above: 12,
  equipment: [mat({ at: -0.2 })],
  poses: [
    {
      ...onFloor,
      shoulders: [-0.46, 0.125],
      feet: [0.42, 0, 0.13],
      hands: [0.06, 0.03, 0.27],
      ...palmsDown,
      elbows: 'out',
    },
    { shoulders: [-0.46, 0.13], lean: -116, head: 24, hold: 0.7 },
  ],
}

/**
 * Spreading onSide brings its left block along, but writing a new left block replaces that one
 * entirely, so onSide.left is spread again inside it to keep the arm and other settings. Both legs
 * have the same reach, 0.71, and so the same bend at the knee. The second pose turns only the left
 * knee to 'front out' and leaves the feet alone, which opens the legs from the hip while the heels
 * keep their place.
 */
const clamshell: Exercise = {
  works: 'left',
  view: 65,
  above: 25,
  equipment: [loopBand(), mat({ at: -0.2 })],
  poses: [
    {
      ...onSide,
      feet: { raise: 2, reach: 0.71 }, // the heels stay together
      knees: 'front',
      ankles: 95,
      left: { ...onSide.left, feet: { raise: 11, out: -90, reach: 0.71 } },
    },
    { left: { knees: 'front out' } },
  ],
}

/** A kettlebell that lies on the hips, with its handle towards the chest. */
const bellOnHips: Equipment = (body) => [
  ...ball({ at: { on: 'hips', at: [0.2, -0.02, 0] }, radius: 0.09, colour: 'dark' })(body),
  ...lever({ on: 'hips', at: [0.22, 0.03, 0.06] }, { on: 'hips', at: [0.24, 0.12, 0.05] })(body),
  ...lever(
    { on: 'hips', at: [0.22, 0.03, 0.06], side: 'left' },
    { on: 'hips', at: [0.24, 0.12, 0.05], side: 'left' },
    { on: 'hips', at: [0.24, 0.12, 0.05] },
  )(body),
]

/**
 * The machine frame is fitted to the base pose: its pad starts at 0.31 and is 0.1 thick, so its
 * top is at 0.41 like the bench it replaces, and the feet move to y 0.03, the thickness of the
 * foot plate. Fixed points use a signed z, -0.42 for the left, while spots on the body keep 0.42
 * and add side: 'left'. The kettlebell entry repeats the same hands in both poses because the hip
 * thrust sets them in each, and one left out would fall back to the barbell grip.
 */
export const glutes: Record<number, Exercise> = {
  16: hipThrust, // Barbell Hip Thrust
  30: gluteBridge, // Glute Bridge
  36: vary(hipThrust, {
    view: 62,
    equipment: [
      roller({ at: { on: 'hips', at: [0.18, 0.08, 0] }, long: 0.84, radius: 0.06 }),
      lever([-0.78, 0.3, 0.42], { on: 'hips', at: [0.18, 0.08, 0.42] }),
      lever([-0.78, 0.3, -0.42], { on: 'hips', at: [0.18, 0.08, 0.42], side: 'left' }),
      plate({ at: [-0.78, 0.3, 0.48], facing: [0, 0, 1], radius: 0.2 }),
      plate({ at: [-0.78, 0.3, -0.48], facing: [0, 0, 1], radius: 0.2 }),
      block({ at: [-0.6, 0], size: [0.5, 0.1, 0.4], from: 0.31, colour: 'pad' }),
      block({ at: [-0.6, 0], size: [0.1, 0.31, 0.1], colour: 'frame' }),
      block({ at: [0, 0], size: [1.6, 0.05, 0.1], colour: 'frame' }),
      block({ at: [0.62, 0], size: [0.5, 0.03, 0.6], colour: 'frame' }),
    ],
    every: { feet: [0.54, 0.03, 0.13] },
  }), // Machine Hip Thrust
  37: vary(hipThrust, {
    works: 'right',
    view: 60,
    equipment: [
      oneDumbbell({ along: [0, 0, 1] }),
      block({ at: [-0.62, 0], size: [0.55, 0.41, 1], colour: 'pad' }),
    ],
    every: { left: { feet: { raise: 72, bend: 70 }, ankles: 95 } },
    poses: [
      { hands: { on: 'hips', at: [0.19, 0.09, 0.07] } },
      { hands: { on: 'hips', at: [0.19, 0.08, 0.07] } },
    ],
  }), // Single-Leg Hip Thrust
  77: vary(gluteBridge, {
    view: 60,
    equipment: [barbell({ plates: 0.2 }), barPad(), mat({ at: -0.2 })],
    every: { palms: 'fist', fingers: undefined, elbows: 'back out' },
    poses: [
      { hands: { on: 'hips', at: [0.17, 0.05, 0.34] } },
      { hands: { on: 'hips', at: [0.15, 0.01, 0.34] } },
    ],
  }), // Barbell Glute Bridge
  78: vary(gluteBridge, {
    works: 'right',
    every: {
      hands: { on: 'hips', at: [0.375, 0.285, 0.04] },
      palms: 'flat',
      fingers: 'in',
      elbows: 'out',
      left: { feet: { raise: 130, bend: 122 }, ankles: 110 },
    },
  }), // Single-Leg Glute Bridge
  79: vary(gluteBridge, {
    view: 48,
    equipment: [loopBand({ at: 0.97 }), mat({ at: -0.2 })],
    every: { feet: [0.42, 0, 0.17] },
    poses: [{ knees: [0.4, 1, 0.1] }, { knees: [0.4, 1, 0.4] }],
  }), // Banded Glute Bridge
  80: vary(hipThrust, {
    view: 62,
    equipment: [bellOnHips, block({ at: [-0.62, 0], size: [0.55, 0.41, 1], colour: 'pad' })],
    poses: [
      { hands: { on: 'hips', at: [0.24, 0.06, 0.09] }, thumbs: 'up' },
      { hands: { on: 'hips', at: [0.24, 0.06, 0.09] }, thumbs: 'up' },
    ],
  }), // Kettlebell Hip Thrust
  83: clamshell, // Banded Clamshell
}
