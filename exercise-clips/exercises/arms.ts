/*
 * Defines arm exercises as data and collects them by number in one exported record. An exercise
 * pairs equipment with a list of poses, where a body point is given as forward, height and
 * sideways distance in metres, or a limb by its angles, and a later pose can leave out what stays
 * the same. Bases come first and variants are derived from them with vary or object spread, so an
 * edit to curl or barCurl also reaches the variants built on it. That happens once, at load, so a
 * base has to stand above the code that uses it. The wrist roller and the pinched plates are
 * functions of the body, which lets them follow the hands from pose to pose.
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
  ezBar,
  handles,
  lever,
  mat,
  oneDumbbell,
  plate,
  post,
  seat,
  spotOf,
  straps,
  weightBelt,
} from '../equipment.ts'
import { bothSides, type Equipment, type Exercise, type Pose, vary } from '../figure/pose.ts'
import { add } from '../figure/vectors.ts'
import {
  inLine,
  onBench,
  onFloor,
  onIncline,
  onSlopedPad,
  palmsDown,
  seated,
  slopedPad,
  upright,
} from './shared.ts'

/**
 * The movement is in bend, which goes from 8 (arm almost straight) through 80 to 136, while raise
 * only drifts from 7 to 14 so that the upper arm stays near the ribs. The thumbs go from 'front'
 * to 'out', which turns the palms up on the way. Hammer, incline, Zottman and band curls are built
 * on these three poses by position, so adding or removing a pose here shifts what their own lists
 * line up with.
 */
const curl: Exercise = {
  view: 35,
  equipment: [dumbbells()],
  poses: [
    { hands: { raise: 7, out: 80, bend: 8 }, elbows: [-1, 0, -0.2], thumbs: 'front' },
    { hands: { raise: 7, out: 60, bend: 80 }, thumbs: 'out', time: 0.8 },
    { hands: { raise: 14, out: 50, bend: 136 }, thumbs: 'out', time: 0.8 },
  ],
}

/**
 * Only the thumbs differ from the curl. The empty first entry holds the place of the starting
 * pose, whose thumbs already point to the front. The later two point up, the last also slightly
 * back, so the palms keep facing each other where the plain curl would turn them up.
 */
const hammerCurl = vary(curl, {
  poses: [{}, { thumbs: 'up' }, { thumbs: [-0.3, 1, 0] }],
})

/** Both hands on a bar, which moves in an arc around the elbows. These stay beside the ribs. */
const barCurl: Exercise = {
  view: 40,
  equipment: [barbell({ long: 1.5, plates: 0.16 })],
  poses: [
    { hands: [0.13, 0.78, 0.19], elbows: [-1, -0.5, 0.05], thumbs: 'out' },
    { hands: [0.32, 1.07, 0.19], time: 0.8 },
    { hands: [0.22, 1.35, 0.19], time: 0.8 },
  ],
}

/** The arms lie on a sloped pad. */
const preacher: Exercise = {
  view: 60,
  still: 1,
  equipment: [
    ezBar(),
    seat({ at: -0.06 }),
    block({ at: [0.36, 0], size: [0.46, 0.06, 0.55], from: 0.68, tilt: -48, colour: 'pad' }),
    block({ at: [0.34, 0], size: [0.08, 0.62, 0.08], colour: 'frame' }),
  ],
  poses: [
    { ...seated, lean: 14, hands: [0.62, 0.69, 0.17], elbows: 'down', thumbs: [0, 0.4, 1] },
    { hands: [0.6, 1.03, 0.17], time: 0.8 },
    { hands: [0.38, 1.17, 0.17], time: 0.8 },
  ],
}

/**
 * The 60 appears twice on purpose: the bench's back and the body from onIncline must get the same
 * angle, or the trunk would not lie along the pad. The upper arms stay low, with raise 2 and then
 * 8, and the elbows do the work, with bend going 4, 80, 138. Each hands value carries room: true,
 * unlike the standing curl, so keep it on a new pose to measure its angles the same way. The last
 * pose names no thumbs and so leaves the curl's 'out' in place.
 */
const inclineCurl = vary(curl, {
  view: 60,
  equipment: [dumbbells(), bench({ back: 60 })],
  every: onIncline(60),
  poses: [
    { hands: { raise: 2, out: 80, bend: 4, room: true }, thumbs: 'front' },
    { hands: { raise: 8, out: 80, bend: 80, room: true }, thumbs: 'up' },
    { hands: { raise: 8, out: 50, bend: 138, room: true } },
  ],
})

/**
 * A standing hip hinge for spreading into a pose. The hips sit at -0.26, behind the feet at 0.04,
 * to balance a trunk that leans 62 degrees forward, and the head is tipped by -20 against that
 * lean. It sets no hands, so the pose that spreads it has to add them.
 */
const bentOver: Pose = { hips: [-0.26, 0.86], lean: 62, feet: [0.04, 0, 0.12], head: -20 }

/** Face down on an upright pad, with the arms hanging in front of it. */
const spiderCurl: Exercise = {
  view: 75,
  equipment: [dumbbells(), ...slopedPad],
  poses: [
    {
      ...onSlopedPad,
      hands: [0.38, 0.51, 0.19],
      elbows: [-0.5, -1, 0.05],
      thumbs: 'out',
    },
    { hands: [0.69, 0.86, 0.19], time: 0.8 },
    { hands: [0.58, 1.12, 0.19], time: 0.8 },
  ],
}

/**
 * Going 'round' needs the way down written out, because it differs from the way up. The first
 * three entries are the curl unchanged. The fourth gives no hands, only thumbs 'in', so the palms
 * turn over at the top. The fifth repeats the curl's middle position, raise 7, out 60, bend 80,
 * but with thumbs 'in' where the way up had 'out'. From there the loop returns to the start.
 */
const zottman = vary(curl, {
  loop: 'round',
  poses: [{}, {}, {}, { thumbs: 'in', time: 0.7 }, { hands: { raise: 7, out: 60, bend: 80 }, thumbs: 'in' }],
})

/**
 * Only the right arm works, so the two sides are set apart: the left hand rests on its thigh from
 * the first pose on, and later poses speak of the right alone. The right elbow keeps one
 * direction, down and a little back, in all three poses, so the hand swings around it. It rises
 * from 0.27 through 0.66 to 0.88, and goes forward from 0.36 to 0.6 before coming back to 0.47.
 * That middle point is what makes the path an arc.
 */
const concentration: Exercise = {
  works: 'right',
  view: -25,
  above: 12,
  equipment: [dumbbells({ hands: 'right' }), bench({ at: -0.1, seat: 0.18 })],
  poses: [
    {
      hips: [0, 0.555],
      lean: 42,
      bend: 8,
      feet: [0.42, 0, 0.36],
      toes: 25,
      knees: 'out front',
      left: { hands: { on: 'thigh', at: [0.08, -0.32, 0.02] }, elbows: 'out' },
      right: { hands: [0.36, 0.27, 0.12], elbows: [-0.4, -1, 0.1], thumbs: 'out' },
    },
    { right: { hands: [0.6, 0.66, 0.06], elbows: [-0.4, -1, 0.1], thumbs: 'out' }, time: 0.8 },
    { right: { hands: [0.47, 0.88, 0.08], elbows: [-0.4, -1, 0.1], thumbs: 'out' }, time: 0.8 },
  ],
}

/**
 * The upper arms stay out to the sides at about shoulder height, with raise between 92 and 94, and
 * the forearms fold towards the head as bend reaches 128. The first pose uses reach 0.97 in place
 * of a bend, for an arm just short of straight. With the arm out sideways, thumbs 'back' means
 * that the palms face up. The cable starts at 1.45, near the height of the arms, so that it pulls
 * along them.
 */
const highCableCurl: Exercise = {
  view: 5,
  equipment: [cables({ from: [0, 1.45, 1.25] })],
  poses: [
    { hands: { raise: 92, out: 90, reach: 0.97 }, elbows: 'down', thumbs: 'back' },
    { hands: { raise: 92, out: 85, bend: 80 }, elbows: 'down', thumbs: 'back', time: 0.8 },
    { hands: { raise: 94, out: 85, bend: 128 }, elbows: 'down', thumbs: 'back', time: 0.8 },
  ],
}

/**
 * The hands press down from 1.08 to 0.77 and also move apart: 0.06 to each side becomes 0.18, so
 * the gap between them grows from 0.12 to 0.36 m. A rope allows that spread and a rigid handle
 * does not, so variants with a bar or a V handle must give their own hands with one sideways value
 * for both poses.
 */
const pushdown: Exercise = {
  view: 110,
  equipment: [cable({ from: [0.5, 2.1, 0], handle: 'rope' })],
  poses: [
    { hips: [-0.06, 0.92], lean: 10, hands: [0.35, 1.08, 0.06], elbows: [-1, -0.5, 0.4], thumbs: 'up' },
    { hands: [0.17, 0.77, 0.18], thumbs: 'up' },
  ],
}

/**
 * The bar fixes the grip, so the hands stay 0.19 from the middle in both poses while they drop
 * from 1.1 to 0.78. The thumbs are given in both entries because the rope version sets them to
 * 'up' in both. The hips and the lean of 10 still come from the rope version.
 */
const barPushdown = vary(pushdown, {
  equipment: [cable({ from: [0.5, 2.1, 0], handle: 'bar' })],
  poses: [
    { hands: [0.36, 1.1, 0.19], thumbs: 'in' },
    { hands: [0.22, 0.78, 0.19], thumbs: 'in' },
  ],
})

/** On the back, with the elbows over the shoulders: only the forearms move, to behind the head. */
const skullCrusher: Exercise = {
  view: 60,
  above: 14,
  equipment: [ezBar(), bench({ seat: 0.18 })],
  poses: [
    { ...onBench, hands: [-0.64, 1.16, 0.12], elbows: 'front', thumbs: [0.4, 0, -1] },
    { hands: [-0.84, 0.78, 0.12] },
  ],
}

/**
 * More negative forward values lie towards the head here. The bar comes down from 1.17 to 0.72 and
 * at the same time moves 0.21 towards the feet, from -0.46 to -0.25, which keeps the elbows in
 * front of the shoulders' line. The JM press takes the same start the other way, to -0.62. The
 * hands stay 0.4 m apart, since they share one bar.
 */
const tricepsPress: Exercise = {
  view: 55,
  above: 36,
  equipment: [barbell(), bench({ seat: 0.18 })],
  poses: [
    { ...onBench, hands: [-0.46, 1.17, 0.2], elbows: [0.6, -0.8, 0.35], thumbs: 'in' },
    { hands: [-0.25, 0.72, 0.2] },
  ],
}

/** The forearms move behind the head, and the upper arms stay beside the ears. */
const overhead: Exercise = {
  view: 70,
  equipment: [oneDumbbell({ drop: 0.1 })],
  poses: [
    { hands: [0, 2.03, 0.035], elbows: 'front out', thumbs: 'in', palms: 'flat', fingers: 'up' },
    { hands: [-0.29, 1.85, 0.035], fingers: 'up back', time: 0.8 },
    { hands: [-0.27, 1.53, 0.035], fingers: 'down back', time: 0.8 },
  ],
}

/**
 * The hands are fixed, so the body is placed by its shoulders instead of its hips. They sink from
 * 1.76 to 1.46, a drop of 0.3 m, while moving 0.06 forward and leaning from 3 to 8 degrees. The
 * hands are named in the first pose only and must not move in the second. The feet are given as
 * angles, so the legs travel with the trunk. The weighted version swaps in other equipment and
 * keeps these poses.
 */
const dip: Exercise = {
  view: 110,
  equipment: [dipBars()],
  poses: [
    {
      shoulders: [0, 1.76],
      lean: 3,
      hands: [0, 1.15, 0.28],
      elbows: 'back',
      thumbs: 'front',
      feet: { raise: 0, bend: 12 },
      ankles: 125,
    },
    { shoulders: [0.06, 1.46], lean: 8 },
  ],
}

/**
 * The elbow does nearly all the work: bend goes from 95 to 4 while raise changes by just 2
 * degrees. The raise looks small because it counts from the trunk, and out 165 points it
 * backwards. With the trunk at 62 degrees, 22 more brings the upper arm to about 84 degrees from
 * hanging, almost level. A change to the lean in bentOver therefore tilts the upper arms too. The
 * hold of 0.6 marks the straight position.
 */
const kickback: Exercise = {
  view: 75,
  equipment: [dumbbells({ size: 0.8 })],
  poses: [
    { ...bentOver, hands: { raise: 22, out: 165, bend: 95 }, elbows: 'back', thumbs: 'front' },
    { hands: { raise: 24, out: 165, bend: 4 }, thumbs: 'front', hold: 0.6 },
  ],
}

/** The forearms lie on the thighs, and only the hands move. */
const wristCurl: Exercise = {
  view: 50,
  above: 16,
  equipment: [dumbbells({ size: 0.8 }), bench()],
  poses: [
    {
      hips: [-0.1, 0.555],
      lean: 38,
      feet: [0.3, 0, 0.17],
      hands: [0.48, 0.55, 0.17],
      elbows: 'down back',
      thumbs: 'out',
      wrists: -50,
    },
    { hands: [0.48, 0.65, 0.17], wrists: 50 },
  ],
}

/** Kneeling, with the forearms on a bench. */
const wristCurlAtBench = vary(wristCurl, {
  view: 60,
  equipment: [dumbbells({ size: 0.8 }), block({ at: [0.22, 0], size: [0.36, 0.45, 1.1], colour: 'pad' })],
  every: { hips: [-0.36, 0.5], lean: 62, feet: [-0.8, 0, 0.13], heels: 80, knees: 'front', elbows: 'down' },
  poses: [{ hands: [0.47, 0.47, 0.2] }, { hands: [0.46, 0.57, 0.2] }],
})

/** On the back on an incline: the hands hold a bar over the head. */
const inclineSkullCrusher = vary(skullCrusher, {
  equipment: [ezBar(), bench({ back: 45 })],
  every: onIncline(45),
  poses: [{ hands: [-0.43, 1.54, 0.12] }, { hands: [-0.67, 1.14, 0.12] }],
})

/**
 * A bar across the hands, from which a plate hangs on a rope. The hands rise from 1.27 to 1.33 m while they roll it up,
 * and their height tells how much of the rope still hangs.
 */
const wristRoller: Equipment = (body) => {
  // One point stands for both hands and becomes the middle of the bar, which reaches 0.25 m to
  // either side of it. The rope and the plate hang from the same point, so nothing here has to be
  // told which pose is showing.
  const at = spotOf(body, 'hands')
  // The factor 8.5 turns the small rise of the hands into a long climb of the plate. At 1.27 the
  // plate hangs 0.75 below the bar, at 0.52. At 1.3 it hangs 0.495 below, and at 1.33 only 0.24
  // below, at 1.09. So 6 cm of hand movement lifts the plate by 57 cm. Hands above about 1.358
  // would put the plate over the bar, so a change to the heights in the wrist roller's poses needs
  // a change here as well.
  const weight = add(at, [0, -0.75 + (at[1] - 1.27) * 8.5, 0])
  return [
    { rod: [add(at, [0, 0, -0.25]), add(at, [0, 0, 0.25])], radius: 0.018, colour: 'dark' },
    ...band(at, weight)(body),
    ...plate({ at: weight, facing: [0, 1, 0], radius: 0.1 })(body),
  ]
}

/** Two plates held together at their rim. */
const pinched =
  (side: 'right' | 'left'): Equipment =>
  (body) =>
    plate({ at: add(spotOf(body, `${side} hand`), [0, -0.15, 0]), facing: [0, 0, 1], radius: 0.17 })(body)

/**
 * The order of entries carries no meaning, since JavaScript lists whole-number keys in ascending
 * order: 1309 comes before 1310 although it is written after it. Some entries pick equipment from
 * a base by position. preacher.equipment.slice(1) drops the bar and keeps seat, pad and frame, and
 * index 1 of wristCurlAtBench is its pad, so reordering those lists changes what is drawn here.
 * The 21s entry spreads the first barCurl pose under each of its six, because the later ones lack
 * elbows and thumbs. Its order 0, 1, 0, 2, 1, 2 gives the lower half, then the upper half.
 */
export const arms: Record<number, Exercise> = {
  1256: vary(barCurl, { equipment: [ezBar()], every: { thumbs: [0, 0.5, 1] } }), // EZ-Bar Curl
  1257: pushdown, // Rope Triceps Pushdown
  1258: curl, // Dumbbell Curl
  1259: skullCrusher, // EZ-Bar Skull Crusher
  1260: hammerCurl, // Hammer Curl
  1261: overhead, // Overhead Dumbbell Triceps Extension
  1262: vary(barCurl, { equipment: [cable({ from: [0.62, 0.12, 0], long: 0.6 })] }), // Cable Curl
  1263: barPushdown, // Straight-Bar Triceps Pushdown
  1264: preacher, // Preacher Curl
  1265: dip, // Parallel Bar Dips
  1266: inclineCurl, // Incline Dumbbell Curl
  1267: tricepsPress, // Close-Grip Bench Press
  1268: barCurl, // Barbell Curl
  1269: {
    view: 75,
    equipment: [cable({ from: [-0.75, 1.75, 0], handle: 'rope', aside: -0.1 })],
    poses: [
      {
        hips: [0, 0.88],
        lean: 24,
        feet: [-0.36, 0, 0.1],
        heels: 30,
        left: { feet: [0.36, 0, 0.1], heels: 0 },
        hands: [0.05, 1.66, 0.09],
        elbows: [1, 0.2, 0.3],
        thumbs: [-0.3, -1, 0],
        head: 0,
      },
      { hands: [0.57, 1.84, 0.12], thumbs: 'back' },
    ],
  }, // Overhead Cable Triceps Extension
  1270: concentration, // Concentration Curl
  1271: kickback, // Dumbbell Triceps Kickback
  1272: wristCurlAtBench, // Dumbbell Wrist Curl
  1273: {
    view: 75,
    equipment: [block({ at: [-0.22, 0], size: [0.36, 0.45, 1], colour: 'pad' })],
    poses: [
      {
        hips: [0.08, 0.53],
        lean: -6,
        feet: [0.88, 0.07, 0.12],
        heels: -25,
        hands: [-0.07, 0.465, 0.25],
        ...palmsDown,
        elbows: 'back',
      },
      { hips: [0.12, 0.29], lean: 2 },
    ],
  }, // Bench Dips
  1274: vary(barCurl, {
    equipment: [cable({ from: [0.62, 0.12, 0], handle: 'rope' })],
    poses: [
      { hands: [0.2, 0.8, 0.07], thumbs: 'front' },
      { hands: [0.34, 1.07, 0.08], thumbs: 'up' },
      { hands: [0.22, 1.34, 0.14], thumbs: 'up' },
    ],
  }), // Rope Hammer Curl
  1275: bothSides(
    vary(hammerCurl, {
      poses: [
        {},
        {
          hands: { raise: 7, out: 80, bend: 8 },
          thumbs: 'front',
          right: { hands: [0.31, 1.07, 0.11], elbows: [-0.5, -1, 0.5], thumbs: 'up' },
          time: 0.6,
        },
        {
          hands: { raise: 7, out: 80, bend: 8 },
          thumbs: 'front',
          right: { hands: [0.23, 1.33, -0.03], elbows: [-0.5, -1, 0.5], thumbs: 'up' },
          time: 0.6,
        },
      ],
    }),
  ), // Cross-Body Hammer Curl
  1276: bothSides({
    view: 30,
    equipment: [dumbbells(), bench({ back: 82 })],
    poses: [
      {
        ...upright,
        // The dumbbells pass outside the thighs.
        hands: { raise: 11, out: 85, bend: 8 },
        elbows: [-1, 0, -0.3],
        thumbs: 'front',
      },
      { right: { hands: { raise: 11, out: 80, bend: 80 }, thumbs: 'out' }, time: 0.6 },
      { right: { hands: { raise: 12, out: 65, bend: 136 }, thumbs: 'out' }, time: 0.6 },
    ],
  }), // Seated Alternating Dumbbell Curl
  1277: vary(barCurl, { every: { thumbs: 'in' } }), // Reverse Curl
  1278: vary(preacher, {
    equipment: [
      handles(),
      ...preacher.equipment!.slice(1),
      lever([0.33, 0.86, 0.34], 'right hand'),
      lever([0.33, 0.86, -0.34], 'left hand'),
    ],
    every: { thumbs: 'out' },
  }), // Machine Biceps Curl
  1279: vary(barCurl, {
    works: 'right',
    equipment: [cable({ from: [0.62, 0.12, 0.1], to: 'right hand', handle: 'grip' })],
    every: { left: { hands: { on: 'hips', at: [-0.14, 0.1, 0.03] }, elbows: 'out back' } },
  }), // Single-Arm Cable Curl
  1280: highCableCurl, // High Cable Curl
  1281: spiderCurl, // Spider Curl
  1282: vary(barCurl, {
    view: 60,
    poses: [
      { hands: [0.13, 0.8, 0.2] },
      { hands: [0.15, 1, 0.2], elbows: [-1, 0, 0.1] },
      { hands: [0.17, 1.2, 0.2], elbows: [-1, 0, 0.1] },
    ],
  }), // Drag Curl
  1283: zottman, // Zottman Curl
  1284: {
    ...barCurl,
    equipment: [ezBar()],
    loop: 'round',
    poses: [0, 1, 0, 2, 1, 2].map((i) => ({
      ...barCurl.poses[0],
      ...barCurl.poses[i]!,
      time: 0.8,
      hold: 0.05,
    })),
  }, // 21s Biceps Curl
  1285: vary(curl, {
    equipment: [band('right hand', 'right foot'), band('left hand', 'left foot')],
    every: { feet: [0.08, 0, 0.17] },
  }), // Band Curl
  1286: {
    view: 75,
    equipment: [straps({ from: [1.15, 2.3, 0] })],
    poses: [
      {
        ...{ shoulders: [-0.4, 1.14], lean: -38 },
        feet: [0.5, 0.06, 0.1],
        heels: -20,
        hands: [0.17, 1.41, 0.17],
        thumbs: 'out',
        elbows: 'down',
      },
      { shoulders: [-0.09, 1.325], lean: -22, hands: [0.05, 1.57, 0.14], elbows: 'front' },
    ],
  }, // TRX Biceps Curl
  1287: vary(preacher, {
    works: 'right',
    view: 55,
    equipment: [dumbbells({ hands: 'right' }), ...preacher.equipment!.slice(1)],
    every: { thumbs: 'out', left: { hands: [0.3, 0.83, -0.06], elbows: 'down out', thumbs: 'up' } },
  }), // Single-Arm Preacher Curl
  1288: vary(barCurl, {
    works: 'right',
    view: 75,
    equipment: [cable({ from: [-0.95, 0.12, 0.22], to: 'right hand', handle: 'grip', aside: -0.1 })],
    every: {
      feet: [-0.2, 0, 0.11],
      heels: 20,
      left: { hands: { on: 'hips', at: [0, 0.12, 0.17] }, elbows: 'out', feet: [0.3, 0, 0.11], heels: 0 },
    },
    poses: [
      { right: { hands: [-0.36, 0.86, 0.24], elbows: 'back', thumbs: 'out' } },
      { right: { hands: [0.08, 0.92, 0.24], elbows: 'back', thumbs: 'out' } },
      { right: { hands: [0.14, 1.22, 0.22], elbows: 'back', thumbs: 'out' } },
    ],
  }), // Bayesian Curl
  1289: {
    view: 60,
    above: 16,
    equipment: [mat({ at: -0.1 }), cable({ from: [1.2, 0.12, 0], long: 0.5 })],
    poses: [
      {
        ...onFloor,
        feet: { raise: 2, out: 90, reach: 1 },
        ankles: 95,
        hands: [0.12, 0.25, 0.22],
        elbows: [1, -0.6, 0.1],
        thumbs: 'out',
      },
      { hands: [-0.13, 0.41, 0.22], time: 0.8 },
      { hands: [-0.35, 0.36, 0.22], time: 0.8 },
    ],
  }, // Lying Cable Curl
  1290: vary(pushdown, {
    equipment: [cable({ from: [0.5, 2.1, 0], handle: 'v' })],
    poses: [{ hands: [0.37, 1.08, 0.07] }, { hands: [0.22, 0.78, 0.07] }],
  }), // V-Bar Triceps Pushdown
  1291: vary(pushdown, {
    works: 'right',
    equipment: [cable({ from: [0.5, 2.1, 0.16], to: 'right hand', handle: 'grip' })],
    every: { left: { hands: { on: 'chest', at: [0.12, 0.02, -0.13] }, elbows: 'down out' } },
    poses: [
      { hands: [0.35, 1.1, 0.18], thumbs: 'in' },
      { hands: [0.2, 0.78, 0.24], thumbs: 'in' },
    ],
  }), // Single-Arm Triceps Pushdown
  1292: vary(barPushdown, { every: { thumbs: 'out' } }), // Reverse-Grip Triceps Pushdown
  1293: vary(skullCrusher, {
    equipment: [dumbbells({ size: 0.85 }), bench({ seat: 0.18 })],
    poses: [
      { hands: [-0.5, 1.18, 0.2], thumbs: 'up' },
      { hands: [-0.78, 0.66, 0.2], thumbs: 'back' },
    ],
  }), // Dumbbell Skull Crusher
  1294: inclineSkullCrusher, // Incline Skull Crusher
  1295: vary(skullCrusher, {
    equipment: [cable({ from: [-1.5, 0.3, 0], aside: -0.1 }), bench({ seat: 0.18 })],
  }), // Cable Skull Crusher
  1296: {
    works: 'right',
    view: 75,
    equipment: [dumbbells({ hands: 'right', size: 0.85 })],
    poses: [
      {
        // The free hand supports the working arm below its elbow.
        left: { hands: { on: 'chest', at: [0.12, 0.17, -0.15] }, elbows: 'front down', thumbs: 'up' },
        right: { hands: { raise: 174, out: 60, bend: 6 }, elbows: [1, 0, 0.35], thumbs: 'back' },
      },
      { right: { hands: { raise: 172, out: 60, bend: 128 }, thumbs: [0.62, -0.79, 0] } },
    ],
  }, // Single-Arm Overhead Triceps Extension
  1297: {
    view: 102,
    above: 4,
    equipment: [
      handles(),
      seat({ at: -0.02 }),
      block({ at: [0.23, 0], size: [0.13, 0.06, 0.6], from: 0.765, tilt: 15, colour: 'pad' }),
      block({ at: [0.25, 0], size: [0.08, 0.76, 0.08], colour: 'frame' }),
      lever([0.23, 0.87, 0.34], 'right hand'),
      lever([0.23, 0.87, -0.34], 'left hand'),
    ],
    poses: [
      {
        ...seated,
        hands: { raise: 49, out: 18, bend: 128 },
        shrug: -0.03,
        elbows: [0, -1, 0.35],
        thumbs: 'back',
      },
      { hands: { raise: 51, out: 18, bend: 70 }, shrug: -0.015, thumbs: 'up', time: 0.8 },
      { hands: { raise: 53, out: 18, bend: 6 }, shrug: 0, time: 0.8 },
    ],
  }, // Machine Triceps Extension
  1298: vary(dip, { equipment: [dipBars(), weightBelt()] }), // Weighted Triceps Dips
  1299: vary(kickback, {
    works: 'right',
    equipment: [cable({ from: [0.85, 0.5, 0.2], to: 'right hand', handle: 'grip' })],
    every: { left: { hands: { on: 'thigh', at: [0.09, -0.36, 0] }, elbows: 'down out' } },
  }), // Cable Triceps Kickback
  1300: {
    view: 50,
    above: 10,
    poses: [
      {
        ...inLine(0.56),
        hands: [0, 0.015, 0.08],
        fingers: [1, 0, 0.35],
        palms: 'flat',
        thumbs: 'in',
        elbows: [-1, 0.6, 0.3],
      },
      inLine(0.2),
    ],
  }, // Diamond Push-Up
  1301: vary(tricepsPress, {
    poses: [{ hands: [-0.5, 1.17, 0.2] }, { hands: [-0.62, 0.84, 0.2], elbows: 'down front' }],
  }), // JM Press
  1302: vary(tricepsPress, {
    equipment: [dumbbells({ size: 0.85 }), bench({ seat: 0.18 })],
    poses: [
      { hands: [-0.45, 1.17, 0.2], elbows: 'out', thumbs: 'in' },
      { hands: [-0.4, 0.81, 0.11], elbows: 'out', thumbs: 'front' },
    ],
  }), // Tate Press
  1303: vary(tricepsPress, {
    equipment: [dumbbells(), bench({ seat: 0.18 })],
    poses: [
      { hands: [-0.42, 1.17, 0.07], thumbs: 'up' },
      { hands: [-0.25, 0.76, 0.07], thumbs: 'up' },
    ],
  }), // Close-Grip Dumbbell Press
  1304: {
    view: 50,
    equipment: [straps({ from: [-1.25, 2.3, 0] })],
    poses: [
      {
        ...{ shoulders: [0.12, 1.22], lean: 33 },
        feet: [-0.56, 0, 0.1],
        heels: 30,
        hands: [0.64, 1.62, 0.13],
        thumbs: 'in',
        elbows: 'front',
      },
      { shoulders: [0.33, 1.04], lean: 46, hands: [0.52, 1.37, 0.13] },
    ],
  }, // TRX Triceps Extension
  1305: vary(barPushdown, {
    equipment: [
      band([0.5, 2.1, 0], 'right hand'),
      band([0.5, 2.1, 0], 'left hand'),
      post({ at: [0.6, 0], high: 2.15 }),
    ],
    every: { thumbs: 'up' },
    poses: [{ hands: [0.36, 1.08, 0.08] }, { hands: [0.18, 0.78, 0.22] }],
  }), // Band Triceps Pushdown
  1306: {
    view: 70,
    equipment: [ezBar(), bench({ back: 82, long: 0.5 })],
    poses: [
      {
        ...upright,
        lean: -4,
        hands: [0.04, 1.67, 0.12],
        elbows: [1, 0, 0.4],
        thumbs: 'in',
      },
      { hands: [-0.19, 1.22, 0.12], elbows: [0.4, 1, 0.25] },
    ],
  }, // EZ-Bar Overhead Triceps Extension
  1308: vary(wristCurl, { every: { thumbs: 'in' }, poses: [{ wrists: 45 }, { wrists: -45 }] }), // Reverse Wrist Curl
  1310: {
    view: 150,
    equipment: barCurl.equipment!,
    poses: [
      { hands: [-0.19, 0.79, 0.2], elbows: 'out', thumbs: 'in', wrists: -30 },
      { hands: [-0.2, 0.82, 0.2], wrists: 45 },
    ],
  }, // Behind-the-Back Wrist Curl
  1309: vary(wristCurlAtBench, {
    equipment: [barbell({ long: 1.5, plates: 0.12 }), wristCurlAtBench.equipment![1]!],
  }), // Barbell Wrist Curl
  1311: {
    view: 50,
    equipment: [wristRoller],
    poses: [
      { hands: [0.56, 1.27, 0.14], thumbs: 'in', wrists: -35 },
      { hands: [0.56, 1.285, 0.14], right: { wrists: 35 }, time: 0.45 },
      { hands: [0.56, 1.3, 0.14], right: { wrists: -35 }, left: { wrists: 35 }, time: 0.45 },
      { hands: [0.56, 1.315, 0.14], right: { wrists: 35 }, left: { wrists: -35 }, time: 0.45 },
      { hands: [0.56, 1.33, 0.14], right: { wrists: -35 }, left: { wrists: 35 }, time: 0.45 },
    ],
  }, // Wrist Roller
  1312: {
    view: 40,
    equipment: [pinched('right'), pinched('left')],
    poses: [{ hands: { raise: 14, out: 88, reach: 0.98 }, thumbs: 'front' }],
  }, // Plate Pinch
}
