/*
 * Pairs a low and a high pose for each calf raise, adds a quick hopping loop, and gathers them in
 * one table keyed by number. The standing raises share one pair of poses and one step, and
 * variants change the view, the equipment or single limbs. An equipment list given to a variant
 * stands in for the whole earlier list, so the step has to be named again.
 */
import { bench, block, dumbbells, smith, wall } from '../equipment.ts'
import { type Exercise, type Pose, vary } from '../figure/pose.ts'
import { barOnBack } from './shared.ts'

/** Standing with the balls of the feet on a step that is 10 cm high: low and high on the toes. */
const low: Pose = { hips: [0.03, 0.99], feet: [0.08, 0.1, 0.1], heels: -16 }
/**
 * No feet are named, so the toes stay where the low pose put them, level with the step's top at
 * 0.1. The hips rise 12 cm, from 0.99 to 1.11.
 */
const high: Pose = { hips: [0.05, 1.11], heels: 42 }
const step = block({ at: [0.13, 0], size: [0.22, 0.1, 0.6], colour: 'dark' })

const calfRaise: Exercise = {
  view: 95,
  equipment: [dumbbells(), step],
  poses: [low, { ...high, hold: 0.6 }],
}

/**
 * Foot height has to match the block beneath: entry 93 uses 0.08 for both. Entry 94 spreads the
 * low pose first and then adds its own lean and hands.
 */
export const calves: Record<number, Exercise> = {
  90: calfRaise, // Standing Dumbbell Calf Raise
  91: vary(calfRaise, {
    works: 'right',
    view: 98,
    equipment: [dumbbells({ hands: 'right' }), step, wall({ at: 0.57 })],
    every: {
      left: {
        feet: { raise: 8, bend: 75 },
        ankles: 110,
        hands: [0.55, 1.42, 0.2],
        palms: 'flat',
        fingers: [0, 1, 0],
        elbows: 'down out',
      },
    },
  }), // Single-Leg Calf Raise
  92: vary(calfRaise, {
    view: 142,
    equipment: [smith({ at: -0.06 }), step],
    every: barOnBack,
  }), // Smith Machine Calf Raise
  93: {
    view: 106,
    equipment: [
      dumbbells({ size: 1.1 }),
      bench({ at: -0.06 }),
      block({ at: [0.54, 0], size: [0.22, 0.08, 0.6], colour: 'dark' }),
    ],
    poses: [
      {
        hips: [-0.05, 0.575],
        lean: 6,
        feet: [0.48, 0.08, 0.14],
        heels: -14,
        hands: { on: 'thigh', at: [0.25, -0.36, 0] },
        elbows: 'out back',
        thumbs: 'up',
      },
      { heels: 36, hold: 0.6 },
    ],
  }, // Seated Calf Raise
  94: {
    view: 95,
    equipment: [step, block({ at: [0.85, 0], size: [0.5, 0.9, 0.6], colour: 'pad' })],
    poses: [
      { ...low, lean: 84, hands: [0.78, 0.95, 0.12], elbows: 'down', thumbs: 'up' },
      { ...high, hold: 0.6 },
    ],
  }, // Donkey Calf Raise
  95: {
    view: 108,
    loop: 'round',
    poses: [
      {
        hips: [-0.01, 0.93],
        heels: 12,
        hands: { raise: 8, out: 70, bend: 60 },
        elbows: 'back',
        thumbs: 'up',
        time: 0.28,
      },
      { hips: [0, 1.08], feet: [0.08, 0.15, 0.11], heels: -6, time: 0.28 },
    ],
  }, // Pogo Jumps
}
