/** Estimates the one-repetition maximum in kg from a set, using Epley's formula. */
import { highest } from '../highest.ts'
import { kilosOf, repsOf, type Typed } from './logged-set.ts'

const epley = (kilos: number, reps: number) => kilos * (1 + reps / 30)

/** Returns the estimate without rounding, for charts. 0 when weight or repetitions are missing. */
export function exactOneRepMax(weight: Typed, reps: Typed): number {
  const [kilos, times] = [kilosOf(weight), repsOf(reps)]
  return kilos > 0 && times > 0 ? epley(kilos, times) : 0
}

/** Returns the weight that costs the same effort with other repetitions. */
export const sameEffort = (kilos: number, reps: number, otherReps: number): number =>
  epley(kilos, reps) / epley(1, otherReps)

/** Returns the estimate to one decimal, for records. The database rounds in the same way: change both together. */
export function oneRepMax(weight: Typed, reps: Typed): number {
  const [kilos, times] = [kilosOf(weight), repsOf(reps)]
  return kilos && times > 0 ? Math.round(epley(kilos, times) * 10) / 10 : 0
}

/** Returns the set with the highest estimate; on a tie, the first. Ignores sets without weight or repetitions. */
export function strongestSet<S extends { weight?: Typed; reps?: Typed }>(
  sets: readonly S[],
): { set: S; kilos: number } | undefined {
  const best = highest(sets, ({ weight, reps }) => exactOneRepMax(weight, reps))
  return best && { set: best.item, kilos: best.score }
}
