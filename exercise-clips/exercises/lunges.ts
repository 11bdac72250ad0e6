/*
 * Describes lunges, split squats and step-ups as poses of hips, trunk and feet, with weights and
 * blocks around them. Stepping exercises have a middle pose with the foot in the air, so that it
 * does not slide along the floor. The walking lunge stays in place, and a floor computed from the
 * position of the feet moves under it. Smith machine and bodyweight versions reuse the same poses
 * with other equipment and arms.
 */
import { barbell, block, dumbbells, smith } from '../equipment.ts'
import { bothSides, type Equipment, type Exercise, type Limbs, vary } from '../figure/pose.ts'
import { room, type Vec } from '../figure/vectors.ts'
import { barOnBack, handsTogether } from './shared.ts'
import { goblet, gobletDumbbell } from './squats.ts'

/** The arms hang at the sides, also when the trunk leans. */
const hanging: Limbs = { hands: { raise: 3, out: 90, room: true }, thumbs: 'front' }

/**
 * The rear foot is turned over, with heels at 165, and its ball is 0.1 above the block's top of
 * 0.38. The dumbbells must stay first in the equipment, because the Smith machine version cuts
 * them off by position.
 */
const bulgarianSquat: Exercise = {
  view: 70,
  equipment: [dumbbells(), block({ at: [-0.72, 0], size: [0.3, 0.38, 0.5], colour: 'pad' })],
  poses: [
    { hips: [-0.05, 0.86], lean: 8, feet: [0.33, 0, 0.1], left: { feet: [-0.75, 0.48, 0.1], heels: 165 } },
    { hips: [-0.1, 0.43], lean: 14, hands: { raise: 2, out: 90, room: true } },
  ],
}

/** Both feet stay where they are. */
const splitSquat: Exercise = {
  view: 80,
  equipment: [dumbbells()],
  poses: [
    {
      ...hanging,
      hips: [-0.08, 0.81],
      lean: 2,
      right: { feet: [0.4, 0, 0.1] },
      left: { feet: [-0.5, 0, 0.1], heels: 38 },
      toes: 3,
    },
    { hips: [-0.09, 0.5], lean: 4, left: { feet: [-0.5, 0, 0.1], heels: 62 } },
  ],
}

/** Lines on the floor that pass under the figure with the foot that stands, so that one sees it walk. */
const passingFloor: Equipment = ({ legs }) => {
  const [right, left] = legs.map(({ ball }) => ball) as [Vec, Vec]
  // The lower foot is the one that stands. When both are equally low the left one is taken, which
  // changes nothing as long as they are a whole number of lines apart.
  const standing = right[1] < left[1] ? right : left
  const apart = 0.45 // both feet are on the floor two lines apart
  // Where a line lies, brought into 0 to 0.45. JavaScript's % keeps a minus sign, hence the second
  // round. In the deep pose both feet agree: 0.4 gives 0.6 % 0.45 = 0.15, and -0.5 gives -0.3 +
  // 0.45 = 0.15.
  const first = (((standing[0] + 0.2) % apart) + apart) % apart
  // With `first` at 0.15 the four lines are at -0.75, -0.3, 0.15 and 0.6. When `first` wraps
  // round, one line leaves near 0.9 as another enters at -0.9.
  return [-2, -1, 0, 1].map((i) => {
    const x = first + i * apart
    // Full width at x = 0, about 0.5 at 0.6 and 0.018 at either end, where the lower limit keeps
    // it from reaching zero.
    const wide = 0.9 * Math.max(0.02, 1 - (x / 0.9) ** 2) // they come and go without a jump
    return { box: { ...room, o: [x, 0.002, 0] }, size: [0.05, 0.004, wide], colour: 'dark' }
  })
}

/** Step by step: the picture moves with the figure. */
const walkingLunge: Exercise = bothSides({
  view: 35,
  equipment: [dumbbells(), passingFloor],
  loop: 'round',
  still: 2,
  poses: [
    {
      ...hanging,
      hips: [-0.09, 0.5],
      lean: 4,
      toes: 3,
      right: { feet: [0.4, 0, 0.12] },
      left: { feet: [-0.5, 0, 0.12], heels: 62 },
      time: 1,
      hold: 0.15,
    },
    {
      hips: [0, 0.9],
      right: { feet: [0.04, 0, 0.11], heels: 0 },
      left: { feet: [0.12, 0.22, 0.11], heels: 15 },
      time: 1,
    },
  ],
})

/**
 * The right foot stays at 0.26 while the left one goes back to -0.64, 0.9 apart as in the split
 * squat.
 */
const reverseLunge: Exercise = {
  view: 135,
  equipment: [dumbbells()],
  poses: [
    { ...hanging, hips: [0.15, 0.92], lean: 1, toes: 3, feet: [0.26, 0, 0.11] },
    { hips: [0.08, 0.88], left: { feet: [-0.2, 0.08, 0.11], heels: 35 }, time: 0.6 },
    { hips: [-0.22, 0.5], lean: 9, left: { feet: [-0.64, 0, 0.11], heels: 62 }, time: 0.8 },
  ],
}

/**
 * The figure starts behind the middle, at x = -0.42, to leave room for the step. The left foot
 * stays at -0.3 and just lifts its heel.
 */
const forwardLunge: Exercise = {
  view: 55,
  equipment: [barbell()],
  poses: [
    { ...barOnBack, hips: [-0.42, 0.915], lean: 2, toes: 3, feet: [-0.3, 0, 0.11] },
    {
      hips: [-0.28, 0.88],
      left: { heels: 15 },
      right: { feet: [0.18, 0.12, 0.11], heels: -8 },
      time: 0.6,
    },
    {
      hips: [0.11, 0.5],
      lean: 6,
      left: { heels: 62 },
      right: { feet: [0.6, 0, 0.11], heels: 0 },
      time: 0.8,
    },
  ],
}

/**
 * The left foot rises to the full 0.42 at x = 0.06, still short of the box's edge at 0.21, and
 * then moves forward onto it.
 */
const stepUp: Exercise = {
  view: 68,
  still: 0,
  equipment: [dumbbells(), block({ at: [0.46, 0], size: [0.5, 0.42, 0.6] })],
  poses: [
    {
      ...hanging,
      hips: [0.02, 0.9],
      lean: 14,
      toes: 3,
      right: { feet: [0.42, 0.42, 0.11] },
      left: { feet: [0.02, 0, 0.11], heels: 12 },
    },
    { hips: [0.25, 1.17], lean: 12, left: { feet: [0.06, 0.42, 0.11], heels: 45 }, time: 0.8 },
    { hips: [0.3, 1.34], lean: 1, left: { feet: [0.42, 0.42, 0.11], heels: 0 }, time: 0.6 },
  ],
}

const lateralLunge: Exercise = {
  view: 12,
  equipment: [gobletDumbbell],
  poses: [
    { ...goblet, hips: [-0.04, 0.92], lean: 3, toes: 0, feet: [0.08, 0, 0.11] },
    { hips: [-0.06, 0.87, 0.15], right: { feet: [0.08, 0.08, 0.5] }, time: 0.6 },
    { hips: [-0.25, 0.5, 0.66], lean: 32, right: { feet: [0.08, 0, 0.88] }, time: 0.8 },
  ],
}

/**
 * The left foot's -0.34 counts outwards, so it ends behind the body and beyond the right foot,
 * which stands at 0.11.
 */
const curtsyLunge: Exercise = {
  view: 205,
  poses: [
    {
      hips: [0.02, 0.92],
      lean: 2,
      toes: 4,
      feet: [0.14, 0, 0.11],
      ...handsTogether,
    },
    { hips: [0, 0.87, 0.03], left: { feet: [-0.2, 0.06, 0], heels: 35 }, time: 0.6 },
    { hips: [-0.14, 0.5, 0.03], lean: 12, left: { feet: [-0.5, 0, -0.34], heels: 60 }, time: 0.8 },
  ],
}

const onWaist: Limbs = { hands: { on: 'hips', at: [0.03, 0.12, 0.16] }, elbows: 'out' }

/**
 * In the Smith machine reverse lunge the trunk leans further, from 0 to 18, as the hips go back.
 * That keeps the bar on the back close to its upright track.
 */
export const lunges: Record<number, Exercise> = {
  19: bulgarianSquat, // Dumbbell Bulgarian Split Squat
  20: walkingLunge, // Dumbbell Walking Lunge
  33: reverseLunge, // Dumbbell Reverse Lunge
  34: stepUp, // Dumbbell Step-Up
  58: splitSquat, // Dumbbell Split Squat
  59: vary(bulgarianSquat, {
    equipment: [smith({ at: -0.1 }), ...bulgarianSquat.equipment!.slice(1)],
    every: { ...barOnBack, lean: 8 },
    poses: [
      { hips: [-0.08, 0.86], feet: [0.33, 0, 0.1] },
      { hips: [-0.08, 0.43], hold: 0.6 },
    ],
  }), // Smith Machine Bulgarian Split Squat
  60: vary(reverseLunge, {
    view: 140,
    equipment: [smith({ at: -0.07 })],
    every: barOnBack,
    poses: [
      { hips: [0.01, 0.91], lean: 0 },
      { hips: [-0.03, 0.86], lean: 5 },
      { hips: [-0.15, 0.52], lean: 18 },
    ],
  }), // Smith Machine Reverse Lunge
  61: lateralLunge, // Dumbbell Lateral Lunge
  62: curtsyLunge, // Curtsy Lunge
  63: forwardLunge, // Barbell Lunge
  65: vary(walkingLunge, { equipment: [passingFloor], every: { left: onWaist, right: onWaist } }), // Bodyweight Walking Lunge
}
