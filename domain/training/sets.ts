/** The sets of an exercise: their types, numbering and defaults, and the rules for editing them. */
import { lookUp, numberOf, readAs, textOf } from '../json.ts'

type SetType = 'warm_up' | 'working' | 'failure' | 'drop' | 'timed'

export interface SetRecord {
  /** A `SetType`. Older plans have other names or none, so always read it through `setTypeOf`. */
  set_type?: string
  reps_min?: number
  /** Stored as typed, even when it is lower than `reps_min`. */
  reps_max?: number
  /** 0 when the coach recommends no weight. */
  recommended_kg?: number
  /** Used only by `timed` sets, but kept when the type changes. */
  work_seconds?: number
}

/** Reads a stored set. Some older ones have `reps` in place of `reps_min` and `reps_max`. */
export const readSet = (stored: Record<string, unknown>): SetRecord =>
  readAs<SetRecord & { reps?: string }>(stored, {
    set_type: textOf,
    reps: textOf,
    reps_min: numberOf,
    reps_max: numberOf,
    recommended_kg: numberOf,
    work_seconds: numberOf,
  })

/** The set types with their labels, in the order of the editor's list. */
export const SET_TYPES: readonly { key: SetType; label: string }[] = [
  { key: 'warm_up', label: 'חמ׳' },
  { key: 'working', label: 'עב׳' },
  { key: 'failure', label: 'כשל' },
  { key: 'drop', label: 'דרופ' },
  { key: 'timed', label: 'זמן' },
]

const SET_TYPE_ALIAS: Readonly<Record<string, SetType>> = {
  warmup: 'warm_up',
  warm: 'warm_up',
  drop_set: 'drop',
  fail: 'failure',
}

export const WORK_SECONDS = 60

/** Returns the length of a timed set in seconds, or the default when it has none. */
export const secondsOf = ({ work_seconds }: { work_seconds?: number | null }): number =>
  Math.trunc(Number(work_seconds)) || WORK_SECONDS

/** Returns the set's type under its current name. A missing type is a working set. Unknown names are returned as is. */
export function setTypeOf(set: { set_type?: string | null }): string {
  const type = set.set_type || 'working'
  return lookUp(SET_TYPE_ALIAS, type) ?? type
}

/** Working sets and those to failure are of one kind, because coaches turn one into the other. */
export function setKindOf(set: { set_type?: string | null }): string {
  const type = setTypeOf(set)
  return type === 'failure' ? 'working' : type
}

/** Returns the set's index among those of its kind: 0 for the first warm-up and for the first working set. */
export const numberInKind = (sets: readonly { set_type?: string | null }[], index: number): number =>
  sets.slice(0, index).filter((set) => setKindOf(set) === setKindOf(sets[index]!)).length

export const repsSet = (min: number, max: number, type: SetType = 'working'): SetRecord => ({
  set_type: type,
  reps_min: min,
  reps_max: max,
  recommended_kg: 0,
})

export const DEFAULT_SETS = (): SetRecord[] => [
  repsSet(10, 15),
  repsSet(8, 12),
  repsSet(8, 12),
  repsSet(8, 12),
]

/** Numbers the sets. Drop sets continue in tenths: working, drop, drop, working is 1, 1.5, 1.6, 2. */
export function computeSetNumbers(sets: readonly { set_type?: string | null }[]): number[] {
  let main = 0
  let tenths = 5
  return sets.map((set) => {
    if (setTypeOf(set) === 'drop') return main + tenths++ / 10
    tenths = 5
    return ++main
  })
}

export function coachSetLabel(sets: readonly { set_type?: string | null }[], index: number): string {
  const number = computeSetNumbers(sets)[index] ?? index + 1
  return Number.isInteger(number) ? String(number) : number.toFixed(1)
}

/** Returns the set that "+ הוסף סט" adds: a copy of the last one. */
export function nextSet(sets: readonly SetRecord[]): SetRecord {
  const last = sets.at(-1)
  return last ? { ...last } : repsSet(8, 12)
}

export type SetNumber = 'reps_min' | 'reps_max' | 'recommended_kg' | 'work_seconds'

/** Changes a number of the set. Empty fields and negative numbers become 0. Only weights may have decimals. */
export function withNumber(set: SetRecord, name: SetNumber, typed: number | null): SetRecord {
  const number = Math.max(0, typed ?? 0)
  return { ...set, [name]: name === 'recommended_kg' ? number : Math.round(number) }
}

/** Changes the set's type. A set that becomes timed gets the default length, unless it already has one. */
export const withType = (set: SetRecord, set_type: string): SetRecord => ({
  ...set,
  set_type,
  ...(set_type === 'timed' && !(Number(set.work_seconds) > 0) ? { work_seconds: WORK_SECONDS } : {}),
})
