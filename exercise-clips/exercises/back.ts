/*
 * Describes back exercises as data and exports them in one record by number: pulldowns, rows,
 * pull-ups, shrugs and work for the lower back. Each group starts with a base exercise, and its
 * variants change equipment, view or poses through vary, or spread the base and replace parts of
 * it. Poses use forward, height and sideways metres for points, with the right side positive, and
 * angles for limbs. Equipment that has to meet the body, such as the parallel bar, the pullover
 * machine and the plate on the chest, is a function that computes its shapes from the body it
 * receives. Other equipment has fixed numbers that must agree with the hands or feet in the poses,
 * so the two have to be edited together.
 */
import {
  band,
  barbell,
  barbellAt,
  bench,
  block,
  cable,
  dumbbells,
  ezBar,
  fixedBar,
  handles,
  hexDumbbells,
  kettlebell,
  landmine,
  lever,
  loadedLevers,
  mat,
  pad,
  plate,
  post,
  roller,
  seat,
  smith,
  straps,
  tBar,
  trapBar,
  weightBelt,
} from '../equipment.ts'
import { bothSides, type Equipment, type Exercise, type Pose, vary } from '../figure/pose.ts'
import { add, directionIn, pointIn, type Vec } from '../figure/vectors.ts'
import { armsCrossed, inLine, onBench, onSlopedPad, palmsDown, seated, slopedPad } from './shared.ts'

// Pulldowns

const pulldownSeat = [seat(), roller({ at: { on: 'thigh', at: [0.135, -0.3, 0] } })] as const

/**
 * The hands come down from 1.635 to 1.06 while staying 0.42 from the middle, because a rigid bar
 * cannot change the grip. That makes 0.84 m between the hands on a bar of 1.05, so about 0.1 m
 * sticks out at each end; a wider grip needs a longer bar. The lean of -11 tips the trunk back to
 * let the bar pass the face. The squeeze of 0.03 comes only at the bottom. Variants take this
 * trunk and seat over and replace the hands and the attachment, such as the underhand one with
 * hands at 0.19 on a bar of 0.6.
 */
const pulldown: Exercise = {
  view: 145,
  still: 0, // shows the grip
  equipment: [...pulldownSeat, cable({ from: [0.1, 2.2, 0], long: 1.05, aside: 0.6 })],
  poses: [
    { ...seated, lean: -11, hands: [0.03, 1.635, 0.42], elbows: 'down', thumbs: 'in' },
    { hands: [0.08, 1.06, 0.42], squeeze: 0.03, head: -8 },
  ],
}

/** A bar with two parallel handles, 12 cm below it. */
const parallelBar: Equipment = (body) => {
  // These are the two ends of the bar, each straight above a grip and in the order of body.arms,
  // which the choice between a and b further down relies on. The cast is there because map returns
  // an array of open length. A grip at [0.05, 1.68, 0.28] gives an end at [0.05, 1.8, 0.28]. From
  // each end two thin rods run down to points 0.065 m either side of the grip along the thumb, so
  // the handle turns with the hand.
  const [a, b] = body.arms.map(({ grip }) => add(grip, [0, 0.12, 0])) as [Vec, Vec]
  // The cable leaves the bar here and runs up to [0.1, 2.2, 0], the point where the base
  // pulldown's cable starts too. Forward is the mean of both ends, but the height comes from the
  // first end alone and sideways is simply 0. That fits hands that are level and equally far from
  // the middle. With ends at [0.05, 1.8, 0.28] and [0.05, 1.8, -0.28] it gives [0.05, 1.8, 0]. A
  // pose with one hand higher would need the mean of the heights as well.
  const middle: Vec = [(a[0] + b[0]) / 2, a[1], 0]
  return [
    { rod: [a, b], radius: 0.014, colour: 'steel' },
    { rod: [middle, [0.1, 2.2, 0]], radius: 0.0055, colour: 'steel' },
    ...body.arms.flatMap(({ grip, thumb }, i) =>
      [0.065, -0.065].map((far) => ({
        rod: [i ? b : a, add(grip, directionIn({ ...body.chest, x: thumb }, [far, 0, 0]))] as const,
        radius: 0.009,
        colour: 'steel' as const,
      })),
    ),
  ]
}

/**
 * The hips are at 0.475, about a thigh's length above the mat. Raise 0 keeps the thighs in line
 * with the upright trunk, and bend 90 lays the shins back along the floor. The half-kneeling
 * pulldown spreads this and then gives the left side its own foot in front. There it also writes
 * ankles: undefined for that side, which is not the same as leaving the key out: in an object
 * spread an undefined value still replaces an earlier one, while a missing key lets the earlier
 * one through.
 */
const kneeling: Pose = { hips: [0, 0.475], lean: 0, feet: { raise: 0, bend: 90 }, ankles: 150 }

/** The arms stay almost straight and move in an arc down to the thighs. */
const straightArmPulldown: Exercise = {
  view: 75,
  still: 0,
  equipment: [cable({ from: [0.95, 2.1, 0], long: 0.6 })],
  poses: [
    {
      hips: [-0.2, 0.9],
      lean: 28,
      hands: { raise: 112, reach: 0.97, room: true },
      elbows: 'out',
      thumbs: 'in',
    },
    { hands: { raise: 0, reach: 0.97, room: true }, squeeze: 0.01 },
  ],
}

/** The arms of the machine turn around the shoulders: pads on the elbows, and a bar to rest the hands on. */
const pulloverMachine: Equipment = (body) => [
  { rod: [body.arms[0].grip, body.arms[1].grip], radius: 0.016, colour: 'steel' },
  ...body.arms.flatMap(({ shoulder, elbow, upper, grip, side }) => {
    // The axle that the machine's arm turns on. It lies level with the shoulder and 0.16 m further
    // out, so the arm swings around the same line as the upper arm and passes beside the body.
    // side carries the sign: a shoulder at 0.2 gives 0.36, and one at -0.2 gives -0.36. It is
    // worked out from the shoulder in each pose, so it moves along if the trunk does. The dark hub
    // is centred on it and is 0.06 m wide.
    const pivot = add(shoulder, [0, 0, side * 0.16])
    // The centre of the elbow pad. The offset is measured in the upper arm's own axes with their
    // origin moved to the elbow, so the pad turns with the arm as raise goes from 155 through 88
    // to 20. An offset in room axes would stay on one side of the elbow and let the pad slide
    // around it. The pad's ends, at 0.07 outwards and 0.05 inwards, are then added along the
    // sideways axis, which makes it 0.12 m long and places a little more of it outside.
    const under = pointIn({ ...upper, o: elbow }, [0.01, -0.07, 0])
    // The corner of the machine's arm, where the bar from the axle meets the bar that leads on to
    // the hand. Both rods use this same point, which keeps them joined in every pose. It lies 0.13
    // m outside the pad's centre. The pad ends at 0.07 and the bar has a radius of 0.018, so about
    // 0.04 m stays free between them. At the other end the second bar stops 0.1 m outside the
    // grip, where a short steel rod connects it to the hand.
    const out = add(under, [0, 0, side * 0.13])
    return [
      {
        rod: [add(under, [0, 0, side * 0.07]), add(under, [0, 0, side * -0.05])],
        radius: 0.04,
        colour: 'pad',
      },
      { rod: [pivot, out], radius: 0.018, colour: 'frame' },
      { rod: [out, add(grip, [0, 0, side * 0.1])], radius: 0.016, colour: 'frame' },
      { rod: [grip, add(grip, [0, 0, side * 0.1])], radius: 0.016, colour: 'steel' },
      {
        rod: [add(pivot, [0, 0, side * -0.03]), add(pivot, [0, 0, side * 0.03])],
        radius: 0.05,
        colour: 'dark',
      },
    ] as const
  }),
]

// Rows

const seatedRow: Exercise = {
  view: 115,
  equipment: [
    block({ at: [-0.02, 0], size: [0.6, 0.3, 0.34], colour: 'pad' }),
    block({ at: [0.9, 0], size: [0.05, 0.34, 0.5], from: 0.2, colour: 'frame', tilt: -20 }),
    cable({ from: [1.2, 0.62, 0], handle: 'v', aside: 0.08 }),
  ],
  poses: [
    {
      hips: [-0.05, 0.41],
      lean: 6,
      feet: [0.86, 0.43, 0.14],
      heels: -70,
      hands: [0.643, 0.72, 0.05],
      elbows: [-0.6, -0.6, 0.45],
      thumbs: 'up',
      squeeze: -0.04,
    },
    { lean: -4, hands: [0.14, 0.61, 0.05], squeeze: 0.04, hold: 0.7 },
  ],
}

/**
 * The trunk stays at 47 degrees while the hands rise from 0.548 to 0.85 and come back from 0.09 to
 * -0.03, so the bar travels towards the hips. Variants with another lean must also move the hands,
 * since the shoulders then sit at another height. Some numbers are tied to the equipment: in the
 * Pendlay row the lower hands are at 0.225, the radius of its plates, so the bar rests on the
 * floor between pulls. In the Smith machine row both hands stay at 0.06 forward, where the machine
 * is placed, because its bar runs straight up and down.
 */
const bentRow: Exercise = {
  view: 138,
  above: 14,
  equipment: [barbell()],
  poses: [
    {
      hips: [-0.27, 0.85],
      lean: 47,
      feet: [0.08, 0, 0.13],
      hands: [0.09, 0.548, 0.28],
      elbows: [-0.4, 0.9, 0.5],
      thumbs: 'in',
    },
    { hands: [-0.03, 0.85, 0.28], squeeze: 0.03 },
  ],
}

/** One hand and one knee on a bench. */
const oneArmRow: Exercise = {
  works: 'right',
  view: 72,
  above: 22,
  equipment: [dumbbells({ hands: 'right' }), bench({ at: 0.15 })],
  poses: [
    {
      hips: [-0.25, 0.87, 0.1],
      lean: 83,
      left: {
        feet: [-0.5, 0.5, 0],
        ankles: 150,
        hands: [0.46, 0.465, 0.02],
        ...palmsDown,
        elbows: 'back',
      },
      right: {
        feet: [-0.2, 0, 0.42],
        hands: [0.22, 0.272, 0.29],
        elbows: [-0.5, 0.9, 0.1],
        thumbs: [1, 0, 0],
        squeeze: -0.03,
      },
    },
    {
      right: {
        feet: [-0.2, 0, 0.42],
        hands: [-0.05, 0.76, 0.31],
        elbows: [-0.5, 0.9, 0.1],
        thumbs: [1, 0, 0],
        squeeze: 0.03,
      },
    },
  ],
}

/**
 * The first four pieces are the fixed machine and the last two go with the hands. The single-arm
 * version relies on that order: it keeps slice(0, 4) and adds handles and levers for the right
 * hand alone, so a new fixed piece must go in front and the slice must grow with it. Heights count
 * from the lower edge, so the chest pad reaches from 0.74 to 1.1. The handles come back from 0.675
 * to 0.22. In the single-arm version the left hand holds the beam in front, and squeeze: 0 keeps
 * that shoulder blade out of the movement.
 */
const machineRow: Exercise = {
  view: 110,
  equipment: [
    seat({ at: -0.02 }),
    block({ at: [0.18, 0], size: [0.07, 0.36, 0.26], from: 0.74, colour: 'pad' }),
    block({ at: [0.52, 0], size: [0.62, 0.06, 0.06], from: 0.9, colour: 'frame' }),
    post({ at: [0.82, 0], high: 1.8 }),
    handles(),
    loadedLevers({ from: [0.5, 1.62, 0.3] }),
  ],
  poses: [
    {
      ...seated,
      lean: 3,
      hands: [0.675, 1, 0.24],
      elbows: [-0.7, -0.4, 0.4],
      thumbs: 'up',
      squeeze: -0.03,
    },
    { hands: [0.22, 0.93, 0.3], squeeze: 0.04 },
  ],
}

// Pull-ups

const pullUp: Exercise = {
  view: 160,
  equipment: [fixedBar({ high: 2.3 })],
  poses: [
    {
      shoulders: [0.02, 1.675],
      hands: [0, 2.3, 0.38],
      elbows: 'down out',
      thumbs: 'in',
      feet: { raise: 5, bend: 25 },
      ankles: 120,
    },
    { shoulders: [-0.12, 2.15], lean: -14, squeeze: 0.03 },
  ],
}

/**
 * The grip narrows from 0.38 to 0.19 on each side and turns over, with thumbs 'out' and the elbows
 * coming to the front. Arms that hang closer to vertical reach further down, so the shoulders
 * start at 1.63 instead of the wide grip's 1.675; a change of grip width therefore needs a new
 * hanging height. At the top they are at 2.16, which is 0.14 below the bar, and the lean of -14
 * still comes from the pull-up. The band-assisted and weighted entries build on this version and
 * so share its underhand grip.
 */
const chinUp = vary(pullUp, {
  view: 132,
  every: { hands: [0, 2.3, 0.19], thumbs: 'out', elbows: 'down front' },
  poses: [{ shoulders: [0, 1.63] }, { shoulders: [-0.17, 2.16] }],
})

// Shrugs

const shrug: Exercise = {
  view: 145,
  equipment: [dumbbells({ size: 1.2 })],
  poses: [
    { hands: { raise: 9, out: 88, reach: 0.99 }, elbows: 'back', thumbs: 'front', shrug: -0.02 },
    { shrug: 0.085, hold: 0.6, time: 0.9 },
  ],
}

/**
 * A bar calls for fixed hand points, where the dumbbell shrug gives the arms by angle and reach
 * from the shoulder. Fixed points do not follow the shoulders, so both poses need their own, and
 * the difference has to match the shrug. The shoulders go from -0.02 to 0.085, a rise of 0.105,
 * and the hands go from 0.74 to 0.845, also 0.105. With less, the arms would be pushed to their
 * full length or past it; with more, the elbows would bend. The trap bar entry keeps the same
 * step, from 0.75 to 0.855.
 */
const barShrug = vary(shrug, {
  view: 150,
  above: 12,
  equipment: [barbell()],
  every: { thumbs: 'in' },
  poses: [{ hands: [0.12, 0.74, 0.23] }, { hands: [0.12, 0.845, 0.23] }],
})

// The lower back

/** The legs lie at 45 degrees on a pad that ends below the hips. */
const backExtension: Exercise = {
  view: 102,
  above: 16,
  equipment: [
    block({ at: [-0.045, 0], size: [0.28, 0.07, 0.42], from: 0.705, tilt: 45, colour: 'pad' }),
    block({ at: [-0.02, 0], size: [0.07, 0.66, 0.07], colour: 'frame' }),
    block({ at: [-0.3, 0], size: [0.9, 0.05, 0.08], colour: 'frame' }),
    block({ at: [0.1, 0], size: [0.06, 0.05, 0.5], colour: 'frame' }),
    block({ at: [-0.64, 0], size: [0.04, 0.3, 0.42], from: 0.09, tilt: 45, colour: 'frame' }),
    roller({ at: { on: 'shin', at: [-0.085, -0.36, 0] } }),
  ],
  poses: [
    {
      hips: [0, 0.95],
      lean: 45,
      feet: [-0.597, 0.353, 0.1],
      ankles: 90,
      ...armsCrossed,
      head: 0,
    },
    { lean: 117 },
  ],
}

/** A plate that lies on the chest and turns with it. */
const platOnChest: Equipment = (body) =>
  plate({ at: { on: 'chest', at: [0.15, -0.03, 0] }, facing: body.chest.x, radius: 0.15 })(body)

/**
 * Lying flat on the front: lean 90 makes the trunk level, and raise 0 puts the legs in line with
 * it, with the feet pointed by ankles 165. The hips at 0.115 are roughly half the body's depth
 * above the floor. The hands are left open, so an exercise that spreads this pose must add them.
 * Because the hips are not named again later, they stay on the mat while other parts lift, as in
 * the Superman, where the second pose curls the trunk by -9 and raises the legs by -9.
 */
const faceDown: Pose = {
  hips: [0, 0.115],
  lean: 90,
  feet: { raise: 0, out: 90 },
  ankles: 165,
  palms: 'flat',
  head: 0,
}

/**
 * The poses describe one diagonal, the right arm with the left leg, and bothSides takes them as
 * its input for an exercise that alternates. Angles count from the trunk, which is almost level at
 * 83 degrees. Raise 90 with bend 90 therefore puts the thigh straight down and the shin along the
 * floor, and raise 0 with reach 1 stretches the leg out behind in line with the back. The arm at
 * raise 170 does the same to the front. The right foot and the left hand are not mentioned in the
 * second pose, as they carry the body.
 */
const birdDog: Exercise = bothSides({
  view: 80,
  above: 18,
  equipment: [mat()],
  poses: [
    {
      hips: [-0.35, 0.5],
      lean: 83,
      feet: { raise: 90, bend: 90 },
      ankles: 150,
      hands: [0.12, 0.015, 0.17],
      ...palmsDown,
      elbows: 'down',
    },
    {
      right: { hands: { raise: 170, out: 0 }, fingers: 'up' },
      left: { feet: { raise: 0, reach: 1 } },
      hold: 0.5,
    },
  ],
})

/**
 * Numbers in the equipment and poses here are often one measurement written twice. In the negative
 * pull-up the box is 0.75 high and the feet stand at 0.75, and the bar and the hands are both at
 * 2.2. Its loop goes 'round', with time 2 for the way down and at most 0.7 for the other steps, so
 * the lowering is the slow part. In the rack pull the supports end at 0.36 + 0.05 = 0.41, and the
 * hands start at 0.425, which leaves room for the bar's own thickness. The dead hang has a single
 * pose, so nothing moves.
 */
export const back: Record<number, Exercise> = {
  152: pulldown, // Wide-Grip Lat Pulldown
  153: seatedRow, // Seated Cable Row
  154: pullUp, // Wide-Grip Pull-Up
  155: bentRow, // Bent-Over Barbell Row
  156: oneArmRow, // One-Arm Dumbbell Row
  157: vary(pulldown, {
    equipment: [...pulldownSeat, cable({ from: [0.1, 2.2, 0], handle: 'v', aside: 0.6 })],
    view: 110,
    every: { thumbs: 'back' },
    poses: [{ hands: [0.08, 1.675, 0.05] }, { hands: [0.15, 0.98, 0.06], elbows: 'down out' }],
  }), // Close-Grip Lat Pulldown
  158: backExtension, // Back Extension
  159: shrug, // Dumbbell Shrug
  160: vary(bentRow, {
    equipment: [tBar()],
    view: 108,
    every: { feet: [0.08, 0, 0.24], elbows: [-0.5, 0.9, 0.3], thumbs: [1, 0, 0] },
    poses: [{ hands: [0.1, 0.54, 0.06] }, { hands: [0.06, 0.8, 0.07] }],
  }), // T-Bar Row
  161: straightArmPulldown, // Straight-Arm Pulldown
  162: machineRow, // Chest-Supported Machine Row
  163: chinUp, // Chin-Up
  164: vary(pullUp, {
    equipment: [
      fixedBar({ high: 2.3 }),
      pad({ on: 'hips', at: [-0.12, -0.52, 0], size: [0.5, 0.06, 0.42] }),
      lever([0.75, 0.62, 0], { on: 'hips', at: [0.05, -0.54, 0] }),
      post({ at: [0.78, 0], high: 2.2 }),
    ],
    view: 130,
    every: { feet: { raise: 0, bend: 90 }, ankles: 150 },
    poses: [{}, { lean: 0, shoulders: [-0.1, 2.13] }],
  }), // Assisted Pull-Up
  165: vary(pulldown, {
    equipment: [...pulldownSeat, cable({ from: [0.1, 2.2, 0], long: 0.6, aside: 0.6 })],
    every: { thumbs: 'out' },
    poses: [{ hands: [0.06, 1.69, 0.19] }, { hands: [0.09, 1.04, 0.19] }],
  }), // Underhand Lat Pulldown
  166: {
    view: 122,
    above: 14,
    equipment: [dumbbells(), ...slopedPad],
    poses: [
      { ...onSlopedPad, head: -10, hands: [0.36, 0.495, 0.2], elbows: [-0.6, 0.8, 0.3], thumbs: [1, 0, 0] },
      { hands: [0.17, 0.87, 0.27], squeeze: 0.04 },
    ],
  }, // Chest-Supported Dumbbell Row
  167: barShrug, // Barbell Shrug
  1178: {
    view: 72,
    above: 24,
    equipment: [mat()],
    poses: [
      { ...faceDown, hands: { raise: 172, out: 60 }, fingers: 'up', thumbs: 'in' },
      { curl: [-9, -9], feet: { raise: -9 }, hands: { raise: 174, out: 60 }, hold: 0.7 },
    ],
  }, // Superman
  1179: vary(pulldown, {
    equipment: [...pulldownSeat, parallelBar, post({ at: [0.7, 0], high: 2.3 })],
    every: { thumbs: 'back' },
    poses: [{ hands: [0.05, 1.68, 0.28] }, { hands: [0.08, 1.1, 0.28] }],
  }), // Neutral-Grip Lat Pulldown
  1180: vary(pulldown, {
    works: 'right',
    view: 120,
    equipment: [
      ...pulldownSeat,
      cable({ from: [0.1, 2.2, 0.16], to: 'right hand', handle: 'grip', aside: 0.6 }),
    ],
    every: { left: { hands: { on: 'thigh', at: [0.1, -0.16, 0.02] }, elbows: 'out back', thumbs: 'in' } },
    poses: [
      { bend: -6, right: { hands: [0.06, 1.695, 0.19], elbows: 'down', thumbs: 'in' } },
      { bend: 9, right: { hands: [0.04, 0.98, 0.26], elbows: 'down back', thumbs: 'back' } },
    ],
  }), // Single-Arm Lat Pulldown
  1181: {
    works: 'right',
    view: 110,
    equipment: [mat(), cable({ from: [0.85, 2.1, 0.12], to: 'right hand', handle: 'grip' })],
    poses: [
      {
        ...kneeling,
        lean: 4,
        right: { hands: [0.385, 1.5, 0.16], elbows: 'down', thumbs: 'in' },
        left: {
          feet: [0.55, 0, 0.12],
          ankles: undefined,
          hands: { on: 'thigh', at: [0.1, -0.34, 0] },
          elbows: 'out',
        },
      },
      { right: { hands: [0.13, 0.8, 0.23], elbows: 'down back', thumbs: 'up' } },
    ],
  }, // Half-Kneeling Cable Pulldown
  1182: vary(pulldown, {
    equipment: [
      ...pulldownSeat,
      handles(),
      loadedLevers({ from: [0.72, 1.34, 0.36] }),
      block({ at: [0.78, 0], size: [0.08, 0.08, 0.8], from: 1.3, colour: 'frame' }),
      post({ at: [0.78, 0], high: 1.35 }),
    ],
    poses: [{ hands: [0.05, 1.685, 0.24] }, { hands: [0.09, 1.07, 0.36] }],
  }), // Plate-Loaded Pulldown
  1183: vary(pullUp, {
    equipment: [
      fixedBar({ at: 0.2, high: 2.3 }),
      lever([0.2, 2.3, 0.24], [-0.12, 2.3, 0.24]),
      lever([0.2, 2.3, -0.24], [-0.12, 2.3, -0.24]),
    ],
    view: 105,
    every: {
      thumbs: 'back',
      hands: [-0.03, 2.3, 0.24],
      elbows: 'down',
      feet: { raise: -6, out: 12, bend: 40 },
    },
    poses: [{ shoulders: [-0.02, 1.638] }, { shoulders: [-0.12, 2.14] }],
  }), // Neutral-Grip Pull-Up
  1184: vary(chinUp, {
    equipment: [
      fixedBar({ high: 2.3 }),
      band([0.02, 2.3, 0], 'right foot'),
      band([0.02, 2.3, 0.03], 'right foot'),
    ],
    view: 138,
    every: { right: { feet: { raise: 22, reach: 0.98 }, ankles: 95 } },
    poses: [{ shoulders: [-0.1, 1.64] }, { shoulders: [-0.19, 2.13], lean: -8 }],
  }), // Band-Assisted Chin-Up
  1185: vary(chinUp, {
    equipment: [fixedBar({ high: 2.3 }), weightBelt()],
    view: 108,
    every: { feet: { raise: -8, bend: 30 } },
    poses: [{}, { lean: -4, shoulders: [-0.15, 2.15] }],
  }), // Weighted Pull-Up
  1186: {
    ...pullUp,
    view: 120,
    equipment: [fixedBar({ high: 2.2 }), block({ at: [0.44, 0], size: [0.4, 0.75, 0.5] })],
    loop: 'round',
    still: 0,
    poses: [
      {
        shoulders: [-0.08, 2.04],
        hands: [0, 2.2, 0.3],
        elbows: 'down out',
        thumbs: 'in',
        feet: [0.3, 0.75, 0.1],
        time: 0.7,
      },
      { feet: { raise: 2, reach: 0.99 }, ankles: 115, time: 0.5 },
      { shoulders: [-0.02, 1.55], time: 2 },
      { feet: { raise: 75, bend: 105 }, time: 0.5 },
      { feet: [0.3, 0.75, 0.1], time: 0.3 },
    ],
  }, // Negative Pull-Up
  1187: vary(pullUp, {
    every: { hands: [0, 2.3, 0.28], lean: 0, feet: { raise: 0, reach: 0.99 } },
    poses: [
      { shoulders: [0, 1.614], shrug: 0.03 },
      { shoulders: [0, 1.684], shrug: -0.045, squeeze: 0.02, hold: 0.6 },
    ],
  }), // Scapular Pull-Up
  1188: {
    ...pullUp,
    view: 128,
    poses: [
      { ...pullUp.poses[0], shoulders: [0, 1.632], hands: [0, 2.3, 0.2], feet: { raise: 0, reach: 0.99 } },
    ],
  }, // Dead Hang
  1189: {
    view: 50,
    above: 12,
    equipment: [fixedBar({ high: 0.8, wide: 1.7 })],
    poses: [
      {
        shoulders: [-0.375, 0.305],
        lean: -80,
        feet: [1.035, 0.152, 0.1],
        heels: -60,
        hands: [0, 0.8, 0.3],
        elbows: 'back out',
        thumbs: 'in',
        head: 8,
      },
      { shoulders: [-0.225, 0.745], lean: -60 },
    ],
  }, // Inverted Row
  1190: {
    view: 80,
    equipment: [straps({ from: [1.2, 2.3, 0] })],
    poses: [
      {
        shoulders: [-0.29, 1.066],
        lean: -42,
        feet: [0.72, 0.05, 0.1],
        heels: -15,
        hands: [0.213, 1.45, 0.13],
        thumbs: 'up',
        elbows: 'down',
      },
      { shoulders: [-0.03, 1.248], lean: -28, hands: [0.19, 1.22, 0.2], squeeze: 0.03 },
    ],
  }, // TRX Row
  1191: vary(bentRow, {
    equipment: [dumbbells()],
    every: { lean: 55, elbows: [-0.6, 0.8, 0.25], thumbs: [1, 0, 0] },
    poses: [{ hands: [0.14, 0.485, 0.2] }, { hands: [-0.1, 0.83, 0.26] }],
  }), // Bent-Over Dumbbell Row
  1192: vary(bentRow, {
    view: 52, // shows the grip
    above: 8,
    every: { hips: [-0.2, 0.87], lean: 35, thumbs: 'out', elbows: [-1, 0.4, 0.15] },
    poses: [{ hands: [0.06, 0.627, 0.2] }, { hands: [-0.01, 0.92, 0.2] }],
  }), // Underhand Barbell Row
  1193: vary(bentRow, {
    view: 65,
    still: 0,
    equipment: [barbell({ plates: 0.225 })],
    above: 10,
    every: { hips: [-0.33, 0.78], lean: 83, feet: [0.14, 0, 0.13] },
    poses: [
      { hands: [0.13, 0.225, 0.3], hold: 0.5 },
      { hands: [0.05, 0.63, 0.3], time: 0.8, hold: 0.3 },
    ],
  }), // Pendlay Row
  1194: vary(bentRow, {
    equipment: [smith({ at: 0.06 })],
    every: { lean: 52, feet: [0.12, 0, 0.13] },
    poses: [{ hands: [0.06, 0.49, 0.26] }, { hands: [0.06, 0.87, 0.26] }],
  }), // Smith Machine Row
  1195: vary(seatedRow, {
    view: 145,
    above: 20,
    still: 0,
    equipment: [...seatedRow.equipment!.slice(0, 2), cable({ from: [1.2, 0.75, 0], long: 1, aside: 0.08 })],
    every: { thumbs: 'in', elbows: [-1, 0, 0.9] },
    poses: [{ hands: [0.62, 0.78, 0.36] }, { hands: [0.14, 0.72, 0.36] }],
  }), // Wide-Grip Seated Cable Row
  1196: vary(seatedRow, {
    works: 'right',
    equipment: [
      ...seatedRow.equipment!.slice(0, 2),
      cable({ from: [1.2, 0.62, 0.06], to: 'right hand', handle: 'grip', aside: 0.08 }),
    ],
    every: { left: { hands: { on: 'thigh', at: [0.09, -0.36, 0] }, elbows: 'out', squeeze: 0 } },
    poses: [
      { twist: -14, hands: [0.68, 0.7, 0.13] },
      { twist: 10, hands: [0.18, 0.62, 0.22] },
    ],
  }), // Single-Arm Cable Row
  1197: vary(machineRow, {
    works: 'right',
    equipment: [
      ...machineRow.equipment!.slice(0, 4),
      handles({ hands: 'right' }),
      loadedLevers({ from: [0.5, 1.62, 0.3], hands: 'right' }),
    ],
    every: { left: { hands: [0.5, 0.95, 0.05], elbows: 'down out', thumbs: 'up', squeeze: 0 } },
  }), // Single-Arm Machine Row
  1198: {
    view: 106,
    above: 14,
    equipment: [mat({ at: 0.2 }), band('right hand', 'right foot', 'left foot', 'left hand')],
    poses: [
      {
        hips: [0, 0.125],
        lean: 4,
        feet: { raise: 87.5, reach: 0.995, room: true },
        ankles: 92,
        hands: [0.665, 0.42, 0.12],
        elbows: [-0.7, -0.5, 0.4],
        thumbs: 'up',
        squeeze: -0.03,
      },
      { lean: -3, hands: [0.1, 0.34, 0.23], squeeze: 0.04 },
    ],
  }, // Seated Band Row
  1199: {
    works: 'right',
    view: 160,
    above: 20,
    equipment: [landmine({ from: [-0.1, 0.05, 1.9], hand: 'right hand', plates: 0.17 })],
    poses: [
      {
        hips: [-0.2, 0.78],
        lean: 62,
        left: { feet: [0.38, 0, 0.12], hands: { on: 'thigh', at: [0.09, -0.34, 0] }, elbows: 'out' },
        right: {
          feet: [-0.45, 0, 0.14],
          heels: 25,
          hands: [0.14, 0.385, 0.3],
          elbows: [-0.2, 0.7, 0.8],
          thumbs: 'in',
        },
      },
      {
        right: {
          feet: [-0.45, 0, 0.14],
          heels: 25,
          hands: [0.04, 0.82, 0.36],
          elbows: [-0.2, 0.7, 0.8],
          thumbs: 'in',
        },
      },
    ],
  }, // Meadows Row
  1200: {
    view: 70,
    equipment: [
      barbell({ long: 1.5, plates: 0.16 }),
      block({ at: [0.12, 0], size: [1.3, 0.07, 0.28], from: 0.83, colour: 'pad' }),
      block({ at: [-0.35, 0], size: [0.07, 0.83, 0.07], colour: 'frame' }),
      block({ at: [0.7, 0], size: [0.07, 0.83, 0.07], colour: 'frame' }),
      block({ at: [-0.35, 0], size: [0.07, 0.05, 0.5], colour: 'frame' }),
      block({ at: [0.7, 0], size: [0.07, 0.05, 0.5], colour: 'frame' }),
    ],
    poses: [
      {
        hips: [0, 1.005],
        lean: 90,
        feet: { raise: 0 },
        ankles: 140,
        hands: [0.45, 0.385, 0.3],
        elbows: [-0.3, 0.9, 0.6],
        thumbs: 'in',
        head: 0,
      },
      { hands: [0.32, 0.8, 0.3], squeeze: 0.04 },
    ],
  }, // Seal Row
  1201: bothSides({
    view: 25,
    above: 30,
    equipment: [
      kettlebell({ hand: 'right hand', hangs: true }),
      kettlebell({ hand: 'left hand', hangs: true }),
    ],
    poses: [
      {
        hips: [-0.34, 0.737],
        lean: 74,
        feet: [0.12, 0, 0.36],
        toes: 20,
        hands: [0.12, 0.235, 0.12],
        elbows: [-0.6, 0.6, 0.3],
        thumbs: 'front',
        time: 0.8,
      },
      { right: { hands: [0.08, 0.66, 0.2] }, twist: 8, time: 0.8, hold: 0.2 },
    ],
  }), // Gorilla Row
  1202: bothSides({
    view: 70,
    above: 26,
    equipment: [hexDumbbells()],
    poses: [
      {
        ...inLine(0.682),
        feet: [-1.3, 0, 0.26],
        hands: [0, 0.055, 0.2],
        elbows: [-0.8, 0.5, 0.3],
        thumbs: [1, 0, 0],
        time: 0.8,
      },
      { right: { hands: [-0.24, 0.54, 0.25] }, time: 0.8, hold: 0.2 },
    ],
  }), // Renegade Row
  1203: {
    view: 150,
    equipment: [
      mat(),
      fixedBar({ at: 0.12, high: 2.1 }),
      band([0.12, 2.1, 0.03], 'right hand'),
      band([0.12, 2.1, -0.03], 'left hand'),
    ],
    poses: [
      { ...kneeling, hands: [0.08, 1.603, 0.16], elbows: 'down', thumbs: 'in' },
      { hands: [0.08, 0.92, 0.27], squeeze: 0.03, hold: 0.6 },
    ],
  }, // Band Lat Pulldown
  1204: {
    view: 100,
    still: 0,
    equipment: [seat({ back: 6 }), pulloverMachine],
    poses: [
      { ...seated, lean: -6, hands: { raise: 155, out: 8, bend: 75 }, thumbs: 'in' },
      { hands: { raise: 88, out: 8, bend: 75 }, time: 0.8 },
      { hands: { raise: 20, out: 8, bend: 75 }, time: 0.8 },
    ],
  }, // Machine Pullover
  1205: vary(straightArmPulldown, {
    equipment: [cable({ from: [0.95, 2.1, 0], handle: 'rope' })],
    every: { lean: 35, thumbs: 'up' },
    poses: [
      { hands: { raise: 122, out: -10, reach: 0.97, room: true } },
      { hands: { raise: 14, out: 0, reach: 0.97, room: true } },
      { hands: { raise: 13, out: 115, reach: 0.97, room: true }, time: 0.5 },
    ],
  }), // Rope Straight-Arm Pulldown
  1206: {
    view: 65,
    above: 12,
    equipment: [ezBar(), bench({ seat: 0.18 })],
    poses: [
      { ...onBench, hands: [-0.46, 1.16, 0.17], elbows: 'front out', thumbs: 'in' },
      { hands: [-0.85, 1.05, 0.17], time: 0.8 },
      { hands: [-1.08, 0.67, 0.17], time: 0.7 },
    ],
  }, // EZ-Bar Pullover
  1207: vary(barShrug, { equipment: [smith({ at: 0.12 })] }), // Smith Machine Shrug
  1208: vary(barShrug, {
    view: 110,
    equipment: [cable({ from: [0.3, 0.12, 0], long: 0.6 })],
    poses: [{}, { hands: [0.1, 0.845, 0.23], squeeze: 0.02 }],
  }), // Cable Shrug
  1209: vary(shrug, {
    view: 150,
    above: 12,
    equipment: [trapBar()],
    every: { hands: [0.02, 0.75, 0.3] },
    poses: [{}, { hands: [0.02, 0.855, 0.3] }],
  }), // Trap Bar Shrug
  1210: vary(barShrug, {
    view: 140,
    poses: [{ hands: [-0.19, 0.77, 0.23] }, { hands: [-0.19, 0.83, 0.23], shrug: 0.055 }],
  }), // Behind-the-Back Shrug
  1211: {
    view: 150,
    above: 14,
    equipment: [dumbbells({ size: 0.6 }), ...slopedPad],
    poses: [
      {
        ...onSlopedPad,
        head: -10,
        hands: { raise: 45, out: 8, reach: 0.98 },
        elbows: 'out',
        thumbs: [1, 0, 0],
      },
      { hands: { raise: 152, out: 82, reach: 0.98 }, thumbs: [-0.3, 1, 0], hold: 0.5 },
    ],
  }, // Incline Y-Raise
  1212: {
    view: 125,
    above: 14,
    still: 0,
    equipment: [
      barbell({ plates: 0.225 }),
      ...[0.55, -0.55].flatMap((z) => [
        block({ at: [0.06, z], size: [0.5, 0.05, 0.06], from: 0.36, colour: 'frame' }),
        post({ at: [-0.15, z], high: 0.41 }),
        post({ at: [0.27, z], high: 0.41 }),
      ]),
    ],
    poses: [
      {
        hips: [-0.32, 0.782],
        lean: 56,
        hands: [0.09, 0.425, 0.27],
        elbows: 'back out',
        thumbs: 'in',
      },
      { hips: [-0.14, 0.9], lean: 26, hands: [0.1, 0.7, 0.27], time: 0.8 },
      { hips: [-0.02, 0.925], lean: -2, hands: [0.12, 0.77, 0.27], squeeze: 0.02, time: 0.6, hold: 0.5 },
    ],
  }, // Rack Pull
  1213: {
    view: 105,
    equipment: [
      seat({ long: 0.44 }),
      pad({ on: 'chest', at: [-0.15, -0.06, 0], size: [0.1, 0.16, 0.42] }),
      lever([-0.02, 0.56, 0.32], { on: 'chest', at: [-0.15, -0.06, 0.32] }),
      lever([-0.02, 0.56, -0.32], { on: 'chest', at: [-0.15, -0.06, 0.32], side: 'left' }),
      block({ at: [0.6, 0], size: [0.05, 0.3, 0.5], from: 0.06, tilt: -25, colour: 'frame' }),
    ],
    poses: [
      {
        ...seated,
        lean: 26,
        curl: 30,
        feet: [0.56, 0.2, 0.14],
        heels: -50,
        ...armsCrossed,
      },
      { lean: -10, curl: 0 },
    ],
  }, // Machine Back Extension
  1214: vary(backExtension, {
    equipment: [...backExtension.equipment!, platOnChest],
    every: {
      hands: { on: 'chest', at: [0.18, -0.06, 0.08] },
      fingers: 'in up',
      left: { hands: { on: 'chest', at: [0.18, -0.06, 0.08] } },
    },
  }), // Weighted Back Extension
  1215: {
    view: 75,
    equipment: [
      block({ at: [0.5, 0], size: [0.7, 0.08, 0.36], from: 0.9, colour: 'pad' }),
      post({ at: [0.7, 0.16], high: 0.9 }),
      post({ at: [0.7, -0.16], high: 0.9 }),
      block({ at: [0.5, 0], size: [0.6, 0.05, 0.5], colour: 'frame' }),
      handles(),
    ],
    poses: [
      {
        hips: [0, 1.08],
        lean: 90,
        feet: { raise: 94, reach: 0.98 },
        ankles: 120,
        hands: [0.66, 0.85, 0.24],
        elbows: 'down out',
        thumbs: [0, 1, 0],
        head: 0,
      },
      { feet: { raise: 0, reach: 0.99 }, hold: 0.5 },
    ],
  }, // Reverse Hyperextension
  1216: birdDog, // Bird Dog
  1217: {
    view: 50,
    above: 30,
    equipment: [mat()],
    poses: [
      { ...faceDown, hands: { raise: 172, out: 80 }, fingers: 'up', thumbs: 'in', curl: [0, -6] },
      { hands: { raise: 92, out: 95, reach: 0.98 }, fingers: 'out', thumbs: 'up', time: 0.8 },
      { hands: { raise: 28, out: 100, reach: 0.96 }, fingers: 'down', thumbs: 'front', time: 0.6 },
      {
        hands: { on: 'hips', at: [-0.15, 0.1, 0.06] },
        elbows: 'out back',
        fingers: 'in down',
        thumbs: 'up',
        time: 0.6,
      },
    ],
  }, // Prone Swimmer
  1218: {
    view: 122,
    above: 16,
    equipment: [barbellAt({ on: 'chest', at: [-0.09, 0.05, 0] }, { plates: 0 }), bench({ at: 0.12 })],
    poses: [
      {
        hips: [0, 0.555],
        lean: 4,
        feet: [0.36, 0, 0.36],
        toes: 30,
        hands: { on: 'chest', at: [-0.09, 0.05, 0.36] },
        elbows: 'down back',
        thumbs: 'in',
      },
      { lean: 58 },
    ],
  }, // Seated Good Morning
  1219: {
    view: 105,
    above: 14,
    equipment: [
      band(
        'right foot',
        { on: 'chest', at: [0.13, 0.03, 0.1] },
        { on: 'chest', at: [0.03, 0.1, 0.09] },
        { on: 'chest', at: [-0.08, 0.08, 0] },
        { on: 'chest', at: [0.03, 0.1, 0.09], side: 'left' },
        { on: 'chest', at: [0.13, 0.03, 0.1], side: 'left' },
        'left foot',
      ),
    ],
    poses: [
      {
        feet: [0.08, 0, 0.15],
        hands: { on: 'chest', at: [0.14, -0.02, 0.12] },
        elbows: 'down',
        thumbs: 'up',
      },
      { hips: [-0.3, 0.87], lean: 72 },
    ],
  }, // Band Good Morning
}
