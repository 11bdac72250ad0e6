/*
 * Describes exercises for the muscles around the hip, plus stepping, pushing and jumping
 * movements. Two ways of treating the sides run through it: an entry with works names one side and
 * writes the motion of that leg, while an entry wrapped in bothSides is written for one leading
 * leg. Shared starting poses are spread first and then adjusted, so a key written after the spread
 * wins. Where a foot stands on a box, its y equals the height of the block, as with 0.3 in Lateral
 * Step-Up, 0.22 in Step-Down and 0.5 in Box Jump, so the two numbers must change together.
 */
import { block, handles, lever, loopBand, mat, plate, post } from '../equipment.ts'
import { bothSides, type Exercise, type Pose } from '../figure/pose.ts'
import { handsTogether, onSide, palmsDown } from './shared.ts'

/** On hands and knees. */
const allFours: Pose = {
  hips: [-0.35, 0.5],
  lean: 83,
  feet: { raise: 90, bend: 90 },
  ankles: 150,
  hands: [0.12, 0.027, 0.17],
  ...palmsDown,
  elbows: 'down',
}

/**
 * Sets no feet, so the entries that spread it place each foot themselves. Banded Lateral Walk also
 * replaces the hips, to add a sideways z that follows the steps. Foot z counts outwards on each
 * side, so a left foot at 0.28 is at -0.28 in space and one at -0.02 is just right of the middle.
 * The walk starts with the feet at -0.02 and -0.28 and the hips at -0.15, halfway between. The
 * right foot goes to 0.3 and the hips to 0.02, then the left foot closes up and the hips reach
 * 0.15, again about halfway, which keeps the body balanced.
 */
const halfSquat: Pose = {
  hips: [-0.15, 0.79],
  lean: 22,
  ...handsTogether,
}

/**
 * Sled Push stays in place: the right foot slides back along the floor from -0.12 to -0.5 while
 * the left swings forward from -0.86 to -0.42, lifted 0.24, so the feet nearly meet halfway
 * through the step. Box Jump needs its six poses in order: stand, dip, flight, landing, standing
 * on the box, and a step down with the left foot still at 0.5, from which the round loop returns
 * to the start. Side-Lying Leg Raise and Side-Lying Hip Adduction spread the onSide block again in
 * the second pose, so the moving side is given in full and only its feet differ.
 */
export const hips: Record<number, Exercise> = {
  66: {
    works: 'right',
    view: 165,
    still: 0,
    equipment: [block({ at: [0.08, 0.34], size: [0.5, 0.3, 0.44] })],
    poses: [
      {
        hips: [-0.12, 0.84, 0.1],
        lean: 16,
        hands: { on: 'hips', at: [0.05, 0.12, 0.16] },
        elbows: 'out',
        right: { feet: [0.08, 0.3, 0.3] },
        left: { feet: [0.08, 0, 0.06] },
      },
      { hips: [-0.03, 1.215, 0.27], lean: 2, left: { feet: [0.03, 0.4, -0.17], ankles: 98 } },
    ],
  }, // Lateral Step-Up
  67: {
    works: 'right',
    view: 65,
    equipment: [block({ at: [0, 0], size: [0.42, 0.22, 0.6] })],
    poses: [
      {
        hips: [-0.05, 1.14, 0.05],
        hands: { on: 'hips', at: [0.05, 0.12, 0.16] },
        elbows: 'out',
        right: { feet: [0.1, 0.22, 0.1] },
        left: { feet: [0.27, 0.39, 0.1], ankles: 88 },
      },
      { hips: [-0.14, 0.8, 0.05], lean: 20, left: { feet: [0.32, 0.1, 0.1], ankles: 86 }, time: 1.6 },
    ],
  }, // Step-Down
  81: {
    works: 'right',
    view: 80,
    equipment: [mat()],
    poses: [allFours, { right: { feet: { raise: 2, bend: 88 }, ankles: 100 }, hold: 0.5 }],
  }, // Donkey Kick
  82: {
    works: 'right',
    view: 150,
    above: 16,
    equipment: [mat()],
    poses: [
      { ...allFours, knees: 'up' },
      { right: { feet: { raise: 80, out: 72, bend: 90 }, knees: 'up' }, hold: 0.5 },
    ],
  }, // Fire Hydrant
  84: {
    view: 5,
    equipment: [loopBand({ on: 'shin', at: 0.8 })],
    poses: [
      {
        ...halfSquat,
        hips: [-0.15, 0.79, -0.15],
        right: { feet: [0.08, 0, -0.02] },
        left: { feet: [0.08, 0, 0.28] },
      },
      { hips: [-0.15, 0.79, 0.02], right: { feet: [0.08, 0, 0.3] }, time: 0.8 },
      { hips: [-0.15, 0.79, 0.15], left: { feet: [0.08, 0, -0.02] }, time: 0.8 },
    ],
  }, // Banded Lateral Walk
  85: bothSides({
    view: 25,
    equipment: [loopBand()],
    loop: 'round',
    poses: [
      {
        ...halfSquat,
        right: { feet: [0.34, 0, 0.3] },
        left: { feet: [-0.2, 0, 0.3], heels: 25 },
        time: 0.9,
        hold: 0.15,
      },
      {
        hips: [-0.12, 0.83],
        right: { feet: [0.06, 0, 0.28] },
        left: { feet: [0.08, 0.1, 0.16], heels: 8 },
        time: 0.7,
      },
    ],
  }), // Monster Walk
  86: {
    works: 'right',
    view: 85,
    equipment: [
      block({ at: [0.24, 0], size: [0.56, 0.08, 0.34], from: 0.84, tilt: 32, colour: 'pad' }),
      post({ at: [0.42, 0], high: 0.9 }),
      block({ at: [0.1, 0], size: [1, 0.05, 0.4], colour: 'frame' }),
      handles(),
      lever([0.42, 0.75, 0.3], 'right foot'),
    ],
    poses: [
      {
        hips: [-0.16, 0.87],
        lean: 58,
        hands: [0.56, 0.98, 0.22],
        elbows: 'down out',
        thumbs: 'up',
        head: -20,
        left: { feet: [0.02, 0, 0.1] },
        right: { feet: { raise: 78, bend: 92 }, ankles: 95 },
      },
      { right: { feet: { raise: -12, bend: 8 }, ankles: 95 }, hold: 0.5 },
    ],
  }, // Glute Kickback
  87: {
    works: 'left',
    view: 40,
    above: 16,
    equipment: [mat({ at: -0.1 })],
    poses: [
      {
        ...onSide,
        right: { ...onSide.right, feet: { raise: 22, bend: 40 } },
        left: { ...onSide.left, feet: { raise: -6, out: 90, reach: 1 } },
      },
      { left: { ...onSide.left, feet: { raise: 42, out: 90, reach: 1 } }, hold: 0.5 },
    ],
  }, // Side-Lying Leg Raise
  88: {
    works: 'left',
    view: 75,
    equipment: [
      mat({ at: -0.2 }),
      block({ at: [0.84, 0], size: [0.36, 0.08, 0.6], from: 0.45, colour: 'pad' }),
      ...[0.26, -0.26].map((z) => post({ at: [0.84, z], high: 0.45 })),
    ],
    poses: [
      {
        shoulders: [-0.5, 0.5],
        lean: -90,
        roll: 90,
        left: { feet: { raise: 0, reach: 1 }, hands: { on: 'hips', at: [0.02, 0.12, 0.15] }, elbows: 'out' },
        right: {
          feet: { raise: 24, out: 90, reach: 0.98 },
          hands: [-0.5, 0.035, 0.34],
          thumbs: 'up',
          elbows: 'out',
        },
        ankles: 95,
      },
    ],
  }, // Copenhagen Plank
  89: {
    works: 'right',
    view: 35,
    above: 18,
    equipment: [mat({ at: -0.1 })],
    poses: [
      {
        ...onSide,
        right: { ...onSide.right, feet: { raise: 0, out: -90, reach: 1 } },
        left: { ...onSide.left, feet: { raise: 78, out: -8, bend: 95 } },
      },
      { right: { ...onSide.right, feet: { raise: 16, out: -90, reach: 1 } }, hold: 0.5 },
    ],
  }, // Side-Lying Hip Adduction
  98: bothSides({
    view: 75,
    loop: 'round',
    equipment: [
      block({ at: [0.86, 0], size: [0.9, 0.09, 0.6], colour: 'frame' }),
      post({ at: [0.78, 0.22], high: 1.05 }),
      post({ at: [0.78, -0.22], high: 1.05 }),
      plate({ at: [0.62, 0.16, 0], facing: [0, 1, 0], radius: 0.2 }),
      plate({ at: [0.62, 0.22, 0], facing: [0, 1, 0], radius: 0.2 }),
      plate({ at: [0.62, 0.28, 0], facing: [0, 1, 0], radius: 0.2 }),
      lever([0.62, 0.09, 0], [0.62, 0.5, 0]),
    ],
    poses: [
      {
        hips: [-0.28, 0.76],
        lean: 52,
        hands: [0.725, 0.92, 0.2],
        elbows: 'down out',
        thumbs: 'up',
        head: -25,
        right: { feet: [-0.12, 0, 0.1], heels: 18 },
        left: { feet: [-0.86, 0, 0.1], heels: 45 },
        time: 0.45,
      },
      {
        right: { feet: [-0.5, 0, 0.1], heels: 28 },
        left: { feet: [-0.42, 0.24, 0.1], heels: 30 },
        time: 0.45,
      },
    ],
  }), // Sled Push
  99: {
    view: 70,
    loop: 'round',
    still: 2,
    equipment: [block({ at: [0.72, 0], size: [0.56, 0.5, 0.7] })],
    poses: [
      { hold: 0.2, hands: { raise: 6, out: 90, reach: 0.97 }, thumbs: 'front in', time: 0.8 },
      { hips: [-0.2, 0.68], lean: 36, hands: { raise: -40, out: -15, reach: 0.97 }, time: 0.5 },
      {
        hips: [0.3, 1.2],
        lean: 14,
        feet: { raise: 62, bend: 84 },
        ankles: 105,
        hands: { raise: 92, out: 14, reach: 0.97 },
        time: 0.5,
      },
      {
        hips: [0.46, 0.98],
        lean: 34,
        feet: [0.74, 0.5, 0.13],
        hands: { raise: 88, out: 10, reach: 0.97 },
        time: 0.35,
        hold: 0.1,
      },
      { hips: [0.63, 1.425], lean: 0, hands: { raise: 6, out: 90, reach: 0.97 }, time: 0.6, hold: 0.2 },
      {
        hips: [0.26, 0.94],
        lean: 10,
        right: { feet: [0.08, 0, 0.11], heels: 20 },
        left: { feet: [0.6, 0.5, 0.12] },
        time: 0.7,
      },
    ],
  }, // Box Jump
}
