/*
 * Describes whole-body clips as lists of timed key poses, filed under numeric ids in the table at
 * the end. Shared poses come first and are spread into the exercises, where later keys replace
 * earlier ones. Ropes, the kettlebell and the thrown ball are functions of the posed body: they
 * read the hands and derive their own shape or place, so they need no timeline. Hand positions in
 * these exercises therefore steer the equipment too, and moving a hand can change more than the
 * arm.
 */
import { ball, barbell, block, cable, dumbbells, kettlebell, mat, rails, spotOf, wall } from '../equipment.ts'
import { bothSides, type Equipment, type Exercise, type Pose } from '../figure/pose.ts'
import type { Shape } from '../figure/shapes.ts'
import type { Vec } from '../figure/vectors.ts'
import { inLine, palmsDown } from './shared.ts'

/**
 * The explicit zero for heels matters: it puts the feet flat again when this pose follows one with
 * raised heels, as at the restart of the burpee.
 */
const standing: Pose = { hips: [-0.03, 0.925], lean: 0, feet: [0.08, 0, 0.11], heels: 0, toes: 8 }
/**
 * The hands are 0.015 above the floor, not at 0, the same height as in the bear crawl. The burpee
 * spreads this over the crouch to set the hands down before the feet go back.
 */
const onHands: Pose = {
  hands: [0.42, 0.015, 0.22],
  ...palmsDown,
  elbows: 'down out',
}
/** Bent down to the floor, with the feet near the hands. */
const crouched: Pose = { hips: [-0.13, 0.5], lean: 78, feet: [0.08, 0, 0.16], heels: 35, toes: 8 }
/**
 * Has the same toes value as flat, so the feet stay in place while the body goes down and up
 * between the two.
 */
const plank = inLine(0.55, { toes: -0.88 })
/**
 * The low end of the push-up, 0.35 below plank. The devil press uses 0.24 instead, as its hands
 * are higher, on dumbbells.
 */
const flat = inLine(0.2, { toes: -0.88 })
/**
 * Arm direction as angles, where a small raise hangs down and one near 180 points up. The constant
 * assertion keeps the exact values and makes the object read-only, so exercises can share it.
 */
const overhead = { raise: 172, out: 60, reach: 0.98 } as const
/**
 * Counterpart of overhead: a raise of 6 leaves the arms hanging just clear of the body.
 */
const atSides = { raise: 6, out: 90, reach: 0.97 } as const

/**
 * The loop goes round, from the last pose straight to the first, so the way back up is written out
 * as poses of its own. The times add up to 3.9, plus a hold of 0.1. In the jump, the inner spread
 * has to come after standing: it lifts the hips to 1.18 and the feet to 0.2, which standing would
 * otherwise put back on the floor. The value still: 9 matches that tenth pose.
 */
const burpee: Exercise = {
  view: 75,
  loop: 'round',
  still: 9,
  poses: [
    { ...standing, hands: atSides, time: 0.6 },
    { hips: [-0.2, 0.72], lean: 50, hands: [0.36, 0.52, 0.22], palms: 'flat', elbows: 'out', time: 0.35 },
    { ...crouched, ...onHands, time: 0.35 },
    { ...plank, time: 0.45 },
    { ...flat, time: 0.4, hold: 0.1 },
    { ...plank, time: 0.4 },
    { ...crouched, hips: [-0.13, 0.455], time: 0.4 },
    { hips: [-0.2, 0.7], lean: 54, hands: [0.32, 0.46, 0.22], palms: 'flat', elbows: 'out', time: 0.3 },
    { hips: [-0.08, 0.87], lean: 16, hands: [0.48, 1.1, 0.22], heels: 8, time: 0.3 },
    {
      ...standing,
      ...{ hips: [0.02, 1.18], feet: [0.08, 0.2, 0.11], heels: 32 },
      hands: overhead,
      fingers: 'up',
      time: 0.35,
    },
  ],
}

/** The bar is on the front of the shoulders, under high elbows. */
const rack = (x: number, y: number): Pose => ({ hands: [x, y, 0.22], elbows: 'front out', thumbs: 'in' })

/**
 * Start of the clean, the clean and jerk and the snatch. The hand height of 0.225 is the lowest
 * point of the bar in all three. The snatch replaces hips, lean and hands, for a wider grip of
 * 0.44 instead of 0.27.
 */
const fromFloor: Pose = {
  hips: [-0.3, 0.58],
  lean: 54,
  feet: [0.08, 0, 0.15],
  heels: 0,
  hands: [0.07, 0.225, 0.27],
  elbows: 'back',
  thumbs: 'in',
}
/**
 * Full stretch of the pull, with raised heels and shoulders. The lifts set heels and shrug back to
 * 0 in a later pose, so a new lift that uses this one should do the same.
 */
const atHips: Pose = {
  hips: [0, 0.96],
  lean: -4,
  heels: 18,
  shrug: 0.05,
  hands: [0.12, 0.9, 0.27],
  elbows: 'out',
}

/**
 * The clean and jerk takes poses 0 to 3 and pose 5 from this list by position. Adding, removing or
 * moving a pose here changes that exercise as well, and may also call for a new still value in
 * both.
 */
const clean: Exercise = {
  view: 50,
  loop: 'round',
  still: 3,
  equipment: [barbell()],
  poses: [
    { ...fromFloor, time: 0.9, hold: 0.2 },
    { hips: [-0.17, 0.85], lean: 34, hands: [0.16, 0.63, 0.27], time: 0.6 },
    { ...atHips, time: 0.3 },
    { hips: [-0.13, 0.74], lean: 12, heels: 0, shrug: 0, ...rack(0.13, 1.21), time: 0.35 },
    { hips: [-0.03, 0.925], lean: 0, ...rack(0.12, 1.41), time: 0.5, hold: 0.4 },
    { hips: [-0.16, 0.85], lean: 32, hands: [0.17, 0.66, 0.27], elbows: 'back out', time: 0.8 },
  ],
}

/** A kettlebell hangs from the hand below the chest, and rests on the forearm above it. */
const swungBell: Equipment = (body) =>
  kettlebell({ hand: 'right hand', rests: spotOf(body, 'right hand')[1] > 1.28 })(body)

/**
 * Shared start of both kettlebell lifts, with its own time included. The negative out value takes
 * the right hand inwards, between the legs, while the left arm swings out behind.
 */
const swungBack: Pose = {
  hips: [-0.26, 0.74],
  lean: 56,
  feet: [0.08, 0, 0.26],
  toes: 22,
  left: { hands: { raise: 35, out: 110, reach: 0.95 }, elbows: 'back' },
  right: { hands: { raise: 30, out: -22 }, elbows: 'back', thumbs: 'in' },
  time: 0.6,
}
/**
 * Final position of both kettlebell lifts. Spreading is shallow: an exercise that gives its own
 * right replaces the whole arm, so elbows and thumbs have to be repeated there. Hand heights also
 * decide how the bell is drawn. At 1.02 and 1.22 it hangs, at 1.33 and 2.035 it rests on the
 * forearm, since swungBell changes over at 1.28.
 */
const bellPressed: Pose = {
  hips: [-0.03, 0.905],
  lean: 0,
  left: { hands: { raise: 14, out: 88, reach: 0.97 }, elbows: 'back' },
  right: { hands: [0, 2.035, 0.19], elbows: 'out', thumbs: 'in' },
}

/** Two ropes from an anchor on the floor to the hands. The waves follow the hands. */
const battleRopes: Equipment = ({ arms }) =>
  arms.flatMap(({ grip }, i): Shape[] => {
    // The first arm gets 0.06 and the second -0.06, so the ropes end side by side, 0.12 apart, and
    // do not meet in one point.
    const end: Vec = [2.6, 0.04, i ? -0.06 : 0.06]
    // Runs from the hand at t = 0 to the anchor at t = 1. At the hand the wave is zero and the
    // hang gives back the grip height; at the anchor both vanish and 0.04 remains. The rope is
    // thus fixed at both ends, whatever the wave does.
    const point = (t: number): Vec => {
      // The phase comes from the height of the hand, not from a clock. From 0.8 to 1.22 it shifts
      // by 0.42 * 9 = 3.78 radians, a little over half a wave, so the ropes ripple as the hands
      // change places. The sine over t keeps the ends still, and the last factor weakens the wave
      // towards the anchor. Halfway along, it reaches at most 0.2 * 0.75 = 0.15.
      const wave = Math.sin(t * 15 - (grip[1] - 0.95) * 9) * 0.2 * Math.sin(Math.PI * t) * (1 - t * 0.5)
      // The square makes the rope fall steeply near the hand and run flat near the floor. With the
      // hand at 1.22, the middle hangs 0.25 * 1.18 = 0.295 above the anchor height. Further out
      // the wave can exceed this, which is why the height is limited to 0.03.
      const hang = (1 - t) ** 2 * (grip[1] - 0.04)
      return [
        grip[0] + (end[0] - grip[0]) * t,
        Math.max(0.03, 0.04 + hang + wave),
        grip[2] + (end[2] - grip[2]) * t,
      ]
    }
    // Each rod starts at the point where the one before it ends, so 26 straight pieces look like
    // one unbroken curve. More pieces make it smoother but add shapes for both ropes.
    return Array.from({ length: 26 }, (_, n) => ({
      rod: [point(n / 26), point((n + 1) / 26)] as const,
      radius: 0.02,
      colour: 'dark' as const,
    }))
  })

/**
 * Centre of the small circles the hands make. Both skip, which places the hands, and skippingRope,
 * which reads the angle back, depend on it, so it has to stay one shared value.
 */
const turn: Vec = [0.12, 0.98, 0]
/** A rope that turns around the figure. The small circles of the hands tell where it is. */
const skippingRope: Equipment = ({ arms }) => {
  // The order of the arms is right, then left. The angle is taken from the right hand alone, which
  // works because skip gives both hands the same forward and upward position.
  const [right, left] = [arms[0].grip, arms[1].grip]
  // The direction from the centre to the hand is the direction of the rope. A hand 0.04 above
  // gives 90 degrees, rope overhead; 0.04 in front gives 0; 0.04 below gives -90, rope under the
  // feet.
  const angle = Math.atan2(right[1] - turn[1], right[0] - turn[0])
  // The distance from the hands is 0 at both ends and 1.01 in the middle. The power below 1 makes
  // the loop fuller: a quarter of the way along it is about 0.83, where a plain sine gives 0.71.
  // At the lowest point the hand is at 0.94, so the middle would be at -0.07; the limit of 0.01
  // lays it along the floor instead.
  const point = (t: number): Vec => {
    const far = 1.01 * Math.sin(Math.PI * t) ** 0.55
    return [
      right[0] + Math.cos(angle) * far,
      Math.max(0.01, right[1] + Math.sin(angle) * far),
      right[2] + (left[2] - right[2]) * t,
    ]
  }
  // The radius of 0.009 is just under the lowest allowed height of 0.01, so the rope does not sink
  // into the floor.
  return Array.from({ length: 32 }, (_, n) => ({
    rod: [point(n / 32), point((n + 1) / 32)] as const,
    radius: 0.009,
    colour: 'band' as const,
  }))
}
/**
 * Takes the hand offset from the turning centre. The offset should not be zero in both directions,
 * as the rope then has no direction to follow. The extra values are spread last and can replace
 * any default, including the time.
 */
const skip = (x: number, y: number, more: Pose): Pose => ({
  hands: [turn[0] + x, turn[1] + y, 0.36],
  elbows: 'back',
  thumbs: 'out',
  time: 0.17,
  ...more,
})
/**
 * One turn of the rope in four quarters: overhead, in front, under the feet, behind. The feet are
 * highest, at 0.1, in the third pose, exactly when the rope passes below. The order must stay, or
 * the rope goes through the legs. One turn takes 4 * 0.17 = 0.68, and the exercise lists it four
 * times.
 */
const skips = [
  skip(0, 0.04, { hips: [-0.02, 0.915], feet: [0.08, 0, 0.08], heels: 14 }),
  skip(0.04, 0, { hips: [-0.02, 0.94], heels: 26 }),
  skip(0, -0.04, { hips: [-0.02, 1.04], feet: [0.08, 0.1, 0.08], heels: 16 }),
  skip(-0.04, 0, { hips: [-0.02, 0.97], feet: [0.08, 0.03, 0.08], heels: 20 }),
]

/** The ball leaves the hands at the top, flies against the wall and returns. */
const thrownBall: Equipment = (body) => {
  // The hands are the sole input, so the ball flies out and comes back as they rise and sink
  // again.
  const [x, y, z] = spotOf(body, 'hands')
  // Zero until the hands pass 1.82, so the ball stays in them for the squat and most of the rise.
  // At the top the hands are at 2.04, flight is 0.22, and the ball is at 0.22 + 0.374 = 0.594
  // forward and 2.48 up. With its radius of 0.14 it reaches 0.734, just short of the wall at 0.75.
  // A change to the top hand position, the factors or the wall upsets this contact.
  const flight = Math.max(0, y - 1.82)
  return ball({ at: [x + flight * 1.7, y + flight * 2, z], radius: 0.14 })(body)
}

/**
 * Bottom position for the thruster and the wall ball. The wall ball lowers the lean to 20 after
 * the spread.
 */
const squat: Pose = { hips: [-0.24, 0.48], lean: 26, feet: [0.08, 0, 0.18], toes: 16, heels: 0 }

/**
 * Some entries depend on details that are easy to break. The battle ropes repeat a pair of poses
 * three times with the hand heights swapped, and that swap drives the waves. The rowing seat takes
 * its forward position from the hips but keeps a fixed height and level axes, so it slides without
 * tilting. In the clean and jerk, four poses come from clean, then the dip, drive, split and
 * recovery follow, and still: 6 matches the split.
 */
export const wholeBody: Record<number, Exercise> = {
  1353: burpee, // Burpee
  1354: {
    view: 40,
    equipment: [dumbbells()],
    poses: [
      { ...squat, hands: { on: 'chest', at: [0.13, 0.1, 0.2] }, elbows: 'down front', thumbs: 'back' },
      { ...standing, feet: [0.08, 0, 0.18], hands: { on: 'chest', at: [0.13, 0.12, 0.2] }, time: 0.7 },
      { hands: { raise: 174, out: 60, reach: 0.98 }, elbows: 'out', time: 0.5 },
    ],
  }, // Dumbbell Thruster
  1355: bothSides({
    view: 60,
    loop: 'round',
    equipment: [dumbbells({ size: 1.25 })],
    poses: [
      {
        hips: [0, 0.905],
        hands: { raise: 9, out: 90, reach: 0.98 },
        thumbs: 'front',
        right: { feet: [0.34, 0, 0.09], heels: -8 },
        left: { feet: [-0.16, 0, 0.09], heels: 32 },
        time: 0.5,
      },
      {
        hips: [0, 0.925],
        right: { feet: [0.08, 0, 0.09], heels: 0 },
        left: { feet: [0.06, 0.1, 0.09], heels: 22 },
        time: 0.5,
      },
    ],
  }), // Farmer's Carry
  1356: {
    view: 50,
    still: 3,
    equipment: [swungBell],
    poses: [
      swungBack,
      { ...bellPressed, right: { hands: [0.4, 1.02, 0.2], elbows: 'out', thumbs: 'in' }, time: 0.5 },
      {
        ...bellPressed,
        right: { hands: [0.23, 1.33, 0.21], elbows: 'down', thumbs: 'up in' },
        time: 0.8,
        hold: 0.35,
      },
      { ...bellPressed, time: 0.8 },
    ],
  }, // Kettlebell Clean and Press
  1357: clean, // Power Clean
  1358: {
    view: 60,
    equipment: [swungBell],
    poses: [
      swungBack,
      {
        hips: [-0.01, 0.92],
        lean: 0,
        left: { hands: { raise: 20, out: 95, reach: 0.95 }, elbows: 'back' },
        right: { hands: [0.42, 1.22, 0.12], elbows: 'out', thumbs: 'in' },
        time: 0.5,
      },
      { ...bellPressed, time: 0.45, hold: 0.5 },
    ],
  }, // Kettlebell Snatch
  1359: {
    view: 60,
    above: 14,
    still: 3,
    equipment: [mat(), (body) => kettlebell({ hand: 'right hand', rests: true })(body)],
    poses: [
      {
        hips: [0, 0.125],
        lean: -90,
        right: { feet: [0.42, 0, 0.16], hands: [-0.46, 0.76, 0.19], thumbs: 'up', elbows: 'out' },
        left: {
          feet: [0.83, 0.1, 0.25],
          ankles: 95,
          hands: [-0.25, 0.027, 0.66],
          palms: 'flat',
          fingers: [0.4, 0, 1],
          elbows: [0, 1, 0],
        },
        head: 0,
      },
      {
        hips: [0, 0.13],
        lean: -42,
        right: { feet: [0.42, 0, 0.16], hands: [-0.3, 1.135, 0.19], thumbs: 'up', elbows: 'out' },
        left: {
          feet: [0.83, 0.1, 0.25],
          ankles: 95,
          hands: [-0.32, 0.027, 0.5],
          palms: 'flat',
          fingers: [0, 0, 1],
          elbows: [-1, 0.4, 0.3],
        },
        time: 0.8,
      },
      {
        hips: [0.02, 0.25],
        lean: -40,
        right: { feet: [0.42, 0, 0.16], hands: [-0.28, 1.26, 0.19], thumbs: 'up', elbows: 'out' },
        left: {
          feet: [0.7, 0.14, 0.2],
          ankles: 95,
          hands: { raise: 55, out: 161, reach: 0.86 },
          palms: 'flat',
          fingers: [-0.3, 0, 1],
          elbows: 'back',
        },
        time: 0.7,
      },
      {
        hips: [0, 0.5],
        lean: 0,
        right: { feet: [0.42, 0, 0.14], hands: [0, 1.625, 0.19], thumbs: 'up', elbows: 'out' },
        left: {
          feet: [-0.42, 0.1, 0.12],
          ankles: 140,
          knees: 'front down',
          hands: { raise: 24, out: 90, reach: 0.9 },
          palms: 'fist',
          elbows: 'back',
        },
        time: 0.8,
      },
      {
        hips: [0.14, 0.74],
        lean: 8,
        right: { feet: [0.42, 0, 0.13], hands: [0.2, 1.865, 0.19], thumbs: 'up', elbows: 'out' },
        left: {
          feet: [-0.05, 0.14, 0.12],
          heels: 40,
          hands: { raise: 24, out: 90, reach: 0.9 },
          palms: 'fist',
          elbows: 'back',
        },
        time: 0.5,
      },
      {
        hips: [0.3, 0.92],
        lean: 0,
        right: { feet: [0.42, 0, 0.12], hands: [0.3, 2.045, 0.19], thumbs: 'up', elbows: 'out' },
        left: {
          feet: [0.4, 0, 0.12],
          hands: { raise: 18, out: 90, reach: 0.92 },
          palms: 'fist',
          elbows: 'back',
        },
        time: 0.8,
      },
    ],
  }, // Turkish Get-Up
  1360: {
    view: 55,
    loop: 'round',
    equipment: [battleRopes],
    poses: [0, 1, 2].flatMap(() => [
      {
        hips: [-0.14, 0.8],
        lean: 20,
        feet: [0.08, 0, 0.2],
        elbows: 'down',
        thumbs: 'up',
        right: { hands: [0.38, 1.22, 0.2] },
        left: { hands: [0.4, 0.8, 0.2] },
        time: 0.28,
      } as Pose,
      { right: { hands: [0.4, 0.8, 0.2] }, left: { hands: [0.38, 1.22, 0.2] }, time: 0.28 } as Pose,
    ]),
  }, // Battle Ropes
  1361: {
    view: 65,
    equipment: [ball({ at: 'hands', radius: 0.14 })],
    poses: [
      {
        hips: [0, 1.0],
        heels: 30,
        hands: [0.04, 2.05, 0.14],
        palms: 'flat',
        fingers: 'up',
        elbows: 'out',
        thumbs: 'back',
        hold: 0.2,
      },
      {
        hips: [-0.1, 0.84],
        lean: 30,
        heels: 0,
        hands: [0.56, 1.1, 0.14],
        fingers: 'front',
        thumbs: 'up',
        time: 0.35,
      },
      {
        hips: [-0.3, 0.6],
        lean: 78,
        feet: [0.08, 0, 0.2],
        hands: [0.36, 0.17, 0.14],
        fingers: 'down front',
        thumbs: 'front up',
        time: 0.3,
      },
    ],
  }, // Medicine Ball Slam
  1362: {
    view: 104,
    equipment: [thrownBall, wall({ at: 0.75, high: 2.9 })],
    poses: [
      {
        ...squat,
        lean: 20,
        hands: { on: 'chest', at: [0.26, 0.06, 0.13] },
        palms: 'flat',
        fingers: 'up',
        elbows: 'down out',
        thumbs: 'back',
      },
      { ...standing, feet: [0.08, 0, 0.18], hands: { on: 'chest', at: [0.26, 0.16, 0.13] }, time: 0.6 },
      { heels: 24, hips: [0, 0.99], hands: [0.22, 2.04, 0.15], time: 0.4 },
    ],
  }, // Wall Ball
  3046: bothSides({
    view: 60,
    loop: 'round',
    poses: [
      {
        hips: [-0.38, 0.49],
        lean: 82,
        ...palmsDown,
        elbows: 'down',
        right: { hands: [0.24, 0.015, 0.19], feet: [-0.86, 0, 0.1], heels: 62 },
        left: { hands: [0, 0.015, 0.19], feet: [-0.62, 0, 0.1], heels: 62 },
        time: 0.6,
      },
      {
        right: { hands: [0.12, 0.015, 0.19], feet: [-0.74, 0.07, 0.1], heels: 62 },
        left: { hands: [0.12, 0.1, 0.19], feet: [-0.74, 0, 0.1], heels: 62 },
        time: 0.6,
      },
    ],
  }), // Bear Crawl
  3047: {
    view: 85,
    equipment: [
      rails({ from: [-0.75, 0.27], to: [1.1, 0.3], apart: 0.06 }),
      block({ at: [-0.72, 0], size: [0.06, 0.27, 0.4], colour: 'frame' }),
      block({ at: [1.18, 0], size: [0.36, 0.62, 0.2], colour: 'dark' }),
      block({ at: [0.92, 0], size: [0.05, 0.3, 0.4], from: 0.2, colour: 'frame', tilt: -35 }),
      cable({ from: [1.05, 0.6, 0], long: 0.46, column: false }),
      (body) => [
        {
          box: { ...body.hips, o: [body.hips.o[0], 0.335, 0], x: [1, 0, 0], y: [0, 1, 0], z: [0, 0, 1] },
          size: [0.32, 0.06, 0.3],
          colour: 'pad',
        },
      ],
    ],
    poses: [
      {
        hips: [0.34, 0.47],
        lean: 22,
        feet: [0.86, 0.3, 0.11],
        heels: -30,
        hands: [0.9, 0.64, 0.16],
        elbows: 'out down',
        thumbs: 'in',
      },
      { hips: [-0.02, 0.47], lean: 16, hands: [0.56, 0.66, 0.16], time: 0.7 },
      { hips: [-0.05, 0.47], lean: -20, hands: [0.08, 0.72, 0.16], elbows: 'back', time: 0.5 },
    ],
  }, // Rowing Machine
  3048: {
    view: 10,
    poses: [
      {
        ...standing,
        feet: [0.06, 0, 0.07],
        hands: atSides,
        palms: 'flat',
        fingers: 'down',
        thumbs: 'front',
        hold: 0.05,
      },
      {
        hips: [-0.03, 1],
        feet: [0.06, 0.08, 0.24],
        heels: 20,
        hands: { raise: 95, out: 90, reach: 0.97 },
        fingers: 'out',
        time: 0.28,
      },
      {
        hips: [-0.03, 0.86],
        feet: [0.06, 0, 0.42],
        heels: 6,
        hands: { raise: 164, out: 90, reach: 0.97 },
        fingers: 'up',
        time: 0.28,
        hold: 0.05,
      },
    ],
  }, // Jumping Jacks
  3049: {
    view: 30,
    loop: 'round',
    still: 1,
    equipment: [skippingRope],
    poses: [...skips, ...skips, ...skips, ...skips],
  }, // Jump Rope
  3051: {
    view: 70,
    loop: 'round',
    still: 5,
    equipment: [dumbbells()],
    poses: [
      { ...plank, hands: [0.42, 0.075, 0.24], thumbs: 'up', elbows: 'down out', time: 0.5 },
      { ...inLine(0.24, { toes: -0.88 }), time: 0.5, hold: 0.1 },
      { ...plank, time: 0.45 },
      { ...crouched, feet: [0.08, 0, 0.3], heels: 0, time: 0.45 },
      {
        hips: [-0.28, 0.72],
        lean: 58,
        hands: { raise: 32, out: -6, reach: 0.97 },
        elbows: 'back',
        time: 0.4,
      },
      {
        hips: [-0.03, 0.9],
        lean: 0,
        hands: { raise: 172, out: 30, reach: 0.98 },
        elbows: 'out',
        thumbs: 'back',
        time: 0.8,
        hold: 0.35,
      },
      {
        ...crouched,
        feet: [0.08, 0, 0.3],
        heels: 0,
        hands: [0.42, 0.075, 0.24],
        thumbs: 'up',
        elbows: 'down out',
        time: 0.8,
      },
    ],
  }, // Devil Press
  3052: {
    ...clean,
    still: 6,
    poses: [
      ...clean.poses.slice(0, 4),
      { hips: [-0.05, 0.86], lean: 0, ...rack(0.12, 1.34), time: 0.4, hold: 0.1 },
      { hips: [-0.03, 0.925], hands: [0.19, 1.66, 0.25], time: 0.2 },
      {
        hips: [0, 0.78],
        hands: [0, 1.895, 0.27],
        elbows: 'out',
        right: { feet: [0.42, 0, 0.14] },
        left: { feet: [-0.42, 0, 0.14], heels: 38 },
        time: 0.25,
        hold: 0.25,
      },
      { hips: [-0.03, 0.925], feet: [0.08, 0, 0.15], heels: 0, hands: [0, 2.04, 0.27], time: 0.5, hold: 0.3 },
      { hands: [0.2, 1.62, 0.25], time: 0.4 },
      { ...rack(0.14, 1.39), time: 0.3 },
      { ...clean.poses[5]!, time: 0.6 },
    ],
  }, // Clean and Jerk
  3053: {
    view: 40,
    loop: 'round',
    still: 4,
    equipment: [barbell()],
    poses: [
      { ...fromFloor, hips: [-0.3, 0.56], lean: 60, hands: [0.07, 0.225, 0.44], time: 0.9, hold: 0.2 },
      { hips: [-0.2, 0.8], lean: 44, hands: [0.17, 0.57, 0.44], time: 0.6 },
      { ...atHips, hands: [0.12, 0.95, 0.44], time: 0.3 },
      { hips: [-0.08, 0.8], lean: 4, heels: 6, hands: [0.2, 1.28, 0.44], elbows: 'up out back', time: 0.25 },
      {
        hips: [-0.2, 0.46],
        lean: 22,
        heels: 0,
        shrug: 0,
        feet: [0.08, 0, 0.2],
        toes: 20,
        hands: [0, 1.48, 0.44],
        elbows: 'out back',
        time: 0.3,
        hold: 0.15,
      },
      { hips: [-0.03, 0.92], lean: 0, hands: [-0.02, 1.98, 0.44], time: 0.7, hold: 0.4 },
      { hips: [-0.12, 0.88], lean: 26, hands: [0.17, 0.74, 0.44], time: 0.7 },
      { hips: [-0.24, 0.7], lean: 50, hands: [0.17, 0.44, 0.44], time: 0.4 },
    ],
  }, // Barbell Snatch
}
