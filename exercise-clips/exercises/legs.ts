import { barbell } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'

const backSquat: Exercise = {
  view: 40,
  equipment: [barbell()],
  poses: [
    {
      hips: [-0.05, 0.915],
      lean: 4,
      hands: { on: 'chest', at: [-0.085, 0.05, 0.36] },
      elbows: 'down back',
      thumbs: 'in',
      feet: [0.08, 0, 0.19],
      toes: 18,
    },
    { hips: [-0.26, 0.47], lean: 38 },
  ],
}

const deadlift: Exercise = {
  view: 60,
  equipment: [barbell({ plates: 0.225 })],
  poses: [
    { hips: [-0.33, 0.6], lean: 60, hands: [0.065, 0.225, 0.27], elbows: 'back', thumbs: 'in' },
    { hips: [-0.25, 0.79], lean: 50, hands: [0.065, 0.5, 0.27] },
    { hips: [-0.03, 0.925], lean: 0, hands: [0.09, 0.78, 0.27] },
  ],
}

export const legs: Record<number, Exercise> = {
  13: backSquat, // Barbell Back Squat
  15: deadlift, // Barbell Deadlift
}
