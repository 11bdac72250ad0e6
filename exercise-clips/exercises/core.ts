/*
 * Holds the movements of trunk exercises as plain data, built once when the module loads and
 * exported under numeric ids. A later pose in a list gives only what differs from the one before,
 * so the first pose has to set the whole starting position. The base exercises stand above the
 * table because it spreads them or hands them to vary while loading, and a const cannot be read
 * before its own line has run. Spreads copy one level deep, so nested arrays are shared and must
 * not be changed in place. Body and equipment meet through matching numbers: the hanging hands sit
 * at y 2.3, on a bar 2.3 high.
 */
import {
  abWheel,
  ball,
  bench,
  block,
  cable,
  dipBars,
  dumbbells,
  fixedBar,
  handles,
  lever,
  mat,
  oneDumbbell,
  pad,
  post,
  roller,
  seat,
  spotOf,
  straps,
} from '../equipment.ts'
import { bothSides, type Equipment, type Exercise, type Pose, vary } from '../figure/pose.ts'
import { add } from '../figure/vectors.ts'
import { armsCrossed, handOnWaist, inLine, onFloor, palmsDown, seated } from './shared.ts'

// Planks

const plank: Exercise = {
  view: 70,
  equipment: [mat({ at: -0.5 })],
  poses: [{ ...inLine(0.33), hands: [0.36, 0.035, 0.16], elbows: 'down', thumbs: 'up' }],
}

/**
 * Several entries stand on this one: the strap plank, Mountain Climbers and Plank Shoulder Taps
 * spread highPlank.poses[0], and High Plank uses the whole object. A change here therefore reaches
 * them wherever they do not override it. Keep the pose at index 0 and complete in itself. Key
 * order matters, because a later key or spread replaces an earlier one: inLine(0.61) gives the
 * body line first, and elbows comes after palmsDown so that 'down' wins whatever that fragment
 * holds. The z of 0.19 counts outwards on both sides, so one triple places both hands.
 */
const highPlank: Exercise = {
  view: 70,
  equipment: [mat({ at: -0.5 })],
  poses: [
    {
      ...inLine(0.61),
      hands: [-0.02, 0.015, 0.19],
      ...palmsDown,
      elbows: 'down',
      squeeze: -0.03,
    },
  ],
}

/**
 * Keys at the top level apply to both sides, and the left and right blocks then override them for
 * one side. Both legs start from raise 0; the right block names no feet and keeps that, while the
 * left foot goes to raise 7. The supporting hand shares x -0.5 with the shoulders, and its elbow
 * gets a direction, [0, -1, 0], straight down, so the prop stays below the shoulder. Side Plank
 * Hip Dips changes only shoulders, lean and bend, and relies on the limbs set here: its shoulders
 * drop from 0.51 to 0.45 while lean goes from -72 to -83.5.
 */
const sidePlank: Exercise = {
  view: 80,
  equipment: [mat({ at: 0.2 })],
  poses: [
    {
      shoulders: [-0.5, 0.5],
      lean: -74,
      roll: 90,
      feet: { raise: 0 },
      ankles: 95,
      right: { hands: [-0.5, 0.035, 0.34], thumbs: 'up', elbows: [0, -1, 0] },
      left: {
        feet: { raise: 7, out: -90 }, // one foot on the other
        hands: { on: 'hips', at: [0.02, 0.12, 0.15] },
        elbows: 'out',
      },
    },
  ],
}

/** The forearms lie on a large ball, which rolls with them. */
const ballUnderArms: Equipment = (body) =>
  ball({ at: add(spotOf(body, 'hands'), [-0.13, -0.3, 0]), radius: 0.27 })(body)

/** Both hands and the chest move together: forward, and to the right. */
const stirred = (front: number, right: number): Pose => ({
  ...inLine(0.86),
  shoulders: [-0.115, 0.86, right * 0.4],
  feet: [-1.24, 0, 0.24],
  right: { hands: [0.19 + front, 0.57, 0.13 + right], elbows: 'down', thumbs: 'up' },
  left: { hands: [0.19 + front, 0.57, 0.13 - right], elbows: 'down', thumbs: 'up' },
  time: 0.7,
})

/**
 * A base for the two TRX entries, not listed in the table by itself. The order of the spreads
 * decides the result: the high plank comes first, then inLine with raised feet replaces the body
 * line, then feet, hands and heels replace single values. Palms, elbows and squeeze come through
 * from the high plank unless inLine sets them. In the Knee Tuck the feet travel from x -1.335 to
 * -0.62, about 0.7 forward, at nearly the same height, while the second pose pins the shoulders at
 * 0.61, the number passed to inLine. Change the two together, or the shoulders will drift during
 * the tuck.
 */
const strapPlank: Exercise = {
  view: 75,
  equipment: [straps({ from: [-1.15, 2.3, 0], to: 'foot' })],
  poses: [
    {
      ...highPlank.poses[0],
      ...inLine(0.61, { raised: 0.3 }),
      feet: [-1.335, 0.312, 0.09],
      hands: [0.05, 0.015, 0.19],
      heels: 85,
    },
  ],
}

// On the back

const behindEars: Pose = {
  hands: { on: 'head', at: [0, 0.02, 0.13] },
  palms: 'flat',
  elbows: 'out up',
  fingers: 'up back',
  thumbs: 'down',
}

/**
 * The second pose changes curl and head but not lean, so the trunk rounds up while its tilt stays
 * as onFloor set it. That is the difference from Sit-Up, which also moves lean to -62 and then -16
 * to bring the whole trunk upright. behindEars is spread after onFloor so that its hand position
 * wins. Sit-Up, Oblique Crunch, Stability Ball Crunch, Decline Crunch and Toe Touches spread this
 * exercise but replace its poses, so they take only the view, the height of view and the mat from
 * here, and some of them replace those too.
 */
const crunch: Exercise = {
  view: 75,
  above: 12,
  equipment: [mat({ at: -0.1 })],
  poses: [
    { ...onFloor, ...behindEars },
    { curl: [8, 30], head: 12 },
  ],
}

/** Stretched out on the floor, with the palms beside the hips. */
const stretched: Pose = {
  ...onFloor,
  feet: { raise: 6 },
  ankles: 125,
  hands: [0.13, 0.015, 0.24],
  ...palmsDown,
  elbows: 'out',
}

/**
 * Only the feet change: they swing from raise 6 in the stretched pose to 90, while trunk, hands
 * and ankles stay put. Starting at 6 and not 0 keeps the legs a little above level at the bottom
 * of the movement. Reverse Crunch, V-Up, Hollow Body Hold and Scissor Kicks spread this object for
 * its view and mat and bring their own poses, which begin from stretched again. Editing the poses
 * here therefore alters Lying Leg Raise alone, while editing stretched reaches those four as well,
 * and Toe Touches too.
 */
const legRaise: Exercise = {
  view: 75,
  above: 10,
  equipment: [mat({ at: 0.1 })],
  poses: [stretched, { feet: { raise: 90 } }],
}

// Hanging

const hanging: Exercise = {
  view: 70,
  equipment: [fixedBar({ high: 2.3 })],
  poses: [
    {
      shoulders: [0, 1.635],
      hands: [0, 2.3, 0.22],
      elbows: 'out',
      thumbs: 'in',
      feet: { raise: 0, reach: 0.99 },
      ankles: 125,
      head: 0,
    },
    { feet: { raise: 90, reach: 0.99 } },
    { lean: -30, curl: [30, 0], shoulders: [-0.06, 1.64], time: 0.6 },
  ],
}

/**
 * Entries passed to bothSides write out one side only, such as the right hand in Plank Shoulder
 * Taps. Stir the Pot needs its four poses in this order, front, right, back, left, so the hands
 * circle instead of crossing the middle. Its ball sits 0.3 below hands at 0.57, a centre of 0.27
 * that equals the radius, so it touches the floor. In Captain's Chair the flatMap builds both arm
 * rests from z 0.29 and -0.29, and the hands use 0.29 to meet the grips. In Toe Touches, fingers:
 * undefined clears the value that came with stretched.
 */
export const core: Record<number, Exercise> = {
  1314: plank, // Plank
  1315: crunch, // Crunch
  1316: hanging, // Hanging Leg Raise
  1317: {
    view: 70,
    equipment: [mat(), cable({ from: [0.6, 2.1, 0], handle: 'rope' })],
    poses: [
      {
        hips: [-0.08, 0.5],
        lean: 14,
        feet: { raise: 0, bend: 92, room: true },
        ankles: 150,
        hands: { on: 'head', at: [0.06, 0.02, 0.13] },
        elbows: 'front down',
        thumbs: 'up',
        head: 10,
      },
      { lean: 34, curl: [42, 44], head: 20 },
    ],
  }, // Cable Crunch
  1318: sidePlank, // Side Plank
  1319: legRaise, // Lying Leg Raise
  1320: bothSides({
    view: 65,
    above: 16,
    equipment: [mat({ at: 0.1 })],
    loop: 'round',
    poses: [
      {
        ...onFloor,
        ...behindEars,
        curl: [16, 34],
        twist: -38,
        left: { feet: { raise: 126, bend: 112 }, ankles: 110 },
        right: { feet: { raise: 16, reach: 0.99 }, ankles: 130 },
        time: 1,
        hold: 0.25,
      },
    ],
  }), // Bicycle Crunch
  1321: bothSides({
    view: 70,
    above: 12,
    equipment: [mat({ at: -0.1 })],
    poses: [
      { ...onFloor, hands: { raise: 90 }, thumbs: 'up', feet: { raise: 90, bend: 90 }, ankles: 95 },
      { right: { hands: { raise: 170 } }, left: { feet: { raise: 5 }, ankles: 110 }, hold: 0.2 },
    ],
  }), // Dead Bug
  1322: bothSides({
    view: 18,
    above: 20,
    equipment: [mat({ at: 0.2 }), oneDumbbell({ along: [0, 0, 1], size: 1 })],
    poses: [
      {
        hips: [0, 0.12],
        lean: -38,
        feet: [0.72, 0.07, 0.1],
        heels: -25,
        hands: [0.24, 0.56, 0.05],
        elbows: 'down out',
        thumbs: 'in',
        time: 0.6,
      },
      {
        twist: 42,
        right: { hands: [0, 0.22, 0.38], elbows: 'back' },
        left: { hands: [0.02, 0.22, -0.29], elbows: 'front' },
        time: 0.7,
      },
    ],
  }), // Russian Twist
  1323: {
    view: 75,
    equipment: [mat({ at: -0.1 }), abWheel()],
    poses: [
      {
        hips: [-0.42, 0.48],
        lean: 46,
        curl: [8, 20],
        feet: [-0.83, 0.08, 0.1],
        ankles: 160,
        hands: [0.04, 0.095, 0.12],
        elbows: 'back',
        thumbs: 'in',
        head: 0,
      },
      { hips: [-0.24, 0.44], lean: 70, curl: [6, 16], hands: [0.7, 0.095, 0.12], time: 0.8 },
      { hips: [-0.07, 0.32], lean: 84, curl: [4, 10], hands: [1.02, 0.095, 0.12], time: 0.8 },
    ],
  }, // Ab Wheel Rollout
  1324: {
    view: 70,
    equipment: [
      seat({ back: 5 }),
      handles(),
      pad({ on: 'chest', at: [0.17, -0.05, 0], size: [0.07, 0.14, 0.36] }),
      lever([-0.02, 0.78, 0.34], 'right hand'),
      lever([-0.02, 0.78, -0.34], 'left hand'),
    ],
    poses: [
      {
        ...seated,
        lean: -4,
        hands: { on: 'chest', at: [0.2, 0.08, 0.25] },
        elbows: 'down',
        thumbs: 'up',
        head: 0,
      },
      { lean: 6, curl: [34, 34], head: 8 },
    ],
  }, // Machine Crunch
  1325: {
    ...legRaise,
    poses: [
      { ...stretched, shoulders: [-0.46, 0.125], feet: { raise: 92, bend: 95 } },
      { shoulders: [-0.45, 0.125], lean: -132, curl: [42, 0], feet: { raise: 108, bend: 105 } },
    ],
  }, // Reverse Crunch
  1326: {
    view: 40,
    equipment: [cable({ from: [0.28, 1.25, -1.15], to: 'right hand', handle: 'grip', aside: 0 })],
    poses: [
      {
        feet: [0.06, 0, 0.17],
        right: { hands: [0.17, 1.26, 0.035], elbows: 'down out', thumbs: 'up' },
        left: { hands: [0.2, 1.25, 0.03], elbows: 'down out', thumbs: 'up' },
      },
      {
        right: { hands: [0.575, 1.27, 0.035], elbows: 'down out', thumbs: 'up' },
        left: { hands: [0.57, 1.25, 0.03], elbows: 'down out', thumbs: 'up' },
        hold: 1,
      },
    ],
  }, // Pallof Press
  1327: bothSides({
    ...highPlank,
    loop: 'round',
    poses: [
      {
        ...highPlank.poses[0],
        curl: 8,
        right: { feet: { raise: 128, bend: 134 }, ankles: 88 },
        time: 0.28,
        hold: 0.2,
      },
      // The feet change places in the air.
      { lean: 79, feet: { raise: 70, bend: 100 }, ankles: 95, time: 0.28 },
    ],
  }), // Mountain Climbers
  1328: vary(hanging, {
    poses: [
      {},
      { feet: { raise: 88, bend: 95 } },
      { feet: { raise: 100, bend: 105 }, lean: -30, curl: [30, 0], shoulders: [-0.06, 1.64] },
    ],
  }), // Hanging Knee Raise
  1329: {
    view: 60,
    equipment: [
      block({ at: [-0.17, 0], size: [0.07, 0.7, 0.3], from: 1, colour: 'pad' }),
      post({ at: [-0.25, 0], high: 1.75 }),
      ...[0.29, -0.29].flatMap((z) => [
        block({ at: [0.1, z], size: [0.46, 0.06, 0.11], from: 1.25, colour: 'pad' }),
        lever([0.36, 1.28, z], [0.36, 1.42, z]),
        lever([-0.25, 1.25, z], [0.36, 1.25, z]),
        lever([-0.25, 1.25, z], [-0.25, 0, z]),
      ]),
      block({ at: [-0.25, 0], size: [0.08, 0.05, 0.66], from: 1.22, colour: 'frame' }),
      block({ at: [-0.15, 0], size: [0.6, 0.05, 0.66], colour: 'frame' }),
    ],
    poses: [
      {
        shoulders: [-0.01, 1.6],
        hands: [0.36, 1.37, 0.29],
        elbows: 'down back',
        thumbs: 'up',
        feet: { raise: 2, reach: 0.99 },
        ankles: 125,
      },
      { feet: { raise: 100, bend: 100 }, lean: -16, curl: [16, 6] },
    ],
  }, // Captain's Chair Knee Raise
  1330: {
    ...legRaise,
    poses: [
      { ...stretched, hands: { raise: 172, out: 60 }, fingers: 'up', thumbs: 'in' },
      {
        lean: -30,
        curl: [12, 18],
        feet: { raise: 114 },
        hands: { on: 'shin', at: [0.06, -0.37, 0.01] },
        elbows: 'out',
        fingers: 'up front',
        thumbs: 'in',
      },
    ],
  }, // V-Up
  1331: {
    ...crunch,
    poses: [
      { ...onFloor, ...armsCrossed },
      { lean: -62, curl: [24, 28], time: 0.8 },
      { lean: -16, curl: [6, 8], time: 0.8 },
    ],
  }, // Sit-Up
  1332: {
    ...legRaise,
    poses: [
      {
        ...stretched,
        curl: [8, 24],
        feet: { raise: 16 },
        ankles: 140,
        hands: { raise: 172, out: 60 },
        fingers: 'up',
        thumbs: 'in',
      },
    ],
  }, // Hollow Body Hold
  1333: {
    view: 25,
    equipment: [cable({ from: [0.4, 2.1, -1.05], to: 'right hand', handle: 'grip', aside: 0 })],
    poses: [
      {
        hips: [-0.04, 0.87],
        twist: -38,
        feet: [0.06, 0, 0.3],
        toes: 15,
        right: { hands: [0.26, 1.66, -0.38], elbows: 'down', thumbs: 'up' },
        left: { hands: [0.26, 1.72, 0.4], elbows: 'down', thumbs: 'up' },
      },
      {
        hips: [-0.06, 0.85],
        lean: 8,
        twist: 0,
        right: { hands: [0.6, 1.16, 0.03], elbows: 'down', thumbs: 'up' },
        left: { hands: [0.6, 1.22, 0], elbows: 'down', thumbs: 'up' },
        time: 0.7,
      },
      {
        time: 0.7,
        hips: [-0.16, 0.72, 0.06],
        lean: 36,
        twist: 38,
        right: { hands: [0.35, 0.64, 0.36], elbows: 'down', thumbs: 'up' },
        left: { hands: [0.36, 0.69, -0.33], elbows: 'down', thumbs: 'up', heels: 30, toes: -15 },
      },
    ],
  }, // Cable Wood Chop
  1334: bothSides({
    view: 70,
    above: 30,
    equipment: [mat({ at: -0.1 })],
    loop: 'round',
    poses: [
      {
        ...onFloor,
        feet: [0.44, 0, 0.15],
        curl: [6, 24],
        bend: 20,
        hands: [0.05, 0.07, 0.3],
        palms: 'flat',
        fingers: [1, 0, 0],
        thumbs: 'up',
        elbows: 'out',
        right: { hands: [0.17, 0.09, 0.28] },
        time: 0.9,
        hold: 0.15,
      },
    ],
  }), // Heel Touches
  1335: {
    ...crunch,
    view: 60,
    above: 20,
    poses: [
      {
        ...onFloor,
        ...behindEars,
        hips: [0, 0.15],
        roll: 58,
        twist: -58,
        feet: { raise: 62, bend: 95 },
        ankles: 110,
      },
      { curl: [4, 32], head: 12 },
    ],
  }, // Oblique Crunch
  1336: {
    view: 10,
    equipment: [dumbbells({ hands: 'right', size: 1.2 })],
    poses: [
      {
        right: { hands: { raise: 7, out: 90, reach: 0.99, room: true }, elbows: 'back', thumbs: 'front' },
        left: handOnWaist,
      },
      { bend: 34, hips: [-0.03, 0.925, -0.03] },
    ],
  }, // Dumbbell Side Bend
  1337: bothSides({
    ...highPlank,
    view: 50,
    poses: [
      { ...highPlank.poses[0], feet: [-1.3, 0, 0.24], time: 0.45 },
      {
        right: { hands: [-0.02, 0.28, 0.1], fingers: 'up in', thumbs: 'back', elbows: 'down out' },
        time: 0.45,
      },
      {
        right: {
          hands: { on: 'chest', at: [0.11, 0, -0.15] },
          fingers: 'in',
          thumbs: 'up',
          elbows: 'down out',
        },
        time: 0.45,
        hold: 0.2,
      },
    ],
  }), // Plank Shoulder Taps
  1338: highPlank, // High Plank
  1339: {
    view: 60,
    equipment: [ballUnderArms],
    loop: 'round',
    poses: [stirred(0.07, 0), stirred(0, 0.07), stirred(-0.07, 0), stirred(0, -0.07)],
  }, // Stir the Pot
  1340: {
    ...crunch,
    equipment: [ball({ at: [-0.03, 0.3, 0], radius: 0.3 })],
    poses: [
      {
        ...behindEars,
        hips: [0.14, 0.7],
        lean: -98,
        curl: [-12, -16],
        feet: [0.66, 0, 0.22],
        toes: 10,
        head: 0,
      },
      { curl: [14, 30], head: 12 },
    ],
  }, // Stability Ball Crunch
  1341: {
    ...crunch,
    view: 70,
    equipment: [
      bench({ back: -18, seat: 0.4, high: 0.5 }),
      roller({ at: { on: 'shin', at: [0.085, -0.34, 0] } }),
    ],
    poses: [
      {
        ...armsCrossed,
        hips: [0.03, 0.63],
        lean: -104,
        curl: [6, 14],
        feet: [0.62, 0.42, 0.11],
        ankles: 90,
        head: 5,
      },
      { lean: -84, curl: [28, 34], head: 12 },
    ],
  }, // Decline Crunch
  1342: bothSides({
    ...legRaise,
    view: 25,
    above: 28,
    loop: 'round',
    poses: [
      { ...stretched, feet: [0.82, 0.27, 0.24], ankles: 140, time: 0.45 },
      {
        right: { feet: [0.82, 0.34, -0.07], ankles: 140 },
        left: { feet: [0.82, 0.2, -0.07], ankles: 140 },
        time: 0.45,
      },
    ],
  }), // Scissor Kicks
  1343: vary(strapPlank, {
    poses: [
      {},
      { ...{ shoulders: [0, 0.61] }, lean: 78, curl: [18, 18], feet: [-0.62, 0.34, 0.09], heels: 100 },
    ],
  }), // TRX Knee Tuck
  1344: vary(strapPlank, {
    every: { feet: { raise: 0, reach: 0.995 }, ankles: 95 },
    poses: [{}, { ...{ shoulders: [0.02, 0.61] }, lean: 136, feet: { raise: 81, reach: 0.995 } }],
  }), // TRX Pike
  1345: {
    view: 75,
    equipment: [bench({ at: 0.12, seat: 0.3 })],
    poses: [
      {
        shoulders: [-0.36, 0.65],
        lean: -156,
        curl: [0, 14],
        feet: { raise: 0 },
        ankles: 140,
        hands: [-0.68, 0.5, 0.13],
        elbows: 'front out',
        thumbs: [1, 0, 0],
        head: 60,
      },
      { shoulders: [-0.36, 0.57], lean: -106, curl: [0, 6], head: 14, time: 1.5 },
    ],
  }, // Dragon Flag
  1346: {
    ...crunch,
    poses: [
      {
        ...stretched,
        feet: { raise: 92 },
        ankles: 95,
        hands: { raise: 80, reach: 0.99 },
        fingers: undefined,
        thumbs: 'in',
      },
      { curl: [10, 34], hands: { raise: 100, reach: 0.99 }, head: 12 },
    ],
  }, // Toe Touches
  1347: {
    view: 70,
    equipment: [bench({ at: 0.02, seat: 0.14 })],
    poses: [
      {
        hips: [0, 0.58],
        lean: -38,
        feet: { raise: 46, reach: 0.98 },
        ankles: 125,
        hands: [-0.19, 0.465, 0.13],
        ...palmsDown,
        elbows: 'back out',
        head: 10,
      },
      { lean: -40, curl: [18, 18], feet: { raise: 106, bend: 118 } },
    ],
  }, // Seated Knee Tuck
  1348: vary(hanging, {
    poses: [
      {},
      { feet: { raise: 95, reach: 0.99 }, lean: -18, curl: [10, 0], shoulders: [-0.12, 1.65] },
      { feet: { raise: 120, reach: 0.99 }, lean: -56, curl: [10, 4], shoulders: [-0.29, 1.71], time: 0.8 },
    ],
  }), // Toes-to-Bar
  1349: {
    view: 65,
    equipment: [dipBars()],
    poses: [
      {
        shoulders: [0, 1.76],
        hands: [0.02, 1.15, 0.28],
        elbows: 'back',
        thumbs: 'front',
        feet: { raise: 90 },
        ankles: 130,
      },
    ],
  }, // L-Sit
  1350: {
    view: 65,
    poses: [
      { lean: 4, hands: { on: 'hips', at: [-0.115, 0.1, 0.13] }, elbows: 'out back' },
      { belly: 0.06, time: 1, hold: 1.2 },
    ],
  }, // Stomach Vacuum
  1351: vary(sidePlank, {
    poses: [
      { shoulders: [-0.51, 0.51], lean: -72, bend: 6 },
      { shoulders: [-0.475, 0.45], lean: -83.5, bend: -35 },
    ],
  }), // Side Plank Hip Dips
  1352: bothSides({
    view: 20,
    above: 24,
    equipment: [mat({ at: -0.1 })],
    poses: [
      {
        shoulders: [-0.46, 0.125],
        lean: -90,
        head: 0,
        feet: { raise: 90 },
        ankles: 110,
        hands: { raise: 88, out: 96 },
        palms: 'flat',
        thumbs: 'up',
        fingers: 'out',
        time: 0.9,
      },
      { lean: -96, roll: 62, twist: -62, time: 0.9, hold: 0.15 },
    ],
  }), // Windshield Wipers
}
