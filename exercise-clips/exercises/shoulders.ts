/*
 * Describes shoulder exercises as poses with weights, cables, bands and machines. Hands are given
 * either as angles of the arm, which carry over when the body is seated or moved, or as points in
 * the room, which must be chosen again for a new position. A few base movements, such as the
 * press, the lateral raise and the opening of the arms, are turned into further exercises with
 * `vary`. Equipment that follows the arms is anchored to a hand or computed from the body.
 */
import {
  band,
  barbell,
  bench,
  block,
  cable,
  dumbbells,
  ezBar,
  handles,
  kettlebell,
  landmine,
  lever,
  mat,
  plate,
  post,
  seat,
  smith,
  wall,
} from '../equipment.ts'
import { type Equipment, type Exercise, type Pose, vary } from '../figure/pose.ts'
import type { Shape } from '../figure/shapes.ts'
import { add, sub, times, type Vec } from '../figure/vectors.ts'
import { handOnWaist, onSlopedPad, palmsDown, seated, slopedPad, upright } from './shared.ts'

/**
 * The slight bend of 12 to 14 stays while the arms rise from 10 to 86, just under shoulder height.
 * Several variants in the table start from these angles.
 */
const lateralRaise: Exercise = {
  view: 15,
  equipment: [dumbbells({ size: 0.85 })],
  poses: [
    { lean: 4, hands: { raise: 10, out: 85, bend: 12 }, elbows: 'back', thumbs: 'front' },
    { hands: { raise: 86, out: 78, bend: 14 } },
  ],
}

/**
 * The arms are given by angles and not by points, so the seated press can use them unchanged with
 * a lower body. The top is a `reach` of 0.99, just short of a straight arm.
 */
const press: Exercise = {
  view: 30,
  equipment: [dumbbells()],
  poses: [
    { hands: { raise: 65, out: 66, bend: 115 }, elbows: 'down', thumbs: 'in' },
    { hands: { raise: 172, out: 70, reach: 0.99 } },
  ],
}
/**
 * `upright` and the bench belong together: the pose is made for a back at 82 degrees, so changing
 * one calls for changing the other. The machine press and the Arnold press build on this.
 */
const seatedPress = vary(press, { equipment: [dumbbells(), bench({ back: 82 })], every: upright })

/** The bar passes the face on its way up. */
const barbellPress: Exercise = {
  view: 35,
  equipment: [barbell({ plates: 0.19 })],
  poses: [
    { hands: [0.16, 1.45, 0.24], elbows: [0.4, -1, 0.2], thumbs: 'in', head: -6 },
    { hands: [0.15, 1.7, 0.25], elbows: [0.3, -1, 0.6], head: -8, time: 0.7 },
    { hands: [0, 2.045, 0.25], head: 0, time: 0.8 },
  ],
}

/**
 * The hands are points in the room here, so sitting down means giving all three again: the start
 * drops from 1.45 to 1.12 and the top from 2.045 to 1.67. The first two poses keep the bar at x =
 * 0.22, in front of the face, before it moves back over the head.
 */
const seatedBarPress = vary(barbellPress, {
  equipment: [barbell({ plates: 0.19 }), bench({ back: 82 })],
  every: upright,
  poses: [{ hands: [0.22, 1.12, 0.28] }, { hands: [0.22, 1.36, 0.28] }, { hands: [0.09, 1.67, 0.28] }],
})

/** The hands rise along the body, and the elbows lead. */
const uprightRow: Exercise = {
  view: 25,
  equipment: [ezBar()],
  poses: [
    { hands: [0.15, 0.79, 0.2], elbows: 'out', thumbs: 'in' },
    { hands: [0.17, 1.26, 0.22], elbows: [0.3, 0, 1] },
  ],
}

/**
 * `out` stays near 0, which is straight ahead, and the raise ends at 100, a little above level.
 */
const frontRaise: Exercise = {
  view: 60,
  equipment: [dumbbells({ size: 0.85 })],
  poses: [
    { hands: { raise: 12, out: 8, reach: 0.98 }, elbows: 'out', thumbs: 'in' },
    { hands: { raise: 100, out: 4, reach: 0.98 } },
  ],
}

/**
 * The negative `head` raises the face against a trunk that leans 74. The incline version sets
 * `head` back to 0 itself, since the sloped pad pose does not mention it and this value would
 * otherwise remain.
 */
const bentOver: Pose = { hips: [-0.3, 0.84], lean: 74, feet: [0.02, 0, 0.12], head: -25 }

/** The arms hang, then open to the sides like wings. */
const rearRaise: Exercise = {
  view: 25,
  above: 12,
  equipment: [dumbbells({ size: 0.75 })],
  poses: [
    { ...bentOver, hands: { raise: 6, out: 90, reach: 0.97, room: true }, elbows: 'back', thumbs: 'up' },
    { hands: { raise: 87, out: 90, reach: 0.97, room: true } },
  ],
}

/** The arms open from in front of the chest to the sides, at shoulder height. */
const opening: Exercise = {
  view: 25,
  above: 18,
  poses: [
    { hands: { raise: 88, out: 4, reach: 0.95 }, elbows: 'out down', thumbs: 'up' },
    { hands: { raise: 88, out: 86, reach: 0.96 } },
  ],
}

/**
 * The hands start together, 0.06 from the middle, and end 0.3 apart from it beside the head, so
 * the ends of the rope separate during the pull. They finish at 1.66, close to the pulley's height
 * of 1.62, which keeps the pull nearly level.
 */
const facePull: Exercise = {
  view: 60,
  above: 12,
  equipment: [cable({ from: [1.15, 1.62, 0], handle: 'rope' })],
  poses: [
    { hips: [-0.08, 0.92], hands: [0.54, 1.5, 0.06], elbows: 'out', thumbs: 'up' },
    { hands: [0.08, 1.66, 0.3], elbows: 'out', thumbs: 'back', squeeze: 0.03 },
  ],
}

/**
 * Hands and feet stay on the floor; the second pose moves just the hips, 0.18 forward and 0.18
 * down, and tips the trunk by 10 more degrees. The elbows have to bend to make up for it. A lean
 * above 90 puts the head below the hips.
 */
const pike: Exercise = {
  view: 75,
  equipment: [mat({ at: -0.1 })],
  poses: [
    {
      hips: [-0.3, 0.9],
      lean: 130,
      feet: [-0.69, 0, 0.1],
      heels: 45,
      toes: 0,
      hands: [0.22, 0.015, 0.24],
      ...palmsDown,
      elbows: 'front out',
      head: 0,
    },
    { hips: [-0.12, 0.72], lean: 140 },
  ],
}

/**
 * The body is placed by its shoulders, because the hands on the floor and the height of the
 * shoulders define this movement. Lowering them from 0.6 to 0.39 bends the elbows, while the legs
 * stay in line with the upside-down trunk.
 */
const handstand: Exercise = {
  view: 110,
  equipment: [wall({ at: 0.16 }), mat({ at: -0.1, long: 0.9 })],
  poses: [
    {
      shoulders: [0, 0.6],
      lean: 180,
      feet: { raise: 0, reach: 1 },
      ankles: 115,
      hands: [-0.06, 0.025, 0.25],
      ...palmsDown,
      elbows: [-0.7, 0, 0.7],
      head: 0,
    },
    { shoulders: [0, 0.39] },
  ],
}

/** A pad on the outside of each upper arm, on an arm of the machine that turns at the shoulder. */
const armPads: Equipment = ({ arms }) =>
  arms.flatMap(({ shoulder, elbow }): Shape[] => {
    // The sign follows the side of the body: 0.08 for the right arm, -0.08 for the left.
    const out = Math.sign(shoulder[2]) * 0.08
    // The point at share `t` of the way from shoulder to elbow, moved 0.08 off the arm towards its
    // outer side.
    const outside = (t: number): Vec => {
      const [x, y, z] = add(shoulder, times(sub(elbow, shoulder), t))
      // The length of the upper arm as seen from the front, which scales the shift below to 0.08
      // whatever the arm's angle. It must not be 0, so the arm may not point straight ahead; the
      // lateral raise keeps `out` at 85.
      const side = Math.hypot(elbow[2] - shoulder[2], elbow[1] - shoulder[1])
      // The shift is at right angles to the arm. For a hanging arm it is fully sideways, for a
      // level arm fully upwards, and halfway between it is about 0.057 each way. So the pad stays
      // on the side that the arm pushes against.
      return [
        x,
        y + (Math.abs(elbow[2] - shoulder[2]) / side) * 0.08,
        z + ((shoulder[1] - elbow[1]) / side) * out,
      ]
    }
    // The pad covers the arm from just past its middle to the elbow. The second rod starts
    // slightly behind the shoulder and ends at 0.6, a little inside the pad, so that the two look
    // joined.
    return [
      { rod: [outside(0.55), outside(1)], radius: 0.04, colour: 'pad' },
      { rod: [add(shoulder, [-0.12, 0.02, 0]), outside(0.6)], radius: 0.016, colour: 'frame' },
    ]
  })

/**
 * Entries that use `loop: 'round'` write out the way back as poses of their own. The push press
 * dips the hips to 0.83 with the bar still at the shoulders, drives up, and ends with the bar in
 * front of the face again. It spreads the barbell press instead of varying it, since it has five
 * poses and not three. In the cable reverse fly each cable comes from the opposite side, and the
 * arms start crossed at raises of 80 and 95, so that one passes above the other.
 */
export const shoulders: Record<number, Exercise> = {
  1220: seatedPress, // Seated Dumbbell Shoulder Press
  1221: lateralRaise, // Dumbbell Lateral Raise
  1222: vary(seatedPress, {
    equipment: [
      handles(),
      bench({ back: 82 }),
      lever([-0.3, 0.9, 0.3], [-0.3, 1.25, 0.42], 'right hand'),
      lever([-0.3, 0.9, -0.3], [-0.3, 1.25, -0.42], 'left hand'),
      lever([-0.3, 0.9, 0.3], [-0.3, 0.9, -0.3]),
      lever([-0.3, 0, 0], [-0.3, 0.9, 0]),
    ],
    poses: [{ hands: { raise: 48, out: 66, bend: 132 } }, { hands: { raise: 165, out: 70, reach: 0.96 } }],
  }), // Machine Shoulder Press
  1223: vary(opening, {
    view: 140,
    equipment: [
      handles(),
      seat(),
      block({ at: [0.2, 0], size: [0.07, 0.45, 0.3], from: 0.72, colour: 'pad' }),
      block({ at: [0.3, 0], size: [0.08, 1.75, 0.12], colour: 'frame' }),
      lever([0.26, 1.72, 0.05], 'right hand'),
      lever([0.26, 1.72, -0.05], 'left hand'),
    ],
    every: { ...seated, feet: [0.36, 0, 0.24] },
  }), // Reverse Pec Deck
  1224: facePull, // Face Pull
  1225: barbellPress, // Standing Barbell Overhead Press
  1226: {
    works: 'right',
    view: 10,
    equipment: [cable({ from: [0.12, 0.12, -0.72], to: 'right hand', handle: 'grip', aside: 0 })],
    poses: [
      {
        left: { hands: [0.12, 1.12, 0.66], thumbs: 'up', elbows: 'down' },
        right: { hands: { raise: 14, out: -20, reach: 0.96 }, elbows: 'out back', thumbs: 'in' },
      },
      { right: { hands: { raise: 88, out: 80, reach: 0.97 }, elbows: 'back', thumbs: 'front' } },
    ],
  }, // Single-Arm Cable Lateral Raise
  1227: frontRaise, // Dumbbell Front Raise
  1228: rearRaise, // Bent-Over Rear Delt Raise
  1229: vary(seatedPress, {
    poses: [
      { hands: [0.32, 1.14, 0.14], elbows: 'down', thumbs: 'out' },
      { hands: [0.2, 1.22, 0.36], elbows: 'down', thumbs: 'up', time: 0.8 },
      { hands: [0.06, 1.67, 0.22], elbows: 'out', thumbs: 'in', time: 0.8 },
    ],
  }), // Arnold Press
  1230: vary(seatedBarPress, {
    equipment: [smith({ at: 0.2 }), bench({ back: 82 })],
    poses: [{ hands: [0.2, 1.12, 0.28] }, { hands: [0.2, 1.36, 0.28] }, { hands: [0.2, 1.64, 0.28] }],
  }), // Smith Machine Shoulder Press
  1231: vary(lateralRaise, {
    view: 30,
    equipment: [handles(), bench({ back: 82 }), armPads],
    every: upright,
    poses: [
      { hands: { raise: 12, out: 85, bend: 90 }, thumbs: 'up' },
      { hands: { raise: 84, out: 85, bend: 90 }, thumbs: 'in' },
    ],
  }), // Machine Lateral Raise
  1232: uprightRow, // EZ-Bar Upright Row
  1233: vary(opening, {
    equipment: [
      cable({ from: [0.4, 1.45, -1.25], to: 'right hand', handle: 'none', aside: 0 }),
      cable({ from: [0.4, 1.45, 1.25], to: 'left hand', handle: 'none', aside: 0 }),
    ],
    poses: [
      {
        left: { hands: { raise: 80, out: -16, reach: 0.94 } },
        right: { hands: { raise: 95, out: -16, reach: 0.94 } },
      },
      { left: {}, right: {} },
    ],
  }), // Cable Reverse Fly
  1234: seatedBarPress, // Seated Barbell Shoulder Press
  1235: vary(lateralRaise, { every: seated, equipment: [dumbbells({ size: 0.85 }), seat()] }), // Seated Lateral Raise
  1236: {
    view: 45,
    equipment: [plate({ radius: 0.19 })],
    poses: [
      { hands: [0.24, 0.83, 0.19], elbows: 'out', thumbs: 'up' },
      { hands: [0.53, 1.08, 0.19], time: 0.8 },
      { hands: [0.57, 1.56, 0.19], time: 0.8 },
    ],
  }, // Front Plate Raise
  1237: vary(press, {
    works: 'right',
    equipment: [dumbbells({ hands: 'right' })],
    every: { left: handOnWaist },
  }), // Single-Arm Dumbbell Press
  1238: {
    works: 'right',
    view: 5,
    equipment: [dumbbells({ hands: 'right', size: 0.85 }), post({ at: [0.08, -0.56] })],
    poses: [
      {
        hips: [-0.03, 0.845, 0.03],
        bend: 24,
        left: { feet: [0.08, 0, 0.4], hands: [0.08, 1.06, 0.52], elbows: 'down', thumbs: 'up' },
        right: {
          feet: [0.08, 0, -0.24],
          hands: { raise: 2, out: 90, reach: 0.97, room: true },
          elbows: 'back',
          thumbs: 'front',
        },
      },
      { right: { hands: { raise: 88, out: 90, reach: 0.97, room: true }, elbows: 'back', thumbs: 'front' } },
    ],
  }, // Leaning Lateral Raise
  1239: vary(lateralRaise, {
    equipment: [band('right hand', 'right foot'), band('left hand', 'left foot')],
  }), // Band Lateral Raise
  1241: vary(opening, {
    equipment: [band('right hand', 'left hand')],
    poses: [{ hands: { raise: 88, out: 4, reach: 0.985 } }, { hands: { raise: 88, out: 74, reach: 0.985 } }],
  }), // Band Pull-Apart
  1242: vary(uprightRow, {
    view: 40,
    equipment: [cable({ from: [0.45, 0.12, 0], long: 0.55 })],
  }), // Cable Upright Row
  1243: {
    works: 'right',
    view: 75,
    equipment: [cable({ from: [-0.65, 0.12, 0.32], to: 'right hand', handle: 'grip', aside: -0.1 })],
    poses: [
      {
        left: handOnWaist,
        right: { hands: [0.16, 0.79, 0.27], elbows: 'out', thumbs: 'in' },
      },
      { right: { hands: [0.5, 1.03, 0.25], elbows: 'out', thumbs: 'in' }, time: 0.8 },
      { right: { hands: [0.59, 1.5, 0.2], elbows: 'out', thumbs: 'in' }, time: 0.8 },
    ],
  }, // Cable Front Raise
  1244: {
    works: 'right',
    view: 15,
    above: 14,
    equipment: [cable({ from: [0.3, 1.42, -1], to: 'right hand', handle: 'grip', aside: 0 })],
    poses: [
      {
        left: handOnWaist,
        right: { hands: { raise: 86, out: -32, reach: 0.9 }, elbows: 'out down', thumbs: 'up' },
      },
      { right: { hands: { raise: 88, out: 88, reach: 0.96 }, elbows: 'back', thumbs: 'up' } },
    ],
  }, // Single-Arm Cable Rear Delt Raise
  1245: vary(rearRaise, {
    view: 40,
    equipment: [dumbbells({ size: 0.75 }), ...slopedPad],
    every: { ...onSlopedPad, head: 0 },
  }), // Incline Rear Delt Raise
  1246: vary(rearRaise, {
    view: 40,
    equipment: [dumbbells()],
    poses: [
      { hands: { raise: 88, out: 12, bend: 4 }, thumbs: 'in' },
      { hands: { raise: 84, out: 84, bend: 90 }, thumbs: 'in' },
    ],
  }), // Rear Delt Row
  1247: {
    ...barbellPress,
    loop: 'round',
    poses: [
      { ...barbellPress.poses[0], hold: 0.3 },
      { hips: [-0.06, 0.83], hands: [0.14, 1.355, 0.24], time: 0.5 },
      { hips: [-0.03, 0.925], hands: [0.15, 1.7, 0.25], head: -8, time: 0.35 },
      { hands: [0, 2.045, 0.25], head: 0, time: 0.4, hold: 0.3 },
      { hands: [0.15, 1.7, 0.25], head: -8, time: 0.6 },
    ],
  }, // Push Press
  1248: {
    works: 'right',
    view: 70,
    equipment: [landmine({ from: [1.9, 0.05, 0.1], hand: 'right hand' })],
    poses: [
      {
        lean: 8,
        feet: [-0.22, 0, 0.12],
        heels: 18,
        left: {
          feet: [0.28, 0, 0.12],
          heels: 0,
          ...handOnWaist,
        },
        right: { hands: [0.3, 1.28, 0.16], elbows: 'down', thumbs: 'in' },
      },
      { lean: 14, right: { hands: [0.64, 1.69, 0.12], elbows: 'down', thumbs: 'in' } },
    ],
  }, // Landmine Press
  1249: pike, // Pike Push-Up
  1250: handstand, // Wall Handstand Push-Up
  1251: vary(press, {
    works: 'right',
    equipment: [kettlebell({ hand: 'right hand', rests: true })],
    every: { left: { hands: { raise: 14, out: 88, reach: 0.97 }, elbows: 'back', thumbs: 'front' } },
    poses: [
      { right: { hands: [0.18, 1.43, 0.15], elbows: [0.3, -1, 0.1], thumbs: 'up in' } },
      { right: { hands: [0, 2.045, 0.19], elbows: 'out', thumbs: 'in' } },
    ],
  }), // Kettlebell Press
  1252: press, // Standing Dumbbell Shoulder Press
  1253: {
    works: 'right',
    view: 15,
    above: 22,
    equipment: [cable({ from: [0.25, 1.08, -0.95], to: 'right hand', handle: 'grip', aside: 0 })],
    poses: [
      {
        left: handOnWaist,
        // The elbow stays at the ribs, and only the forearm turns.
        right: { hands: [0.22, 1.08, -0.03], elbows: [0, -1, 0.1], thumbs: 'up' },
      },
      { right: { hands: [0.33, 1.1, 0.2] }, time: 0.8 },
      { right: { hands: [0.22, 1.08, 0.43] }, time: 0.8 },
    ],
  }, // Cable External Rotation
  1254: {
    ...lateralRaise,
    view: 25,
    loop: 'round',
    poses: [
      { hands: { raise: 10, out: 85, reach: 0.97 }, elbows: 'back', thumbs: 'front' },
      { hands: { raise: 88, out: 84, reach: 0.97 } },
      { hands: { raise: 88, out: 2, reach: 0.97 }, elbows: 'out', thumbs: 'in' },
      { hands: { raise: 16, out: 12, reach: 0.97 }, thumbs: 'in' },
    ],
  }, // Lateral-to-Front Raise
  1255: vary(press, {
    view: 50,
    equipment: [
      band('right hand', [-0.2, 1.25, 0.26], 'right foot'),
      band('left hand', [-0.2, 1.25, -0.26], 'left foot'),
    ],
  }), // Band Shoulder Press
}
