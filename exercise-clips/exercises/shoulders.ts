import { bench, dumbbells } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'
import { seated } from './shared.ts'

const lateralRaise: Exercise = {
  view: 15,
  equipment: [dumbbells({ size: 0.85 })],
  poses: [
    { lean: 4, hands: { raise: 10, out: 85, bend: 12 }, elbows: 'back', thumbs: 'front' },
    { hands: { raise: 86, out: 78, bend: 14 } },
  ],
}

const seatedPress: Exercise = {
  view: 30,
  equipment: [dumbbells(), bench({ back: 82 })],
  poses: [
    {
      ...seated,
      hips: [0.1, 0.555],
      lean: -6,
      hands: { raise: 112, out: 75, reach: 0.62 },
      elbows: 'down',
      thumbs: 'in',
    },
    { hands: { raise: 172, out: 70, reach: 0.98 } },
  ],
}

export const shoulders: Record<number, Exercise> = {
  1221: lateralRaise, // Dumbbell Lateral Raise
  1220: seatedPress, // Seated Dumbbell Shoulder Press
}
