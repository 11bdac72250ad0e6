/** Poses that exercises of several parts of the body begin with. */
import { block } from '../equipment.ts'
import type { Limbs, Pose } from '../figure/pose.ts'

/** Lying on the back on a bench that is 0.45 m high, with the hips at x = 0 and the head backwards. */
export const onBench: Pose = {
  hips: [0, 0.555],
  lean: -90,
  feet: [0.52, 0, 0.24],
  toes: 15,
  squeeze: 0.015,
  head: 0,
}

/** Leaning back on a bench whose back is raised by so many degrees: 20 to 85, as in `bench({ back })`. */
export function onIncline(back: number): Pose {
  const angle = (back * Math.PI) / 180
  const depth = 0.115
  const up = (0.125 - depth * Math.cos(angle)) / Math.sin(angle)
  const hips = [depth * Math.sin(angle) - up * Math.cos(angle), 0.575] as const
  return { hips, lean: back - 90, feet: [hips[0] + 0.5, 0, 0.2], toes: 12, head: 0 }
}

/** Lying on the back on the floor, with the knees up. */
export const onFloor: Pose = { hips: [0, 0.125], lean: -90, feet: [0.56, 0, 0.13], toes: 5, head: 0 }

/** Sitting upright on a seat that is 0.48 m high, with the feet on the floor. */
export const seated: Pose = { hips: [0, 0.585], lean: 0, feet: [0.5, 0, 0.16], toes: 10 }

/** Sitting against an upright backrest: `bench({ back: 82 })`. */
export const upright: Pose = { ...seated, hips: [0.1, 0.555], lean: -6 }

/** A pad to lie on face down, at 45 degrees. */
export const slopedPad = [
  block({ at: [0.16, 0], size: [0.66, 0.06, 0.3], from: 0.73, tilt: 45, colour: 'pad' }),
  block({ at: [0.22, 0], size: [0.08, 0.7, 0.08], colour: 'frame' }),
  block({ at: [0.1, 0], size: [0.8, 0.05, 0.08], colour: 'frame' }),
] as const
export const onSlopedPad: Pose = { hips: [0, 0.8], lean: 45, feet: [-0.3, 0, 0.13], heels: 25 }

/** Lying on the right side, with the head on the arm. */
export const onSide: Pose = {
  hips: [0, 0.17],
  lean: -90,
  roll: 90,
  feet: { raise: 0, reach: 1 },
  ankles: 100,
  right: { hands: [-0.95, 0.04, 0.05], elbows: 'front' },
  left: { hands: { on: 'hips', at: [0.2, 0.2, 0.05] }, elbows: 'front' },
}

/**
 * The body in one line from the ankles to the shoulders, which are `high` metres above the floor. The balls of the feet
 * are at `toes`, on something `raised` metres high.
 */
export function inLine(high: number, { toes = -1.3, raised = 0 } = {}): Pose {
  const heels = 72
  const long = 1.3
  const [ankle, ankleHigh] = [toes + 0.042, raised + 0.145]
  const lean = 90 - (Math.asin((high - ankleHigh) / long) * 180) / Math.PI
  const shoulders = ankle + Math.sqrt(long ** 2 - (high - ankleHigh) ** 2)
  return { shoulders: [shoulders, high], lean, feet: [toes, raised, 0.09], toes: 0, heels }
}

/** The arms crossed on the chest, with the left one in front. */
export const armsCrossed: Pose = {
  hands: { on: 'chest', at: [0.135, 0, -0.11] },
  left: { hands: { on: 'chest', at: [0.16, -0.06, -0.11] } },
  palms: 'flat',
  fingers: 'in',
  thumbs: 'up',
  elbows: 'front down',
}

/** The hands on a bar that lies on the upper back. */
export const barOnBack: Limbs = {
  hands: { on: 'chest', at: [-0.085, 0.05, 0.36] },
  elbows: 'down back',
  thumbs: 'in',
}

/** A hand that rests on the waist. */
export const handOnWaist: Limbs = { hands: { on: 'hips', at: [0.02, 0.12, 0.17] }, elbows: 'out' }

/** The hands held together in front of the chest. */
export const handsTogether: Limbs = {
  hands: { on: 'chest', at: [0.24, -0.1, 0.035] },
  elbows: 'down out',
  thumbs: 'up',
}

/** Flat hands on the floor, with the fingers forward. `hands` tells where. */
export const palmsDown: Limbs = { palms: 'flat', fingers: [1, 0, 0], thumbs: 'in' }
