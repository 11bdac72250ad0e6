/** Poses that exercises of several parts of the body begin with. */
import type { Pose } from '../figure/pose.ts'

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
