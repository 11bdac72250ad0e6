/*
 * Describes squat clips as data: each exercise lists key poses, a camera view and, where needed,
 * equipment, and the table at the end files them under numeric ids. Several variants are built
 * with vary from backSquat, so a change to its poses reaches them too. Those calls run while the
 * module loads, which means backSquat, the arm settings and the equipment constants must stand
 * above the exercises that use them. Positions are [forward, up, sideways], with the floor at
 * height 0.
 */
import {
  barbell,
  barbellAt,
  block,
  footPlate,
  handles,
  lever,
  oneDumbbell,
  pad,
  plate,
  rails,
  smith,
  wall,
  weightBelt,
} from '../equipment.ts'
import { bothSides, type Equipment, type Exercise, type Limbs, vary } from '../figure/pose.ts'
import { add, middle, pointIn } from '../figure/vectors.ts'
import { barOnBack } from './shared.ts'

/** Both hands under the upper end of a dumbbell, which is held upright against the chest. */
export const goblet: Limbs = {
  hands: { on: 'chest', at: [0.19, -0.06, 0.045] },
  elbows: 'down',
  palms: 'flat',
  fingers: 'up front',
  thumbs: 'back up',
}

/**
 * Shared with other modules together with the goblet grip. The sumo squat does not use it, because
 * its dumbbell has its own drop and size.
 */
export const gobletDumbbell = oneDumbbell({ drop: 0.07 })

/** The arms reach forward, to keep the balance. */
const ahead: Limbs = { hands: { raise: 86, out: 4, room: true }, palms: 'flat', thumbs: 'in' }

/**
 * Base for the variants below. The second pose gives just hips and lean; the hips sink from 0.922
 * to 0.47 and move back by 0.22 while the trunk tips from 4 to 38.
 */
const backSquat: Exercise = {
  view: 40,
  equipment: [barbell()],
  poses: [
    { ...barOnBack, hips: [-0.04, 0.922], lean: 4, feet: [0.08, 0, 0.19], toes: 18 },
    { hips: [-0.26, 0.47], lean: 38 },
  ],
}

/**
 * The bar rests in front, so the trunk stays more upright at the bottom than in the back squat:
 * lean 17 instead of 38, with the hips at -0.17 instead of -0.26.
 */
const frontSquat = vary(backSquat, {
  view: 50,
  every: {
    hands: { on: 'chest', at: [0.135, 0.068, 0.36] },
    elbows: 'front',
    fingers: 'up up back',
    thumbs: 'in',
  },
  poses: [{ lean: 1 }, { hips: [-0.17, 0.45], lean: 17 }],
})

/** The figure leans against the bar, which can only go straight up and down. */
const smithSquat = vary(backSquat, {
  view: 60,
  equipment: [smith({ at: -0.07 })],
  every: { feet: [0.27, 0, 0.17] },
  poses: [
    { hips: [0, 0.9], lean: 1 },
    { hips: [-0.09, 0.47], lean: 12 },
  ],
})

/**
 * The spread brings in the whole goblet arm position, and feet and toes are added beside it for
 * both poses.
 */
const gobletSquat = vary(backSquat, {
  equipment: [gobletDumbbell],
  every: { ...goblet, feet: [0.08, 0, 0.22], toes: 25 },
  poses: [{ lean: 2 }, { hips: [-0.2, 0.42], lean: 24 }],
})

/**
 * Hips and hands both sink by 0.36 (0.83 to 0.47 and 0.67 to 0.31), so the dumbbell keeps its
 * distance below the hips. Change one height and the other has to follow.
 */
const sumoSquat: Exercise = {
  view: 20,
  equipment: [oneDumbbell({ drop: 0.1, size: 1.2 })],
  poses: [
    {
      hips: [-0.05, 0.83],
      lean: 5,
      feet: [0.06, 0, 0.42],
      toes: 45,
      hands: [0.07, 0.67, 0.045],
      palms: 'flat',
      elbows: 'back out',
      thumbs: 'front',
    },
    { hips: [-0.14, 0.47], lean: 16, hands: [0.07, 0.31, 0.045] },
  ],
}

/**
 * The empty equipment list takes the bar away, and the empty first pose keeps the standing
 * position of the back squat.
 */
const airSquat = vary(backSquat, {
  view: 60,
  equipment: [],
  every: ahead,
  poses: [{}, { lean: 35 }],
})

/**
 * Puts the bar in the crook of the elbows. It is worked out from the posed arms each time, so the
 * bar follows them through the movement without a path of its own.
 */
const zercherBar: Equipment = (body) => {
  // With its origin set to zero, the upper arm's frame turns the small offset into a direction,
  // which is then added to the elbow. Keeping the origin would count the arm's position twice.
  const [right, left] = body.arms.map((arm) =>
    add(arm.elbow, pointIn({ ...arm.upper, o: [0, 0, 0] }, [0.05, 0.09, 0])),
  )
  // The midpoint of both elbow points keeps the bar centred between the arms. barbellAt returns
  // another equipment function, hence the second call with the body.
  return barbellAt(middle(right!, left!))(body)
}

/**
 * The arms are set by angles, not by a fixed spot, and zercherBar then finds the bar from the
 * elbows. Changing bend or raise therefore moves the bar as well.
 */
const zercherSquat = vary(backSquat, {
  view: 50,
  equipment: [zercherBar],
  every: {
    hands: { raise: 34, out: 8, bend: 136 },
    elbows: 'down',
    thumbs: 'back up',
    feet: [0.08, 0, 0.22],
  },
  poses: [{ lean: 3 }, { hips: [-0.21, 0.46], lean: 26 }],
})

/**
 * The box is 0.4 high and the hips stop at 0.51, which leaves 0.11 for the body between the hip
 * point and the seat. A change of box height needs the same change in the hips.
 */
const boxSquat = vary(backSquat, {
  view: 72,
  equipment: [barbell(), block({ at: [-0.44, 0], size: [0.42, 0.4, 0.5] })],
  poses: [{}, { hips: [-0.34, 0.51], lean: 38, hold: 0.7 }],
})

/**
 * The feet stand at height 0.2, the height of the two blocks, and the hips are raised to match.
 * The hands are at 0.5 forward and 1.22 up, exactly on the crossbar of the lever frame, so these
 * numbers must move together.
 */
const beltSquat: Exercise = {
  view: 25,
  equipment: [
    weightBelt({ chain: 0.46 }),
    ...[-1, 1].map((s) => block({ at: [0.03, s * 0.36], size: [0.6, 0.2, 0.34], colour: 'dark' })),
    lever([0.5, 0, 0.6], [0.5, 1.22, 0.6], [0.5, 1.22, -0.6], [0.5, 0, -0.6]),
  ],
  poses: [
    {
      hips: [-0.05, 1.08],
      lean: 4,
      feet: [0.08, 0.2, 0.3],
      toes: 22,
      hands: [0.5, 1.22, 0.2],
      elbows: 'down',
      thumbs: 'in',
    },
    { hips: [-0.22, 0.7], lean: 16 },
  ],
}

/**
 * In the second pose the hips drop by 0.4 and shift 0.35 to one side, while the left leg alone
 * gets new foot values. bothSides receives this one-sided description.
 */
const cossackSquat: Exercise = bothSides({
  view: 8,
  poses: [
    {
      hips: [-0.05, 0.77],
      lean: 6,
      feet: [0.08, 0, 0.6],
      toes: 20,
      hands: { on: 'chest', at: [0.27, -0.08, 0.035] },
      elbows: 'down out',
      thumbs: 'up',
      time: 0.95,
    },
    {
      hips: [-0.2, 0.37, 0.35],
      lean: 26,
      left: { feet: [-0.03, 0.16, 0.66], toes: 88, heels: -68 },
      time: 0.95,
      hold: 0.15,
    },
  ],
})

/**
 * The left leg rises from 28 to 88 with a bend of just 4, so it stays almost straight while the
 * hips sink by 0.62. The sideways hip value is the same in both poses, which keeps the body over
 * the standing foot.
 */
const pistolSquat: Exercise = {
  works: 'right',
  view: 65,
  poses: [
    {
      ...ahead,
      hips: [-0.03, 0.92, -0.05],
      lean: 2,
      right: { feet: [0.08, 0, 0.04], toes: 5 },
      left: { feet: { raise: 28, bend: 4, room: true }, ankles: 95 },
    },
    {
      hips: [-0.2, 0.3, -0.05],
      lean: 40,
      left: { feet: { raise: 88, bend: 4, room: true }, ankles: 95 },
      time: 1.4,
    },
  ],
}

/**
 * The third pose is in the air: feet at 0.42, hips at 1.23. The value still: 2 matches its
 * position counted from zero, so keep it in step when poses are added or moved.
 */
const jumpSquat: Exercise = {
  view: 62,
  still: 2,
  poses: [
    {
      hips: [-0.24, 0.6],
      lean: 42,
      feet: [0.08, 0, 0.15],
      toes: 12,
      hands: { raise: 48, out: 166, bend: 12 },
      thumbs: 'front',
      hold: 0.3,
    },
    {
      hips: [0, 0.97],
      lean: 4,
      heels: 58,
      hands: { raise: 16, out: 85, bend: 12 },
      time: 0.55,
    },
    {
      hips: [0.02, 1.23],
      lean: 0,
      feet: [0.01, 0.42, 0.12],
      ankles: 140,
      hands: { raise: 100, out: 16, bend: 8 },
      time: 0.45,
      hold: 0.1,
    },
  ],
}

/** From the knees to the shoulders, the body stays in one line. */
const sissySquat: Exercise = {
  view: 78,
  equipment: [lever([0.28, 0, 0.34], [0.28, 2.1, 0.34])],
  poses: [
    {
      hips: [0, 0.97],
      lean: 0,
      feet: [0.08, 0, 0.1],
      heels: 38,
      head: 0,
      right: { hands: [0.28, 1.15, 0.34], thumbs: 'up', elbows: 'down out' },
      left: {
        hands: { on: 'chest', at: [0.13, -0.04, -0.1] },
        palms: 'flat',
        elbows: 'down out',
        thumbs: 'up',
      },
    },
    { hips: [0.095, 0.635], lean: -48, heels: 52, head: 12, time: 1.3 },
  ],
}

/**
 * A single pose, since nothing moves. The hips are 0.12 in front of the wall, which leaves room
 * for the back.
 */
const wallSit: Exercise = {
  view: 65,
  equipment: [wall({ at: -0.3 })],
  poses: [
    {
      hips: [-0.18, 0.5],
      lean: 0,
      feet: [0.38, 0, 0.14],
      hands: { raise: 4, out: 90, bend: 6 },
      palms: 'flat',
      thumbs: 'front',
    },
  ],
}

/** The pads slide with the figure along the rails. */
const hackSquat: Exercise = {
  view: 70,
  equipment: [
    pad({ on: 'chest', at: [-0.17, -0.22, 0], size: [0.07, 0.78, 0.34] }),
    pad({ on: 'chest', at: [0, 0.105, 0.135], size: [0.2, 0.06, 0.1] }),
    plate({ at: { on: 'chest', at: [-0.2, -0.2, 0.36] }, facing: [0, 0, 1] }),
    plate({ at: { on: 'chest', at: [-0.2, -0.2, -0.36] }, facing: [0, 0, 1] }),
    handles(),
    footPlate({ weights: false, wide: 0.7 }),
    rails({ from: [0.1, 0.12], to: [-0.95, 1.94], apart: 0.5 }),
    rails({ from: [-0.95, 0], to: [-0.95, 1.94], apart: 0.5 }),
  ],
  poses: [
    {
      hips: [-0.242, 0.965],
      lean: -30,
      feet: [0.42, 0.3, 0.17],
      toes: 10,
      heels: -30,
      head: 8,
      hands: { on: 'chest', at: [0.13, 0.1, 0.25] },
      elbows: 'down out',
      thumbs: 'front',
    },
    { hips: [-0.032, 0.601] },
  ],
}

/**
 * An id that is not listed gives undefined at run time. The pause squat is written in place, as it
 * changes just the view and adds a hold of 2 at the bottom.
 */
export const squats: Record<number, Exercise> = {
  13: backSquat, // Barbell Back Squat
  24: hackSquat, // Hack Squat
  25: gobletSquat, // Goblet Squat
  31: frontSquat, // Front Squat
  32: smithSquat, // Smith Machine Squat
  40: sumoSquat, // Dumbbell Sumo Squat
  41: airSquat, // Bodyweight Squat
  49: boxSquat, // Box Squat
  50: beltSquat, // Belt Squat
  51: zercherSquat, // Zercher Squat
  52: vary(backSquat, { view: 130, poses: [{}, { hold: 2 }] }), // Pause Squat
  53: cossackSquat, // Cossack Squat
  54: pistolSquat, // Pistol Squat
  55: jumpSquat, // Jump Squat
  56: sissySquat, // Sissy Squat
  57: wallSit, // Wall Sit
}
