/*
 * Describes chest exercises as equipment plus a few key poses, and exports them in one table keyed
 * by number. A handful of base exercises come first; variants are then derived from them, so a
 * change to a base reaches every variant that does not override that value. Later poses name just
 * what differs from the pose before, which is why many hold nothing but hands. Points read
 * forward, up, sideways in metres. The constants are evaluated from top to bottom, so a base must
 * stand above whatever derives from it.
 */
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
  weightBelt,
} from '../equipment.ts'
import { bothSides, type Exercise, type Pose, vary } from '../figure/pose.ts'
import { inLine, onBench, onFloor, onIncline, palmsDown, seated, upright } from './shared.ts'

/** On the back with the head lower than the hips, and the feet held by a roller. */
const onDecline: Pose = {
  hips: [-0.04, 0.56],
  lean: -108,
  feet: [0.62, 0.4, 0.13],
  ankles: 100,
  toes: 0,
  head: 0,
}
/**
 * The back angle and the lean of the decline pose belong together: lying flat is a lean of -90,
 * and a back of -18 takes it to -108. Change both or the trunk leaves the pad. The roller is
 * placed relative to the shin, so it goes with the legs, while the upright block stands at a fixed
 * spot near the feet. The list is spread into every decline exercise, barbell, dumbbell or smith.
 */
const declineBench = [
  bench({ back: -18, seat: 0.4 }),
  roller({ at: { on: 'shin', at: [0.09, -0.33, 0] } }),
  block({ at: [0.66, 0], size: [0.06, 0.45, 0.06], colour: 'frame' }),
]

/** Seen from far enough above that the bar is over the chest in the picture, and not over the face. */
const benchPress: Exercise = {
  view: 55,
  above: 36,
  equipment: [barbell(), bench({ seat: 0.18 })],
  poses: [
    { ...onBench, hands: [-0.47, 1.165, 0.3], elbows: 'back out down', thumbs: 'in' },
    { hands: [-0.33, 0.7, 0.3] },
  ],
}

/**
 * The 30 appears twice and must agree, once for the bench and once for the body lying on it. The
 * pose settings under "every" apply to both poses, so the flat-bench body position is replaced
 * throughout. The hands come down from 1.43 to 0.905 and move 10 cm forward on the way, from -0.38
 * to -0.28.
 */
const inclinePress = vary(benchPress, {
  view: 58,
  above: 20,
  equipment: [barbell(), bench({ back: 30 })],
  every: { ...onIncline(30), squeeze: 0.015 },
  poses: [{ hands: [-0.38, 1.43, 0.28], elbows: [0.35, -0.85, 0.45] }, { hands: [-0.28, 0.905, 0.28] }],
})

/**
 * Only the hands are given per pose; elbows and thumbs still come from the flat press. The stroke
 * is shorter than there: 1.02 to 0.62 is 40 cm, against 46.5 cm from 1.165 to 0.7.
 */
const declinePress = vary(benchPress, {
  view: 58,
  above: 36,
  equipment: [barbell(), ...declineBench],
  every: onDecline,
  poses: [{ hands: [-0.43, 1.02, 0.3] }, { hands: [-0.31, 0.62, 0.3] }],
})

/**
 * With no bar joining them, the hands can change their distance. They are 0.15 from the middle at
 * the top, so 30 cm apart, and 0.36 at the bottom, so 72 cm apart. On a barbell the sideways value
 * has to stay the same in both poses, as the flat press does with 0.3.
 */
const dumbbellPress = vary(benchPress, {
  equipment: [dumbbells(), bench({ seat: 0.18 })],
  poses: [{ hands: [-0.46, 1.175, 0.15] }, { hands: [-0.33, 0.72, 0.36] }],
})

/**
 * The body angle and the elbow directions are inherited from the barbell version, but the bench
 * must be listed again because the equipment list is replaced as a whole. Its back has to stay at
 * the inherited 30.
 */
const inclineDumbbellPress = vary(inclinePress, {
  equipment: [dumbbells(), bench({ back: 30 })],
  poses: [{ hands: [-0.38, 1.445, 0.15] }, { hands: [-0.29, 0.94, 0.36] }],
})

/**
 * Inherits the decline body position, so the same bench parts are spread in after the dumbbells.
 * The hands open from 0.15 to 0.36 on the way down, as in the flat dumbbell press.
 */
const declineDumbbellPress = vary(declinePress, {
  equipment: [dumbbells(), ...declineBench],
  poses: [{ hands: [-0.43, 1.03, 0.15] }, { hands: [-0.3, 0.62, 0.36] }],
})

/** The arms open in a wide arc, with soft elbows. */
const fly: Exercise = {
  view: 40,
  above: 28,
  equipment: [dumbbells({ size: 0.85 }), bench({ seat: 0.18 })],
  poses: [
    { ...onBench, hands: { raise: 90, out: -7, reach: 0.95 }, elbows: 'out', thumbs: 'up' },
    { hands: { raise: 86, out: 80, reach: 0.95 }, elbows: 'down back' },
  ],
}

/**
 * The order of the equipment matters: the incline machine press in the table takes item 0, puts
 * its own bench in place of item 1, and keeps everything from item 2 on. Adding or moving an item
 * means changing that entry too. Two levers run from fixed points low behind the seat to the hands
 * and so follow them; the third joins those two fixed points. The hands travel 41 cm forward, from
 * 0.24 to 0.65.
 */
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
    { ...upright, hands: [0.24, 0.9, 0.34], elbows: 'back out down', thumbs: 'in' },
    { hands: [0.65, 0.95, 0.26] },
  ],
}

/**
 * The hands are given as directions with an unchanging reach of 0.93, so they sweep round in an
 * arc instead of cutting straight across. Going from 82 to -12 carries the arms past straight
 * ahead towards the middle. The single-arm version slices items 1 to 3, which are the bench, the
 * post and the right lever, and then adds the right crossbar itself, so the order here must be
 * kept.
 */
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
    { hands: { raise: 84, out: -12, reach: 0.93 }, elbows: 'out', hold: 0.6 },
  ],
}

/** Standing with one foot forward, between two pulleys. */
const astride: Pose = {
  lean: 12,
  hips: [0, 0.9],
  left: { feet: [0.3, 0, 0.11] },
  right: { feet: [-0.28, 0, 0.11], heels: 22 },
}

/**
 * The pulleys sit at 2.05, above the head, so the arms start level and finish low, with raise
 * falling from 92 to 40. Variants move the pulleys and turn the arms to suit: from 0.15 the raise
 * climbs from 26 to 114, and from 1.35 it stays near 88. The stance is set in the first pose alone
 * and carries over to the second.
 */
const crossover: Exercise = {
  view: 20,
  equipment: [cables({ from: [-0.2, 2.05, 1.15] })],
  poses: [
    { ...astride, hands: { raise: 92, out: 74, reach: 0.93 }, elbows: 'back out', thumbs: 'up' },
    { hands: { raise: 40, out: -18, reach: 0.93 }, elbows: 'out' },
  ],
}

/**
 * The second pose gives just the new body line, so the hands stay planted at 0.015 above the floor
 * while the body sinks from 0.55 to 0.19. Variants that grip something instead of the floor must
 * also undo the flat palms and the finger direction set here, as the handle and strap versions do
 * with a fist and undefined fingers.
 */
const pushUp: Exercise = {
  view: 60,
  above: 6,
  poses: [
    {
      ...inLine(0.55),
      hands: [0, 0.015, 0.26],
      ...palmsDown,
      elbows: [-1, 0.3, 0.6],
    },
    inLine(0.19),
  ],
}

/**
 * The hand height is the block's height plus the same 0.015 used on the floor: 0.42 + 0.015 =
 * 0.435. Both poses pass the same toes value, -1.05, so that the feet do not slide between them;
 * the strap version repeats it in the one pose it replaces.
 */
const raisedPushUp = vary(pushUp, {
  equipment: [block({ at: [0.16, 0], size: [0.36, 0.42, 1], colour: 'pad' })],
  every: { hands: [0.06, 0.435, 0.26] },
  poses: [inLine(0.95, { toes: -1.05 }), inLine(0.6, { toes: -1.05 })],
})

/**
 * The body is placed by the shoulders, since the hands are fixed on the bars at 1.15 and the feet
 * touch nothing. The shoulders drop 30 cm, from 1.74 to 1.44, and come 10 cm forward as the lean
 * grows from 24 to 34. The legs are given as angles, not points, so they travel with the body.
 */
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
  equipment: [cables({ from: [-0.9, 1.3, 0.85] })],
  poses: [
    { ...astride, hands: [0.26, 1.22, 0.33], elbows: 'back out down', thumbs: 'in' },
    { hands: [0.71, 1.28, 0.08] },
  ],
}

/**
 * Each band is written out with its own signed side, 0.64 for the right and -0.64 for the left,
 * whereas hands in a pose share one positive sideways value. Both are anchored behind the body at
 * 1.35, and the band press and the band fly use this same list.
 */
const bands = [band([-1.1, 1.35, 0.64], 'right hand'), band([-1.1, 1.35, -0.64], 'left hand')]

/**
 * Raise is measured from the trunk, so a tilted bench shifts it if the arms are to end pointing
 * up: about 90 when flat, 90 - 18 = 72 on the decline, and 118 on the 30 incline. On the smith
 * machine the hands keep one forward value in both poses, because the bar runs straight up and
 * down. An empty pose keeps the base's pose as it is, as in 127. Setting a key to undefined drops
 * an inherited value: 118 clears the shoulders so that hips and lean place the trunk. In 138 the
 * raised value must equal the block's height, 0.42.
 */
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
    poses: [{ hands: [-0.36, 1.15, 0.3] }, { hands: [-0.36, 0.7, 0.3] }],
  }), // Smith Machine Bench Press
  111: vary(crossover, {
    equipment: [cables({ from: [-0.2, 0.15, 1.15] })],
    poses: [
      { hands: { raise: 26, out: 78, reach: 0.95 }, elbows: 'back', thumbs: 'out' },
      { hands: { raise: 114, out: -11, reach: 0.93 }, elbows: 'down out', thumbs: 'out' },
    ],
  }), // Low Cable Crossover
  113: declinePress, // Decline Barbell Bench Press
  114: vary(fly, {
    above: 18,
    equipment: [dumbbells({ size: 0.85 }), bench({ back: 30 })],
    every: onIncline(30),
    poses: [{ hands: { raise: 118, out: -8, reach: 0.95 } }],
  }), // Incline Dumbbell Fly
  115: vary(inclinePress, {
    equipment: [smith({ at: -0.27 }), bench({ back: 30 })],
    poses: [{ hands: [-0.28, 1.4, 0.28] }, { hands: [-0.28, 0.91, 0.28] }],
  }), // Incline Smith Machine Press
  116: vary(machinePress, {
    equipment: [machinePress.equipment![0]!, bench({ back: 76 }), ...machinePress.equipment!.slice(2)],
    every: { ...onIncline(76), feet: seated.feet! },
    poses: [{ hands: [0.24, 0.99, 0.4], elbows: 'out down' }, { hands: [0.52, 1.32, 0.32] }],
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
    poses: [{ hands: [-0.33, 1, 0.3] }, { hands: [-0.33, 0.62, 0.3] }],
  }), // Decline Smith Machine Press
  122: vary(dumbbellPress, {
    every: { thumbs: 'up' },
    poses: [{ hands: [-0.46, 1.175, 0.17] }, { hands: [-0.24, 0.74, 0.24], elbows: 'down back' }],
  }), // Neutral-Grip Dumbbell Press
  123: vary(dumbbellPress, {
    works: 'right',
    equipment: [dumbbells({ hands: 'right' }), bench({ seat: 0.18 })],
    every: { left: { hands: { on: 'hips', at: [0.14, 0.14, 0.04] }, elbows: 'out', thumbs: 'up' } },
  }), // Single-Arm Dumbbell Bench Press
  124: vary(dumbbellPress, {
    equipment: [dumbbells(), mat({ at: -0.2 })],
    every: onFloor,
    poses: [{ hands: [-0.46, 0.745, 0.15] }, { hands: [-0.31, 0.41, 0.38] }],
  }), // Dumbbell Floor Press
  125: vary(benchPress, {
    equipment: [barbell(), mat({ at: -0.2 })],
    every: onFloor,
    poses: [{ hands: [-0.46, 0.735, 0.28] }, { hands: [-0.31, 0.41, 0.3] }],
  }), // Barbell Floor Press
  126: vary(benchPress, {
    poses: [{ hands: [-0.46, 1.125, 0.4] }, { hands: [-0.36, 0.7, 0.4], elbows: 'back out' }],
  }), // Wide-Grip Bench Press
  127: vary(benchPress, { poses: [{}, { time: 0.9, hold: 1.8 }] }), // Paused Bench Press
  128: vary(dumbbellPress, {
    every: { thumbs: 'up' },
    poses: [{ hands: [-0.45, 1.165, 0.06] }, { hands: [-0.27, 0.76, 0.06], elbows: [0.4, -0.8, 0.5] }],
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
    above: 18,
    equipment: [cables({ from: [-0.4, 0.15, 1.15] }), bench({ back: 38 })],
    every: onIncline(38),
    poses: [{ hands: { raise: 125, out: -8, reach: 0.95 } }],
  }), // Incline Cable Fly
  132: vary(fly, {
    equipment: [dumbbells({ size: 0.85 }), ...declineBench],
    every: onDecline,
    poses: [{ hands: { raise: 72, out: -7, reach: 0.95 } }],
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
    works: 'right',
    equipment: [cable({ from: [-0.1, 1.35, 1.15], to: 'right hand', handle: 'grip', aside: 0 })],
    every: {
      left: { feet: [0.3, 0, 0.11], hands: { on: 'chest', at: [0.13, -0.08, -0.08] }, elbows: 'out down' },
    },
    poses: [{ hands: { raise: 88, out: 82, reach: 0.94 } }, { hands: { raise: 84, out: -26, reach: 0.92 } }],
  }), // Single-Arm Cable Crossover
  135: vary(pecDeck, {
    works: 'right',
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
      { hands: [-0.86, 1, 0.035], time: 0.8 },
      { hands: [-1.03, 0.7, 0.035], time: 0.8 },
    ],
  }, // Dumbbell Pullover
  137: raisedPushUp, // Incline Push-Up
  138: vary(pushUp, {
    equipment: [block({ at: [-1.36, 0], size: [0.36, 0.42, 0.9], colour: 'pad' })],
    poses: [inLine(0.55, { raised: 0.42 }), inLine(0.2, { raised: 0.42 })],
  }), // Decline Push-Up
  139: vary(pushUp, {
    view: 40,
    every: { hands: [0, 0.015, 0.42], fingers: [1, 0, 0.4], elbows: [-0.4, 0.3, 1] },
    poses: [inLine(0.5)],
  }), // Wide Push-Up
  140: vary(pushUp, {
    view: 50,
    equipment: [
      handles({ long: 0.16 }),
      block({ at: [0, 0.34], size: [0.16, 0.08, 0.03], colour: 'dark' }),
      block({ at: [0, -0.34], size: [0.16, 0.08, 0.03], colour: 'dark' }),
    ],
    every: {
      hands: [0, 0.11, 0.34],
      elbows: [-1, 0.9, 0.6],
      palms: 'fist',
      fingers: undefined,
      thumbs: 'up',
    },
    poses: [inLine(0.7), inLine(0.2)],
  }), // Deficit Push-Up
  141: bothSides({
    ...pushUp,
    view: 15,
    above: 18,
    poses: [
      {
        ...pushUp.poses[0],
        ...inLine(0.49),
        hands: [0, 0.015, 0.48],
        fingers: [0.4, 0, 1],
        elbows: [-1, 0.5, 0.4],
      },
      { ...inLine(0.24), shoulders: [0, 0.25, 0.22], hips: undefined },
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
    every: { hands: [0.06, 0.42, 0.31], palms: 'fist', fingers: undefined, thumbs: 'in' },
    poses: [inLine(1.02, { toes: -1.05 })],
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
    view: 45,
    equipment: bands,
    poses: [{ hands: { raise: 86, out: 82, reach: 0.94 } }, { hands: { raise: 86, out: -13, reach: 0.94 } }],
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
  148: vary(dip, { equipment: [dipBars(), weightBelt()] }), // Weighted Dips
  149: {
    view: 70,
    equipment: [landmine({ from: [1.9, 0.05, 0] })],
    poses: [
      { lean: 8, hands: [0.22, 1.22, 0.04], elbows: 'down out', thumbs: 'up' },
      { lean: 14, hands: [0.65, 1.62, 0.04] },
    ],
  }, // Landmine Chest Press
  150: vary(inclineDumbbellPress, {
    equipment: [cables({ from: [-0.4, 0.15, 1.15] }), bench({ back: 35 })],
    every: onIncline(35),
    poses: [{ hands: [-0.36, 1.47, 0.1] }],
  }), // Incline Cable Chest Press
  151: bothSides(
    vary(dumbbellPress, {
      poses: [{}, { hands: [-0.46, 1.175, 0.15], right: { hands: [-0.33, 0.72, 0.36] } }],
    }),
  ), // Alternating Dumbbell Bench Press
}
