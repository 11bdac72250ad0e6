import { footPlate, rails, roller, seat } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'
import { seated } from './shared.ts'

const legPress: Exercise = {
  view: 75,
  equipment: [
    seat({ at: 0, high: 0.4, back: 42 }),
    footPlate(),
    rails({ from: [0.45, 0.66], to: [1.05, 1.26], apart: 0.7 }),
    rails({ from: [0.45, 0], to: [0.45, 0.66], apart: 0.7 }),
    rails({ from: [1.05, 0], to: [1.05, 1.26], apart: 0.7 }),
  ],
  poses: [
    {
      hips: [0, 0.5],
      lean: -42,
      feet: [0.55, 1.21, 0.15],
      heels: -135,
      toes: 5,
      hands: [0.08, 0.42, 0.27],
      elbows: 'back',
      thumbs: 'front',
    },
    { feet: [0.4, 1.06, 0.15] },
  ],
}

const legExtension: Exercise = {
  view: 70,
  equipment: [seat({ high: 0.55, back: 10 }), roller({ at: { on: 'shin', at: [0.09, -0.36, 0] } })],
  poses: [
    {
      ...seated,
      hips: [0, 0.655],
      lean: -8,
      feet: { raise: 82, bend: 88 },
      ankles: 90,
      hands: [0.08, 0.55, 0.25],
      elbows: 'back',
      thumbs: 'front',
    },
    { feet: { raise: 82, bend: 4 } },
  ],
}

export const legMachines: Record<number, Exercise> = {
  14: legPress, // Leg Press
  17: legExtension, // Leg Extension
}
