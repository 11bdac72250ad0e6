/** How poses tell places and directions. */
import type { Vec } from './vectors.ts'

type Word = 'front' | 'back' | 'up' | 'down' | 'in' | 'out'

/**
 * A direction. Words follow the chest (for arms) or the hips (for legs): "up" is towards the head even when the figure
 * lies. Numbers are directions in the room: forward, up, outward.
 */
export type Direction = Word | `${Word} ${Word}` | `${Word} ${Word} ${Word}` | Vec

export type Part = 'hips' | 'chest' | 'head' | 'thigh' | 'shin' | 'foot'

/** Where a hand or foot is. */
export type Place =
  /** In the room: metres forward, above the floor, and outward from the middle. */
  | Vec
  /** Seen from a part of the body and moving with it: metres to its front, up and outward. */
  | { on: Part; at: Vec }
  /**
   * As an angle from the shoulder or hip joint, which moves in an arc. `raise` is 0 for a hanging limb, 90 for a
   * horizontal one and 180 overhead. `out` turns that direction: 0 is to the front, 90 to the side, 180 backwards, and
   * below 0 across the body. `reach` is 1 for a straight limb. Angles follow the chest or hips, or with `room` the room.
   */
  | { raise: number; out?: number; reach?: number; room?: boolean }
  /** The same angles for the upper arm or thigh, with `bend` as the angle of the elbow or knee: 0 is straight. */
  | { raise: number; out?: number; bend: number; room?: boolean }
