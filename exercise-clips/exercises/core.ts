import { mat } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'
import { inLine, onFloor } from './shared.ts'

const plank: Exercise = {
  view: 70,
  equipment: [mat({ at: -0.5 })],
  poses: [{ ...inLine(0.33), hands: [0.36, 0.035, 0.16], elbows: 'down', thumbs: 'up' }],
}

const crunch: Exercise = {
  view: 75,
  above: 12,
  equipment: [mat({ at: -0.1 })],
  poses: [
    {
      ...onFloor,
      hands: { on: 'head', at: [0, 0.02, 0.13] },
      palms: 'flat',
      elbows: 'out up',
      fingers: 'up back',
      thumbs: 'down',
    },
    { curl: [8, 30], head: 12 },
  ],
}

const sidePlank: Exercise = {
  view: 80,
  equipment: [mat({ at: 0.2 })],
  poses: [
    {
      shoulders: [-0.5, 0.5],
      lean: -74,
      roll: 90,
      feet: { raise: 0 },
      ankles: 95,
      right: { hands: [-0.5, 0.035, 0.34], thumbs: 'up', elbows: 'out' },
      left: { hands: { on: 'hips', at: [0.02, 0.12, 0.15] }, elbows: 'out' },
    },
  ],
}

export const core: Record<number, Exercise> = {
  1314: plank, // Plank
  1315: crunch, // Crunch
  1318: sidePlank, // Side Plank
}
