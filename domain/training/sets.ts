/** An exercise's sets: their record, types and numbers, and what changes when a coach edits one. */
import { numberOf, readAs, textOf } from '../json.ts'

type SetType = 'warm_up' | 'working' | 'failure' | 'drop' | 'timed'

export interface SetRecord {
  /** A `SetType`; older documents hold older names or none, so read it through `setTypeOf`. */
  set_type?: string
  reps_min?: number
  /** Stored as written, even when lower than `reps_min`. */
  reps_max?: number
  /** 0: the coach recommends no weight. */
  recommended_kg?: number
  /** Only a `timed` set uses it; it stays when the type changes. */
  work_seconds?: number
}

/** A set as somebody stored it. */
export const readSet = (stored: Record<string, unknown>): SetRecord =>
  readAs<SetRecord & { reps?: string }>(stored, {
    set_type: textOf,
    reps: textOf,
    reps_min: numberOf,
    reps_max: numberOf,
    recommended_kg: numberOf,
    work_seconds: numberOf,
  })

/** The editor's list of types, in its order. */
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

/** Of a timed set. */
export const secondsOf = ({ work_seconds }: { work_seconds?: number | null }): number =>
  Math.trunc(Number(work_seconds)) || WORK_SECONDS

/** The type by its present name. A missing type is a working set; a name nobody knows passes as it is. */
export function setTypeOf(set: { set_type?: string | null }): string {
  const type = set.set_type || 'working'
  return Object.hasOwn(SET_TYPE_ALIAS, type) ? SET_TYPE_ALIAS[type]! : type
}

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

/** Drop sets count in tenths after the set they follow: working, drop, drop, working is 1, 1.5, 1.6, 2. */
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

/** What "+ הוסף סט" appends: the last set once more. */
export function nextSet(sets: readonly SetRecord[]): SetRecord {
  const last = sets.at(-1)
  return last ? { ...last } : repsSet(8, 12)
}

export type SetNumber = 'reps_min' | 'reps_max' | 'recommended_kg' | 'work_seconds'

/** An emptied number is 0, and none is less. Half a repetition is none; half a kilogram is. */
export function withNumber(set: SetRecord, name: SetNumber, typed: number | null): SetRecord {
  const number = Math.max(0, typed ?? 0)
  return { ...set, [name]: name === 'recommended_kg' ? number : Math.round(number) }
}

/** A set that becomes timed gets a minute, unless it has a time. */
export const withType = (set: SetRecord, set_type: string): SetRecord => ({
  ...set,
  set_type,
  ...(set_type === 'timed' && !(Number(set.work_seconds) > 0) ? { work_seconds: WORK_SECONDS } : {}),
})
