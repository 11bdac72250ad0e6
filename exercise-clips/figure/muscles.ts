/** Where each muscle is on the body, by its id in `muscle_details` of the exercise records. */
import type { Body, Side } from './skeleton.ts'
import type { Frame, Vec } from './vectors.ts'

type Bone = 'hips' | 'waist' | 'ribs' | 'chest' | 'neck' | 'upper' | 'fore' | 'thigh' | 'shin'

/** An ellipsoid seen from a bone: its middle and its radii in metres, forward, up and outward. It is on both sides. */
type Spot = readonly [Bone, Vec, Vec]

const MUSCLES: Record<number, readonly Spot[]> = {
  1: [['thigh', [-0.075, -0.22, 0], [0.06, 0.15, 0.07]]],
  2: [['thigh', [0.075, -0.22, 0.005], [0.07, 0.17, 0.085]]],
  3: [['shin', [-0.06, -0.13, 0], [0.05, 0.11, 0.065]]],
  4: [['hips', [-0.12, -0.05, 0.08], [0.08, 0.09, 0.085]]],
  5: [['chest', [0.1, -0.085, 0.075], [0.06, 0.058, 0.085]]],
  6: [['chest', [0.085, -0.045, 0.075], [0.06, 0.04, 0.085]]],
  7: [['chest', [0.1, -0.12, 0.075], [0.06, 0.04, 0.08]]],
  8: [['chest', [-0.08, -0.2, 0.11], [0.075, 0.13, 0.065]]],
  9: [
    ['chest', [-0.06, 0.03, 0.05], [0.06, 0.06, 0.09]],
    ['chest', [-0.1, -0.07, 0.02], [0.05, 0.1, 0.06]],
  ],
  10: [['waist', [-0.1, 0.04, 0], [0.06, 0.13, 0.085]]],
  11: [['upper', [0.05, -0.03, 0.005], [0.045, 0.075, 0.05]]],
  12: [['upper', [0.0, -0.03, 0.06], [0.05, 0.085, 0.055]]],
  13: [['upper', [-0.05, -0.03, 0.005], [0.045, 0.075, 0.05]]],
  14: [['upper', [0.045, -0.17, 0], [0.045, 0.095, 0.05]]],
  15: [['upper', [-0.045, -0.16, 0], [0.045, 0.1, 0.05]]],
  16: [['fore', [0, -0.09, 0], [0.065, 0.1, 0.065]]],
  17: [['waist', [0.105, 0.05, 0], [0.07, 0.155, 0.085]]],
  21: [['thigh', [0, -0.14, -0.07], [0.07, 0.14, 0.05]]],
  22: [
    ['hips', [-0.01, 0.0, 0.15], [0.07, 0.08, 0.05]],
    ['thigh', [0, -0.05, 0.08], [0.06, 0.1, 0.045]],
  ],
  24: [['neck', [0.01, 0.02, 0.035], [0.07, 0.06, 0.05]]],
}
/** Exercises for the whole body light up its largest muscles. */
MUSCLES[23] = [2, 4, 5, 11, 12, 17].flatMap((id) => MUSCLES[id]!)

export interface Glow {
  frame: Frame
  middle: Vec
  size: Vec
  /** Which part of the surface may glow, so that an arm doesn't when it only passes a working chest. */
  on: 'trunk' | 'arm' | 'leg'
  side: Side
}

const ON: Record<Bone, Glow['on']> = {
  hips: 'trunk',
  waist: 'trunk',
  ribs: 'trunk',
  chest: 'trunk',
  neck: 'trunk',
  upper: 'arm',
  fore: 'arm',
  thigh: 'leg',
  shin: 'leg',
}

/** `only` is the side that works, if the other one rests. */
export function glowsOf(body: Body, muscles: readonly number[], only?: 'left' | 'right'): Glow[] {
  const glows: Glow[] = []
  for (const id of muscles)
    for (const [bone, middle, size] of MUSCLES[id] ?? [])
      for (const i of [0, 1] as const) {
        if (only === (i ? 'right' : 'left')) continue
        const frame =
          bone === 'upper' || bone === 'fore'
            ? body.arms[i][bone]
            : bone === 'thigh' || bone === 'shin'
              ? body.legs[i][bone]
              : body[bone]
        const side: Side = i ? -1 : 1
        const drawnIn = bone === 'waist' && middle[0] > 0 ? (body.belly ?? 0) : 0
        glows.push({
          frame,
          middle: [middle[0] - drawnIn, middle[1], middle[2] * side],
          size,
          on: ON[bone],
          side,
        })
      }
  return glows
}
