import { barbell, bench } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'
import { inLine, onBench } from './shared.ts'

const benchPress: Exercise = {
  view: 35,
  above: 28,
  equipment: [barbell(), bench({ seat: 0.18 })],
  poses: [
    { ...onBench, hands: [-0.47, 1.14, 0.3], elbows: 'back out down', thumbs: 'in' },
    { hands: [-0.33, 0.7, 0.3] },
  ],
}

const pushUp: Exercise = {
  view: 60,
  above: 6,
  poses: [
    {
      ...inLine(0.55),
      hands: [0, 0.015, 0.26],
      fingers: [1, 0, 0],
      palms: 'flat',
      thumbs: 'in',
      elbows: 'down out',
    },
    inLine(0.19),
  ],
}

export const chest: Record<number, Exercise> = {
  100: benchPress, // Barbell Bench Press
  108: pushUp, // Push-Up
}
