import { barbell, cable, dumbbells, kettlebell } from '../equipment.ts'
import { type Exercise, vary } from '../figure/pose.ts'

const deadlift: Exercise = {
  view: 130,
  still: 0,
  equipment: [barbell({ plates: 0.225 })],
  poses: [
    { hips: [-0.33, 0.612], lean: 60, hands: [0.065, 0.225, 0.27], elbows: 'back', thumbs: 'in' },
    { hips: [-0.28, 0.84], lean: 55, hands: [0.07, 0.482, 0.27], time: 0.8 },
    { hips: [-0.03, 0.925], lean: 0, hands: [0.09, 0.78, 0.27], time: 0.8 },
  ],
}

/** The hips go back and the knees hardly bend. The weight stays close to the legs. */
const romanianDeadlift: Exercise = {
  view: 115,
  equipment: [barbell({ plates: 0.18 })],
  poses: [
    { hips: [-0.03, 0.92], lean: 0, hands: [0.1, 0.78, 0.27], elbows: 'back', thumbs: 'in' },
    { hips: [-0.17, 0.9], lean: 36, hands: [0.09, 0.66, 0.27], time: 0.7 },
    { hips: [-0.28, 0.86], lean: 70, hands: [0.07, 0.4, 0.27], time: 0.7 },
  ],
}

/** The trunk goes down as the free leg goes up. The weight is on the other side than the leg that stands. */
const singleLegDeadlift: Exercise = {
  works: 'left',
  view: 80,
  equipment: [dumbbells({ hands: 'right' })],
  poses: [
    {
      hips: [-0.03, 0.92, 0.05],
      lean: 2,
      left: {
        feet: [0.08, 0, 0.05],
        hands: { raise: 28, out: 90, room: true },
        thumbs: 'front',
      },
      right: {
        feet: { raise: -6, bend: 34 },
        ankles: 110,
        hands: { raise: 8, out: 20, room: true },
        thumbs: 'in',
      },
    },
    {
      hips: [-0.12, 0.87, 0.05],
      lean: 82,
      left: { hands: { raise: 50, out: 90, room: true } },
      right: { feet: { raise: 3, bend: 4 }, ankles: 110, hands: { raise: 0, out: 20, room: true } },
      time: 1.4,
    },
  ],
}

/** The rope goes between the legs to a low pulley behind. */
const pullThrough: Exercise = {
  view: 70,
  still: 0,
  equipment: [cable({ from: [-0.95, 0.16, 0], handle: 'rope', aside: -0.1 })],
  poses: [
    {
      hips: [-0.24, 0.82],
      lean: 64,
      feet: [0.08, 0, 0.3],
      toes: 22,
      hands: [-0.175, 0.525, 0.035],
      elbows: 'out front',
      thumbs: 'front',
    },
    { hips: [-0.02, 0.895], lean: -2, hands: [0.17, 0.778, 0.06], hold: 0.5 },
  ],
}

const swing: Exercise = {
  view: 75,
  equipment: [kettlebell({ size: 1 })],
  poses: [
    {
      hips: [-0.28, 0.72],
      lean: 58,
      feet: [0.08, 0, 0.29],
      toes: 25,
      hands: { raise: 31, out: -14 },
      elbows: 'back',
      thumbs: 'in',
      time: 0.7,
    },
    { hips: [-0.02, 0.92], lean: -3, hands: { raise: 88, out: -14 }, time: 0.7 },
  ],
}

export const legs: Record<number, Exercise> = {
  15: deadlift, // Barbell Deadlift
  21: romanianDeadlift, // Barbell Romanian Deadlift
  28: vary(romanianDeadlift, {
    view: 100,
    equipment: [dumbbells({ size: 0.85 })],
    poses: [{ hands: [0.12, 0.78, 0.2] }, { hands: [0.1, 0.66, 0.2] }, { hands: [0.09, 0.39, 0.2] }],
  }), // Dumbbell Romanian Deadlift
  38: singleLegDeadlift, // Single-Leg Romanian Deadlift
  42: pullThrough, // Cable Pull-Through
  76: swing, // Kettlebell Swing
}
