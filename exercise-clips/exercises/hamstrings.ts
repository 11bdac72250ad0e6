/*
 * Describes hamstring exercises, from leg curls on a ball or sliders to deadlifts, as poses with
 * their equipment. Equipment may be a function of the body, which lets the big ball take its place
 * from the ankle as the legs move. That function is used in bridgeCurl above the point where it is
 * written; this works because function declarations are hoisted, whereas a const arrow function
 * there would throw when the module loads. Sliding Leg Curl starts from the first pose of the ball
 * version, so a change to that pose affects both.
 */
import { ball, band, barbell, block, cable, mat, plate, post, roller, spotOf, trapBar } from '../equipment.ts'
import type { Equipment, Exercise } from '../figure/pose.ts'
import { barOnBack } from './shared.ts'

/** On the back with the hips in the air, so that the feet pull towards the body. */
const bridgeCurl: Exercise = {
  view: 78,
  above: 10,
  equipment: [mat({ at: -0.4 }), rollingBall],
  poses: [
    {
      shoulders: [-0.6, 0.13],
      lean: -112,
      feet: [0.57, 0.625, 0.1],
      ankles: 92,
      hands: [-0.42, 0.027, 0.5],
      palms: 'flat',
      fingers: [0.7, 0, 0.7],
      elbows: 'out',
      head: 24,
    },
    { lean: -130, feet: [0.2, 0.64, 0.1], ankles: 112, head: 42, hold: 0.5 },
  ],
}

/** A big ball under the heels. Its middle rolls half as far as they move. */
function rollingBall(body: Parameters<Equipment>[0]) {
  // A ball that rolls without slipping moves its centre half as far as whatever rides on top,
  // hence x / 2. The 0.23 only shifts the ball along the floor: an ankle at 0.5 puts the centre at
  // 0.48, and one at 0.1 puts it at 0.28, so 0.4 of foot travel gives 0.2 of ball travel. The
  // height equals the radius, 0.28, so the ball rests on the floor; change both together. Only the
  // right ankle is read, which is enough while both feet share one position, as they do in
  // bridgeCurl. An exercise that moves the legs separately would need another rule.
  const [x] = spotOf(body, 'right ankle')
  return ball({ at: [x / 2 + 0.23, 0.28, 0], radius: 0.28 })(body)
}

/**
 * Heights tie the lifter to the load. In Sumo Deadlift the plates have radius 0.225 and the hands
 * start at y 0.225, so the bar begins on the floor; a new plate size needs a new hand height. The
 * middle pose of that lift bends the path of the bar, with x going 0.07, 0.12, 0.10, which two
 * poses could not give. Sliding Leg Curl runs the other way from the ball curl, from heels pulled
 * in at 0.16 out to 0.62, and writes ankles: undefined to drop the 92 it would otherwise take from
 * bridgeCurl. Its discs are attached to the feet and travel with them. In Nordic Hamstring Curl
 * the feet stay put at x -0.41, beside the roller at -0.4, while the hips go forward and down.
 */
export const hamstrings: Record<number, Exercise> = {
  68: {
    view: 118,
    equipment: [barbell()],
    poses: [
      { hands: [0.12, 0.77, 0.27], elbows: 'back', thumbs: 'in' },
      { hips: [-0.14, 0.915], lean: 45, hands: [0.17, 0.622, 0.27] },
      { hips: [-0.21, 0.895], lean: 84, hands: [0.19, 0.32, 0.27], head: -15 },
    ],
  }, // Stiff-Legged Deadlift
  69: {
    view: 128,
    above: 12,
    equipment: [barbell({ plates: 0.18 })],
    poses: [
      {
        ...barOnBack,
        feet: [0.08, 0, 0.14],
      },
      { hips: [-0.25, 0.86], lean: 74 },
    ],
  }, // Barbell Good Morning
  70: bridgeCurl, // Stability Ball Leg Curl
  71: {
    ...bridgeCurl,
    equipment: [
      mat({ at: -0.5, long: 1.2 }),
      plate({ at: 'right foot', facing: [0, 1, 0], radius: 0.09 }),
      plate({ at: 'left foot', facing: [0, 1, 0], radius: 0.09 }),
    ],
    poses: [
      { ...bridgeCurl.poses[0], lean: -118, feet: [0.16, 0.03, 0.1], ankles: undefined },
      { shoulders: [-0.6, 0.13], lean: -99, feet: [0.62, 0.03, 0.1], time: 1.4 },
    ],
  }, // Sliding Leg Curl
  72: {
    view: 80,
    equipment: [
      mat({ at: 0.3 }),
      roller({ at: [-0.4, 0.19, 0], long: 0.6, radius: 0.06 }),
      post({ at: [-0.4, 0.36], high: 0.25 }),
      post({ at: [-0.4, -0.36], high: 0.25 }),
    ],
    poses: [
      {
        hips: [0, 0.49],
        lean: 0,
        feet: [-0.41, 0.09, 0.1],
        ankles: 150,
        knees: 'front down',
        hands: { raise: 25, out: 30, bend: 110 },
        palms: 'flat',
        fingers: 'up',
        thumbs: 'in',
        elbows: 'down back',
      },
      { hips: [0.28, 0.38], lean: 42, time: 1.2 },
      {
        hips: [0.4, 0.19],
        lean: 72,
        hands: [0.92, 0.027, 0.26],
        fingers: [1, 0, 0],
        elbows: 'out back',
        time: 0.8,
      },
    ],
  }, // Nordic Hamstring Curl
  73: {
    view: 80,
    equipment: [
      roller({ at: [0.13, 0.77, 0], long: 0.5, radius: 0.13 }),
      roller({ at: [-0.36, 1.08, 0], long: 0.5, radius: 0.05 }),
      roller({ at: [-0.36, 0.87, 0], long: 0.5, radius: 0.05 }),
      post({ at: [0.12, 0], high: 0.75 }),
      post({ at: [-0.55, 0], high: 1.2 }),
      block({ at: [-0.2, 0], size: [0.9, 0.06, 0.5], colour: 'frame' }),
      block({ at: [-0.49, 0], size: [0.04, 0.3, 0.4], from: 0.82, colour: 'frame' }),
    ],
    poses: [
      {
        hips: [0.43, 1.02],
        lean: 90,
        feet: [-0.41, 0.98, 0.1],
        ankles: 95,
        knees: 'front',
        hands: { on: 'chest', at: [0.14, -0.08, -0.06] },
        palms: 'flat',
        fingers: 'in up',
        elbows: 'out down',
        thumbs: 'up',
        head: 0,
      },
      { hips: [0.31, 1.29], lean: 46 },
      { hips: [0.06, 1.41], lean: 6 },
    ],
  }, // Glute-Ham Raise
  74: {
    works: 'right',
    view: 100,
    equipment: [cable({ from: [0.56, 0.1, 0.22], to: 'right ankle', handle: 'strap' })],
    poses: [
      {
        hips: [-0.06, 0.925],
        lean: 10,
        hands: [0.59, 1.15, 0.05],
        elbows: 'down out',
        thumbs: 'up',
        right: { feet: { raise: 12, bend: 26 }, ankles: 95 },
      },
      { right: { feet: { raise: 2, bend: 84 }, ankles: 95 }, hold: 0.5 },
    ],
  }, // Cable Leg Curl
  75: {
    view: 78,
    above: 14,
    equipment: [
      mat({ at: 0 }),
      band([-1.7, 0.12, 0], 'right ankle'),
      band([-1.7, 0.12, 0], 'left ankle'),
      block({ at: [-1.74, 0], size: [0.08, 0.5, 0.5], colour: 'frame' }),
    ],
    poses: [
      {
        hips: [0, 0.12],
        lean: 90,
        feet: { raise: 0, bend: 6 },
        ankles: 140,
        hands: [0.72, 0.03, 0.1],
        palms: 'flat',
        fingers: [0.3, 0, -1],
        elbows: 'out',
        head: 0,
      },
      { feet: { raise: 0, bend: 100 }, ankles: 100, hold: 0.6 },
    ],
  }, // Band Leg Curl
  96: {
    view: 25,
    equipment: [barbell({ plates: 0.225 })],
    poses: [
      {
        hips: [-0.24, 0.52],
        lean: 44,
        feet: [0.06, 0, 0.42],
        toes: 35,
        knees: 'front out',
        hands: [0.07, 0.225, 0.16],
        elbows: 'back',
        thumbs: 'in',
      },
      { hips: [-0.16, 0.72], lean: 36, hands: [0.12, 0.47, 0.16] },
      { hips: [-0.02, 0.85], lean: 0, hands: [0.1, 0.71, 0.16] },
    ],
  }, // Sumo Deadlift
  97: {
    view: 40,
    equipment: [trapBar()],
    poses: [
      {
        hips: [-0.28, 0.54],
        lean: 44,
        feet: [0.08, 0, 0.12],
        hands: [0.06, 0.24, 0.3],
        elbows: 'back',
        thumbs: 'front',
      },
      { hips: [-0.18, 0.75], lean: 30, hands: [0.05, 0.52, 0.3] },
      { hips: [-0.03, 0.925], lean: 0, hands: [0.0, 0.79, 0.3] },
    ],
  }, // Trap Bar Deadlift
}
