import { barbell, barPad, block, loopBand, mat } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'

const hipThrust: Exercise = {
  view: 42,
  above: 12,
  equipment: [
    barbell({ plates: 0.2 }),
    barPad(),
    block({ at: [-0.62, 0], size: [0.55, 0.41, 1], colour: 'pad' }),
  ],
  poses: [
    {
      hips: [-0.01, 0.27],
      lean: -48,
      feet: [0.54, 0, 0.17],
      toes: 12,
      hands: { on: 'hips', at: [0.17, 0.07, 0.34] },
      elbows: 'back out',
      thumbs: 'in',
      head: 20,
    },
    { hips: [0.01, 0.51], lean: -88, hands: { on: 'hips', at: [0.15, 0.01, 0.34] }, head: 25, hold: 0.7 },
  ],
}

const clamshell: Exercise = {
  view: 65,
  above: 25,
  equipment: [loopBand(), mat({ at: -0.2 })],
  poses: [
    {
      hips: [0, 0.17],
      lean: -90,
      roll: 90,
      feet: { raise: 2, reach: 0.71 }, // the heels stay together
      knees: 'front',
      ankles: 95,
      right: { hands: [-0.95, 0.04, 0.05], elbows: 'front' },
      left: { hands: { on: 'hips', at: [0.2, 0.2, 0.05] }, elbows: 'front' },
    },
    { left: { knees: 'front out' } },
  ],
}

export const glutes: Record<number, Exercise> = {
  16: hipThrust, // Barbell Hip Thrust
  83: clamshell, // Banded Clamshell
}
