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

export const squats: Record<number, Exercise> = {
  13: backSquat, // Barbell Back Squat
}
