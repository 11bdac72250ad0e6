import { barbell, block, dumbbells, footPlate, kettlebell, rails, roller, seat } from '../equipment.ts'
import type { Exercise } from '../figure/pose.ts'
import { seated } from './shared.ts'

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

const deadlift: Exercise = {
  view: 130,
  equipment: [barbell({ plates: 0.225 })],
  poses: [
    { hips: [-0.33, 0.6], lean: 60, hands: [0.065, 0.225, 0.27], elbows: 'back', thumbs: 'in' },
    { hips: [-0.28, 0.84], lean: 55, hands: [0.07, 0.5, 0.27] },
    { hips: [-0.03, 0.925], lean: 0, hands: [0.09, 0.78, 0.27] },
  ],
}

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

const bulgarianSquat: Exercise = {
  view: 70,
  equipment: [dumbbells(), block({ at: [-0.72, 0], size: [0.3, 0.42, 0.5], colour: 'pad' })],
  poses: [
    { hips: [-0.02, 0.87], lean: 8, feet: [0.2, 0, 0.1], left: { feet: [-0.76, 0.52, 0.1], heels: 165 } },
    { hips: [-0.06, 0.5], lean: 14, hands: { raise: 2, out: 90, room: true } },
  ],
}

const swing: Exercise = {
  view: 75,
  equipment: [kettlebell({ size: 1 })],
  poses: [
    {
      hips: [-0.28, 0.72],
      lean: 58,
      feet: [0.08, 0, 0.29],
      toes: 25,
      hands: { raise: 31, out: -14 },
      elbows: 'back',
      thumbs: 'in',
      time: 0.7,
    },
    { hips: [-0.02, 0.92], lean: -3, hands: { raise: 88, out: -14 }, time: 0.7 },
  ],
}

export const legs: Record<number, Exercise> = {
  13: backSquat, // Barbell Back Squat
  15: deadlift, // Barbell Deadlift
  14: legPress, // Leg Press
  17: legExtension, // Leg Extension
  19: bulgarianSquat, // Dumbbell Bulgarian Split Squat
  76: swing, // Kettlebell Swing
}
