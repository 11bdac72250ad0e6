/** Feels steps in what a phone's motion sensor tells. */
interface Force {
  x: number | null
  y: number | null
  z: number | null
}

/** In m/s², gravity among it: a phone at rest feels 9.8. */
const STEP = 11.8
/** Nobody sets one foot after the other more quickly than this, in milliseconds. */
const SHORTEST = 320

/** Answers for each sample, at its time in milliseconds, whether it is a new step. */
export function stepDetector(): (force: Force, at: number) => boolean {
  let last = Number.NEGATIVE_INFINITY
  return ({ x, y, z }, at) => {
    if (Math.hypot(x ?? 0, y ?? 0, z ?? 0) <= STEP || at - last <= SHORTEST) return false
    last = at
    return true
  }
}
