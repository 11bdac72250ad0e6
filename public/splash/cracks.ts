/**
 * How the mark breaks: where the cracks run, and the nine shards between them, on a square of 100 by 100.
 * Six main cracks run from the centre over a bend to the edge; three of the branches reach the edge as well.
 */
export type Point = readonly [x: number, y: number]

const centre: Point = [50, 50]
const bends: Point[] = [
  [46, 29],
  [65, 33],
  [75, 53],
  [57, 72],
  [35, 68],
  [25, 46],
]
const ends: Point[] = [
  [37, 0],
  [84, 0],
  [100, 63],
  [67, 100],
  [13, 100],
  [0, 39],
]
const toRight: Point = [100, 24]
const toFoot: Point = [41, 100]
const toLeft: Point = [0, 75]

export const mainCracks: Point[][] = bends.map((bend, at) => [centre, bend, ends[at]!])
export const branchCracks: Point[][] = [
  [bends[2]!, toRight],
  [bends[3]!, toFoot],
  [bends[5]!, toLeft],
  [bends[0]!, [58, 16]],
]

/** Clockwise from the top. */
export const shards: Point[][] = [
  [centre, bends[0]!, ends[0]!, ends[1]!, bends[1]!],
  [centre, bends[1]!, ends[1]!, [100, 0], toRight, bends[2]!],
  [bends[2]!, toRight, ends[2]!],
  [centre, bends[2]!, ends[2]!, [100, 100], ends[3]!, bends[3]!],
  [bends[3]!, ends[3]!, toFoot],
  [centre, bends[3]!, toFoot, ends[4]!, bends[4]!],
  [centre, bends[4]!, ends[4]!, [0, 100], toLeft, bends[5]!],
  [bends[5]!, toLeft, ends[5]!],
  [centre, bends[5]!, ends[5]!, [0, 0], ends[0]!, bends[0]!],
]

export const middleOf = (shard: Point[]): Point => [
  shard.reduce((sum, [x]) => sum + x, 0) / shard.length,
  shard.reduce((sum, [, y]) => sum + y, 0) / shard.length,
]
