/**
 * The geometry of the breaking mark: the cracks and the nine shards between them, on a square of 100 by 100. Six main
 * cracks run from the centre over two bends to the edge, and three of the branches reach the edge as well.
 */
export type Point = readonly [x: number, y: number]

const centre: Point = [50, 50]
/** Clockwise from the top: the first bends, the second bends, and the ends at the edge. */
const near: Point[] = [
  [46, 38],
  [58, 39],
  [64, 46],
  [57, 63],
  [43, 62],
  [35, 54],
]
const far: Point[] = [
  [42, 22],
  [65, 24],
  [80, 49],
  [67, 77],
  [34, 79],
  [20, 50],
]
const ends: Point[] = [
  [43, 0],
  [79, 0],
  [100, 41],
  [70, 100],
  [27, 100],
  [0, 59],
]
const toTop: Point = [98, 0]
const toRight: Point = [100, 86]
const toFoot: Point = [2, 100]

export const mainCracks: Point[][] = near.map((bend, at) => [centre, bend, far[at]!, ends[at]!])
export const branchCracks: Point[][] = [
  [near[2]!, toTop],
  [near[3]!, toRight],
  [near[5]!, toFoot],
  [near[0]!, [16, 14]],
]

/** Clockwise from the top. */
export const shards: Point[][] = [
  [centre, near[0]!, far[0]!, ends[0]!, ends[1]!, far[1]!, near[1]!],
  [centre, near[1]!, far[1]!, ends[1]!, toTop, near[2]!],
  [near[2]!, toTop, [100, 0], ends[2]!, far[2]!],
  [centre, near[2]!, far[2]!, ends[2]!, toRight, near[3]!],
  [near[3]!, toRight, [100, 100], ends[3]!, far[3]!],
  [centre, near[3]!, far[3]!, ends[3]!, ends[4]!, far[4]!, near[4]!],
  [centre, near[4]!, far[4]!, ends[4]!, toFoot, near[5]!],
  [near[5]!, toFoot, [0, 100], ends[5]!, far[5]!],
  [centre, near[5]!, far[5]!, ends[5]!, [0, 0], ends[0]!, far[0]!, near[0]!],
]

export const middleOf = (shard: Point[]): Point => [
  shard.reduce((sum, [x]) => sum + x, 0) / shard.length,
  shard.reduce((sum, [, y]) => sum + y, 0) / shard.length,
]
