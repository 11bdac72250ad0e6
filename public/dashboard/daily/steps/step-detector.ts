/** Detects steps in the samples of a phone's motion sensor. */
interface Force {
  x: number | null
  y: number | null
  z: number | null
}

/** The threshold in m/s², including gravity: a phone at rest measures 9.8. */
const STEP = 11.8
/** The shortest time between two steps, in ms. */
const SHORTEST = 320

/** Returns a function that tells for each sample whether it is a new step. `at`: the sample's time in ms. */
export function stepDetector(): (force: Force, at: number) => boolean {
  let last = Number.NEGATIVE_INFINITY
  return ({ x, y, z }, at) => {
    if (Math.hypot(x ?? 0, y ?? 0, z ?? 0) <= STEP || at - last <= SHORTEST) return false
    last = at
    return true
  }
}
