import { dumbbells } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'

const lateralRaise: Exercise = {
  view: 15,
  equipment: [dumbbells({ size: 0.85 })],
  poses: [
    { lean: 4, hands: { raise: 10, out: 85, bend: 12 }, elbows: 'back', thumbs: 'front' },
    { hands: { raise: 86, out: 78, bend: 14 } },
  ],
}

export const shoulders: Record<number, Exercise> = {
  1221: lateralRaise, // Dumbbell Lateral Raise
}
