import {
  band,
  barbell,
  bench,
  block,
  cable,
  cables,
  dipBars,
  dumbbells,
  handles,
  landmine,
  lever,
  mat,
  oneDumbbell,
  plate,
  roller,
  smith,
  straps,
} from '../equipment.ts'
import { bothSides, type Exercise, type Pose, vary } from '../figure/pose.ts'
import { inLine, onBench, onFloor, onIncline, seated } from './shared.ts'

/** On the back with the head lower than the hips, and the feet held by a roller. */
const onDecline: Pose = {
  hips: [-0.04, 0.56],
  lean: -108,
  feet: [0.62, 0.4, 0.13],
  ankles: 100,
  toes: 0,
  head: 0,
}
const declineBench = [
  bench({ back: -18, seat: 0.4 }),
  roller({ at: { on: 'shin', at: [0.09, -0.33, 0] } }),
  block({ at: [0.66, 0], size: [0.06, 0.45, 0.06], colour: 'frame' }),
]

const benchPress: Exercise = {
  view: 35,
  above: 28,
  equipment: [barbell(), bench({ seat: 0.18 })],
  poses: [
    { ...onBench, hands: [-0.47, 1.14, 0.3], elbows: 'back out down', thumbs: 'in' },
    { hands: [-0.33, 0.7, 0.3] },
  ],
}

const inclinePress = vary(benchPress, {
  view: 40,
  above: 16,
  equipment: [barbell(), bench({ back: 30 })],
  every: { ...onIncline(30), squeeze: 0.015 },
  poses: [{ hands: [-0.34, 1.38, 0.27] }, { hands: [-0.25, 0.9, 0.27] }],
})

const declinePress = vary(benchPress, {
  view: 50,
  above: 22,
  equipment: [barbell(), ...declineBench],
  every: onDecline,
  poses: [{ hands: [-0.42, 0.99, 0.3] }, { hands: [-0.31, 0.62, 0.3] }],
})

const dumbbellPress = vary(benchPress, {
  equipment: [dumbbells(), bench({ seat: 0.18 })],
  poses: [{ hands: [-0.45, 1.16, 0.15] }, { hands: [-0.38, 0.72, 0.4] }],
})

const inclineDumbbellPress = vary(inclinePress, {
  equipment: [dumbbells(), bench({ back: 30 })],
  poses: [{ hands: [-0.34, 1.4, 0.15] }, { hands: [-0.26, 0.94, 0.4] }],
})

const declineDumbbellPress = vary(declinePress, {
  equipment: [dumbbells(), ...declineBench],
  poses: [{ hands: [-0.42, 1, 0.15] }, { hands: [-0.35, 0.62, 0.4] }],
})

/** The arms open in a wide arc, with soft elbows. */
const fly: Exercise = {
  view: 15,
  above: 24,
  equipment: [dumbbells({ size: 0.85 }), bench({ seat: 0.18 })],
  poses: [
    { ...onBench, hands: { raise: 90, out: -2, reach: 0.94 }, elbows: 'out', thumbs: 'up' },
    { hands: { raise: 86, out: 80, reach: 0.93 }, elbows: 'down back' },
  ],
}

/** Sitting against an upright backrest. */
const upright: Pose = { ...seated, hips: [0.1, 0.555], lean: -6 }

const machinePress: Exercise = {
  view: 50,
  equipment: [
    handles({ long: 0.18 }),
    bench({ back: 82 }),
    lever([-0.4, 0.35, 0.56], 'right hand'),
    lever([-0.4, 0.35, -0.56], 'left hand'),
    lever([-0.4, 0.35, 0.56], [-0.4, 0.35, -0.56]),
  ],
  poses: [
    { ...upright, hands: [0.24, 0.9, 0.34], elbows: 'back out', thumbs: 'in' },
    { hands: [0.61, 0.95, 0.26] },
  ],
}

const pecDeck: Exercise = {
  view: 15,
  above: 14,
  equipment: [
    handles(),
    bench({ back: 82 }),
    block({ at: [-0.16, 0], size: [0.1, 1.8, 0.16], colour: 'frame' }),
    lever([0, 1.78, 0.22], 'right hand'),
    lever([0, 1.78, -0.22], 'left hand'),
    lever([-0.16, 1.78, 0], [0, 1.78, 0.22]),
    lever([-0.16, 1.78, 0], [0, 1.78, -0.22]),
  ],
  poses: [
    { ...upright, hands: { raise: 84, out: 82, reach: 0.93 }, elbows: 'back down', thumbs: 'up' },
    { hands: { raise: 84, out: 0, reach: 0.93 }, elbows: 'out', hold: 0.6 },
  ],
}

/** Standing with one foot forward, between two pulleys. */
const astride: Pose = {
  lean: 12,
  hips: [0, 0.9],
  left: { feet: [0.3, 0, 0.11] },
  right: { feet: [-0.28, 0, 0.11], heels: 22 },
}

const crossover: Exercise = {
  view: 20,
  equipment: [cables({ from: [-0.2, 2.05, 1.15] })],
  poses: [
    { ...astride, hands: { raise: 92, out: 74, reach: 0.93 }, elbows: 'back out', thumbs: 'up' },
    { hands: { raise: 40, out: -4, reach: 0.93 }, elbows: 'out' },
  ],
}

const pushUp: Exercise = {
  view: 60,
  above: 6,
  poses: [
    {
      ...inLine(0.55),
      hands: [0, 0.015, 0.26],
      fingers: [1, 0, 0],
      palms: 'flat',
      thumbs: 'in',
      elbows: 'down out',
    },
    inLine(0.19),
  ],
}

const raisedPushUp = vary(pushUp, {
  equipment: [block({ at: [0.16, 0], size: [0.36, 0.42, 1], colour: 'pad' })],
  every: { hands: [0.06, 0.435, 0.26] },
  poses: [inLine(0.95, { toes: -1.05 }), inLine(0.6, { toes: -1.05 })],
})

const dip: Exercise = {
  view: 65,
  equipment: [dipBars()],
  poses: [
    {
      shoulders: [0.1, 1.74],
      lean: 24,
      hands: [0, 1.15, 0.28],
      elbows: 'back out',
      thumbs: 'front',
      feet: { raise: 0, bend: 75 },
      ankles: 125,
    },
    { shoulders: [0.2, 1.44], lean: 34 },
  ],
}

/** Pressing forward in standing, against a cable or band from behind. */
const standingPress: Exercise = {
  view: 55,
  equipment: [cables({ from: [-0.9, 1.3, 0.4] })],
  poses: [
    { ...astride, hands: [0.26, 1.22, 0.33], elbows: 'back out', thumbs: 'in' },
    { hands: [0.71, 1.28, 0.08] },
  ],
}

const bands = [band([-1.1, 1.35, 0.42], 'right hand'), band([-1.1, 1.35, -0.42], 'left hand')]

export const chest: Record<number, Exercise> = {
  100: benchPress, // Barbell Bench Press
  101: dumbbellPress, // Dumbbell Bench Press
  102: inclineDumbbellPress, // Incline Dumbbell Press
  103: inclinePress, // Incline Barbell Bench Press
  104: machinePress, // Machine Chest Press
  105: pecDeck, // Pec Deck
  106: crossover, // High Cable Crossover
  107: dip, // Parallel Bar Dips
  108: pushUp, // Push-Up
  109: fly, // Dumbbell Fly
  110: vary(benchPress, {
    equipment: [smith({ at: -0.36 }), bench({ seat: 0.18 })],
    poses: [{ hands: [-0.36, 1.12, 0.3] }, { hands: [-0.36, 0.7, 0.3] }],
  }), // Smith Machine Bench Press
  111: vary(crossover, {
    equipment: [cables({ from: [-0.2, 0.15, 1.15] })],
    poses: [
      { hands: { raise: 26, out: 78, reach: 0.95 }, elbows: 'back', thumbs: 'out' },
      { hands: { raise: 102, out: -4, reach: 0.9 }, elbows: 'down out', thumbs: 'out' },
    ],
  }), // Low Cable Crossover
  113: declinePress, // Decline Barbell Bench Press
  114: vary(fly, {
    above: 14,
    equipment: [dumbbells({ size: 0.85 }), bench({ back: 30 })],
    every: onIncline(30),
  }), // Incline Dumbbell Fly
  115: vary(inclinePress, {
    equipment: [smith({ at: -0.27 }), bench({ back: 30 })],
    poses: [{ hands: [-0.27, 1.36, 0.27] }, { hands: [-0.27, 0.92, 0.27] }],
  }), // Incline Smith Machine Press
  116: vary(machinePress, {
    equipment: [machinePress.equipment![0]!, bench({ back: 76 }), ...machinePress.equipment!.slice(2)],
    every: { ...onIncline(76), feet: seated.feet! },
    poses: [{ hands: [0.24, 0.99, 0.4], elbows: 'out down' }, { hands: [0.5, 1.3, 0.34] }],
  }), // Incline Machine Chest Press
  117: standingPress, // Standing Cable Chest Press
  118: {
    ...pushUp,
    equipment: [mat({ at: -0.4 })],
    poses: [
      {
        ...pushUp.poses[0],
        hips: [-0.39, 0.305],
        shoulders: undefined,
        lean: 57,
        feet: [-1.08, 0.27, 0.1],
        heels: 0,
        ankles: 130,
        hands: [0.05, 0.027, 0.26],
      },
      { hips: [-0.33, 0.15], lean: 80 },
    ],
  }, // Knee Push-Up
  119: declineDumbbellPress, // Decline Dumbbell Press
  120: vary(machinePress, {
    poses: [{ hands: [0.23, 0.82, 0.34] }, { hands: [0.56, 0.66, 0.26] }],
  }), // Decline Machine Chest Press
  121: vary(declinePress, {
    equipment: [smith({ at: -0.33 }), ...declineBench],
    poses: [{ hands: [-0.33, 0.98, 0.3] }, { hands: [-0.33, 0.62, 0.3] }],
  }), // Decline Smith Machine Press
  122: vary(dumbbellPress, {
    every: { thumbs: 'up' },
    poses: [{ hands: [-0.45, 1.16, 0.17] }, { hands: [-0.3, 0.74, 0.27], elbows: 'down back' }],
  }), // Neutral-Grip Dumbbell Press
  123: vary(dumbbellPress, {
    equipment: [dumbbells({ hands: 'right' }), bench({ seat: 0.18 })],
    every: { left: { hands: { on: 'hips', at: [0.14, 0.14, 0.04] }, elbows: 'out', thumbs: 'up' } },
  }), // Single-Arm Dumbbell Bench Press
  124: vary(dumbbellPress, {
    above: 20,
    equipment: [dumbbells(), mat({ at: -0.2 })],
    every: onFloor,
    poses: [{ hands: [-0.45, 0.74, 0.15] }, { hands: [-0.34, 0.41, 0.38] }],
  }), // Dumbbell Floor Press
  125: vary(benchPress, {
    above: 20,
    equipment: [barbell(), mat({ at: -0.2 })],
    every: onFloor,
    poses: [{ hands: [-0.45, 0.72, 0.28] }, { hands: [-0.33, 0.41, 0.28] }],
  }), // Barbell Floor Press
  126: vary(benchPress, {
    poses: [{ hands: [-0.45, 1.07, 0.44] }, { hands: [-0.36, 0.7, 0.44], elbows: 'back out' }],
  }), // Wide-Grip Bench Press
  127: vary(benchPress, { poses: [{}, { hold: 1.2 }] }), // Paused Bench Press
  128: vary(dumbbellPress, {
    every: { thumbs: 'up' },
    poses: [{ hands: [-0.43, 1.16, 0.06] }, { hands: [-0.34, 0.76, 0.06], elbows: 'out back' }],
  }), // Dumbbell Squeeze Press
  129: {
    view: 45,
    equipment: [plate({ facing: [0, 0, 1], radius: 0.11 })],
    poses: [
      { hands: [0.21, 1.2, 0.035], elbows: 'out', palms: 'flat', fingers: 'up front', thumbs: 'back up' },
      { hands: [0.56, 1.24, 0.035], elbows: 'out down', fingers: 'front', thumbs: 'up' },
    ],
  }, // Svend Press
  130: vary(fly, { equipment: [cables({ from: [-0.44, 0.15, 1.15] }), bench({ seat: 0.18 })] }), // Flat Bench Cable Fly
  131: vary(fly, {
    above: 14,
    equipment: [cables({ from: [-0.4, 0.15, 1.15] }), bench({ back: 38 })],
    every: onIncline(38),
  }), // Incline Cable Fly
  132: vary(fly, {
    equipment: [dumbbells({ size: 0.85 }), ...declineBench],
    every: onDecline,
  }), // Decline Dumbbell Fly
  133: vary(crossover, {
    equipment: [cables({ from: [-0.2, 1.35, 1.15] })],
    poses: [
      { hands: { raise: 88, out: 78, reach: 0.94 } },
      {
        left: { hands: { raise: 82, out: -14, reach: 0.92 } },
        right: { hands: { raise: 92, out: -14, reach: 0.92 } },
      },
    ],
  }), // Mid Cable Crossover
  134: vary(crossover, {
    equipment: [cable({ from: [-0.1, 1.35, 1.15], to: 'right hand', handle: 'grip', aside: 0 })],
    every: {
      left: { feet: [0.3, 0, 0.11], hands: { on: 'chest', at: [0.13, -0.08, -0.08] }, elbows: 'out down' },
    },
    poses: [{ hands: { raise: 88, out: 82, reach: 0.94 } }, { hands: { raise: 84, out: -26, reach: 0.92 } }],
  }), // Single-Arm Cable Crossover
  135: vary(pecDeck, {
    every: { left: { hands: [0.2, 0.5, 0.24], elbows: 'back', thumbs: 'up' } },
    equipment: [
      handles({ hands: 'right' }),
      ...pecDeck.equipment!.slice(1, 4),
      lever([-0.16, 1.78, 0], [0, 1.78, 0.22]),
    ],
  }), // Single-Arm Pec Deck
  136: {
    view: 75,
    above: 12,
    equipment: [oneDumbbell({ drop: 0.08 }), bench({ seat: 0.18 })],
    poses: [
      {
        ...onBench,
        hands: [-0.5, 1.15, 0.035],
        elbows: 'out',
        palms: 'flat',
        fingers: 'up front',
        thumbs: 'in',
      },
      { hands: [-0.86, 1, 0.035] },
      { hands: [-1.03, 0.7, 0.035] },
    ],
  }, // Dumbbell Pullover
  137: raisedPushUp, // Incline Push-Up
  138: vary(pushUp, {
    equipment: [block({ at: [-1.36, 0], size: [0.36, 0.42, 0.9], colour: 'pad' })],
    poses: [inLine(0.55, { raised: 0.42 }), inLine(0.2, { raised: 0.42 })],
  }), // Decline Push-Up
  139: vary(pushUp, {
    view: 40,
    every: { hands: [0, 0.015, 0.43], fingers: [1, 0, 0.4], elbows: 'out down' },
    poses: [inLine(0.48)],
  }), // Wide Push-Up
  140: vary(pushUp, {
    view: 50,
    equipment: [
      handles({ long: 0.16 }),
      block({ at: [0, 0.26], size: [0.16, 0.08, 0.03], colour: 'dark' }),
      block({ at: [0, -0.26], size: [0.16, 0.08, 0.03], colour: 'dark' }),
    ],
    every: { hands: [0, 0.11, 0.26], palms: 'fist', fingers: undefined, thumbs: 'up' },
    poses: [inLine(0.64)],
  }), // Deficit Push-Up
  141: bothSides({
    ...pushUp,
    view: 15,
    above: 18,
    poses: [
      {
        ...pushUp.poses[0],
        ...inLine(0.42),
        hands: [0, 0.015, 0.46],
        fingers: [0.4, 0, 1],
        elbows: 'out down',
      },
      { ...inLine(0.24), shoulders: [0, 0.25, 0.2], hips: undefined },
    ],
  }), // Archer Push-Up
  142: {
    ...pushUp,
    loop: 'round',
    poses: [
      { ...pushUp.poses[0], ...inLine(0.53) },
      { ...inLine(0.2), time: 0.9 },
      { ...inLine(0.55), time: 0.4 },
      { ...inLine(0.68), hands: [0.1, 0.36, 0.03], time: 0.25, fingers: [0.6, -0.6, 0] },
      { ...inLine(0.53), hands: [0, 0.015, 0.26], time: 0.3, fingers: [1, 0, 0] },
    ],
  }, // Clap Push-Up
  143: vary(raisedPushUp, {
    view: 65,
    equipment: [straps({ from: [0.2, 2.4, 0] })],
    every: { hands: [0.06, 0.42, 0.26], palms: 'fist', fingers: undefined, thumbs: 'in' },
  }), // TRX Push-Up
  144: vary(pushUp, {
    equipment: [
      band(
        'right hand',
        { on: 'chest', at: [-0.02, -0.08, 0.22] },
        { on: 'chest', at: [-0.14, -0.08, 0.1] },
        { on: 'chest', at: [-0.14, -0.08, -0.1] },
        { on: 'chest', at: [-0.02, -0.08, -0.22] },
        'left hand',
      ),
    ],
  }), // Banded Push-Up
  145: vary(standingPress, { equipment: bands }), // Band Chest Press
  146: vary(crossover, {
    equipment: bands,
    poses: [{ hands: { raise: 86, out: 82, reach: 0.94 } }, { hands: { raise: 86, out: -2, reach: 0.94 } }],
  }), // Band Chest Fly
  147: {
    view: 40,
    equipment: [straps({ from: [-0.2, 2.5, 0] })],
    poses: [
      {
        ...inLine(1.02, { toes: -0.95 }),
        hands: { raise: 88, out: 2, reach: 0.95 },
        elbows: 'out',
        thumbs: 'up',
      },
      { ...inLine(0.78, { toes: -0.95 }), hands: { raise: 86, out: 72, reach: 0.94 } },
    ],
  }, // TRX Chest Fly
  148: vary(dip, { equipment: [dipBars(), plate({ at: { on: 'hips', at: [0.16, -0.4, 0] } })] }), // Weighted Dips
  149: {
    view: 70,
    equipment: [landmine({ from: [1.9, 0.05, 0] })],
    poses: [
      { lean: 8, hands: [0.22, 1.22, 0.04], elbows: 'down out', thumbs: 'up' },
      { lean: 14, hands: [0.6, 1.58, 0.04] },
    ],
  }, // Landmine Chest Press
  150: vary(inclineDumbbellPress, {
    equipment: [cables({ from: [-0.4, 0.15, 1.15] }), bench({ back: 35 })],
    every: onIncline(35),
  }), // Incline Cable Chest Press
  151: bothSides(
    vary(dumbbellPress, {
      poses: [{}, { hands: [-0.45, 1.16, 0.15], right: { hands: [-0.38, 0.72, 0.4] } }],
    }),
  ), // Alternating Dumbbell Bench Press
}
