/** What equipment is made of. */
import type { Frame, Vec } from './vectors.ts'

export type Colour = 'steel' | 'dark' | 'pad' | 'frame' | 'accent' | 'rope' | 'band' | 'wood' | 'hair'

/** Measures are in metres. */
export type Shape =
  /** A round rod with flat ends. A plate is a short, thick one. */
  | { rod: readonly [Vec, Vec]; radius: number; colour: Colour }
  /** A box around the middle of a frame, with its length along x, y and z. */
  | { box: Frame; size: Vec; colour: Colour }
  | { ball: Vec; radius: number; colour: Colour }
