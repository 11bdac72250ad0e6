/** What somebody could lift once, estimated from a set by Epley's formula, in kilograms. */
import { kilosOf, repsOf, type Typed } from './logged-set.ts'

const epley = (kilos: number, reps: number) => kilos * (1 + reps / 30)

/** Exact, for a curve over the weeks. 0: the set tells nothing. */
export function e1rm(weight: Typed, reps: Typed): number {
  const [kilos, times] = [kilosOf(weight), repsOf(reps)]
  return kilos > 0 && times > 0 ? epley(kilos, times) : 0
}

/** To one decimal, as records compare and show it. The database rounds in the same steps. */
export function calc1RM(weight: Typed, reps: Typed): number {
  const [kilos, times] = [kilosOf(weight), repsOf(reps)]
  return kilos && times > 0 ? Math.round(epley(kilos, times) * 10) / 10 : 0
}

/** Of the sets that tell something the strongest one; of equal ones the first. */
export function strongestSet<S extends { weight?: Typed; reps?: Typed }>(
  sets: readonly S[],
): { set: S; kilos: number } | undefined {
  let best: { set: S; kilos: number } | undefined
  for (const set of sets) {
    const kilos = e1rm(set.weight, set.reps)
    if (kilos > (best?.kilos ?? 0)) best = { set, kilos }
  }
  return best
}
