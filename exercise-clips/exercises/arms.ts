import { cable, dumbbells } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'

const curl: Exercise = {
  view: 35,
  equipment: [dumbbells()],
  poses: [
    { hands: { raise: 7, out: 80, bend: 8 }, elbows: [-1, 0, -0.2], thumbs: 'front' },
    { hands: { raise: 7, out: 60, bend: 80 }, thumbs: 'out' },
    { hands: { raise: 14, out: 50, bend: 136 }, thumbs: 'out' },
  ],
}

const pushdown: Exercise = {
  view: 110,
  equipment: [cable({ from: [0.5, 2.1, 0], handle: 'rope' })],
  poses: [
    { hips: [-0.06, 0.92], lean: 10, hands: [0.37, 1.08, 0.05], elbows: [-0.8, -0.3, 0.6], thumbs: 'up' },
    { hands: [0.2, 0.77, 0.17], thumbs: 'up' },
  ],
}

export const arms: Record<number, Exercise> = {
  1257: pushdown, // Rope Triceps Pushdown
  1258: curl, // Dumbbell Curl
}
