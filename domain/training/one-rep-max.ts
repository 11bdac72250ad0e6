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
