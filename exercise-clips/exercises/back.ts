import { block, cable, roller, seat } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'
import { seated } from './shared.ts'

const pulldown: Exercise = {
  view: 145,
  equipment: [
    seat(),
    roller({ at: { on: 'thigh', at: [0.135, -0.3, 0] } }),
    cable({ from: [0.1, 2.2, 0], handle: 'bar', long: 1.05, aside: 0.6 }),
  ],
  poses: [
    { ...seated, lean: -6, hands: [0.06, 1.62, 0.4], elbows: 'down', thumbs: 'in' },
    { lean: -14, hands: [0.1, 1.05, 0.4], squeeze: 0.03, head: -8 },
  ],
}

const seatedRow: Exercise = {
  view: 115,
  equipment: [
    block({ at: [-0.02, 0], size: [0.6, 0.3, 0.34], colour: 'pad' }),
    block({ at: [0.9, 0], size: [0.05, 0.34, 0.5], from: 0.2, colour: 'frame', tilt: -20 }),
    cable({ from: [1.2, 0.62, 0], handle: 'v', aside: 0.08 }),
  ],
  poses: [
    {
      hips: [0, 0.41],
      lean: 6,
      feet: [0.86, 0.43, 0.14],
      heels: -70,
      hands: [0.58, 0.72, 0.05],
      elbows: [-0.6, -0.6, 0.45],
      thumbs: 'up',
      squeeze: -0.04,
    },
    { lean: -4, hands: [0.24, 0.6, 0.06], squeeze: 0.04, hold: 0.7 },
  ],
}

export const back: Record<number, Exercise> = {
  152: pulldown, // Wide-Grip Lat Pulldown
  153: seatedRow, // Seated Cable Row
}
