import { barbell, kettlebell } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'

const deadlift: Exercise = {
  view: 130,
  equipment: [barbell({ plates: 0.225 })],
  poses: [
    { hips: [-0.33, 0.6], lean: 60, hands: [0.065, 0.225, 0.27], elbows: 'back', thumbs: 'in' },
    { hips: [-0.28, 0.84], lean: 55, hands: [0.07, 0.5, 0.27] },
    { hips: [-0.03, 0.925], lean: 0, hands: [0.09, 0.78, 0.27] },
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
  76: swing, // Kettlebell Swing
}
