import { block, dumbbells } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'

const bulgarianSquat: Exercise = {
  view: 70,
  equipment: [dumbbells(), block({ at: [-0.72, 0], size: [0.3, 0.42, 0.5], colour: 'pad' })],
  poses: [
    { hips: [-0.02, 0.87], lean: 8, feet: [0.2, 0, 0.1], left: { feet: [-0.76, 0.52, 0.1], heels: 165 } },
    { hips: [-0.06, 0.5], lean: 14, hands: { raise: 2, out: 90, room: true } },
  ],
}

export const lunges: Record<number, Exercise> = {
  19: bulgarianSquat, // Dumbbell Bulgarian Split Squat
}
