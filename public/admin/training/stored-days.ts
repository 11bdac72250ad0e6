/** How the console reads and writes the days of a plan, where it differs from how coaches do. */
import {
  type Day,
  dayTitle,
  type Exercise,
  newExercise,
  openDays,
  type StoredDay,
} from '../../../domain/training/plan.ts'
import type { SetRecord } from '../../../domain/training/sets.ts'

const COUNTED = /^(\d+)[xX×](?:(\d+)-(\d+)|([\d/]+))/
const MOST_SETS = 10

/** Without a type: that is a working set. */
const reps = (min: number, max: number): SetRecord => ({ reps_min: min, reps_max: max, recommended_kg: 0 })

const usualSets = (): SetRecord[] => [reps(10, 15), reps(8, 12), reps(8, 12), reps(8, 12)]

/**
 * Stored sets as records: a list as it is, and a text by how it begins, "4x8-12 RPE 8". A number alone is a count only
 * where nothing follows it: "3 x 10" is no three sets.
 */
export function parseSetsToArray(spec: unknown): SetRecord[] {
  if (Array.isArray(spec)) return spec
  const text = String(spec ?? '').trim()
  const [, count = /^\d+$/.exec(text)?.[0], min, max, listed] = COUNTED.exec(text) ?? []
  if (count === undefined) return usualSets()
  const numbers = listed?.split('/').map((number) => Number(number) || 10)
  return Array.from({ length: Math.min(Number(count), MOST_SETS) }, (_, place) => {
    const same = numbers?.[place] ?? numbers?.at(-1)
    return same ? reps(same, same) : reps(Number(min ?? 8), Number(max ?? 12))
  })
}

/** A day's title as it was stored: the editor knows one, and two columns hold it. Copies don't take it along. */
const asStored = Symbol('stored title')
type OpenDay = Day & { [asStored]?: Pick<StoredDay, 'day' | 'name'> }

export const opened = (days: readonly StoredDay[]): Day[] =>
  openDays(days, parseSetsToArray).map((day, place): OpenDay => {
    const { day: title, name } = days[place]!
    return { ...day, [asStored]: { day: title, name } }
  })

/** A title that was typed here is stored as `name`, which goes before `day`. */
export const stored = (days: readonly Day[]): StoredDay[] =>
  days.map(({ day: title, [asStored]: before = {}, ...day }: OpenDay) => ({
    ...day,
    ...before,
    ...(title !== dayTitle(before) && { name: title }),
  }))

/** Copied days say so, in both columns. */
export const pasted = (days: readonly Day[]): Day[] =>
  structuredClone([...days]).map((day): OpenDay => {
    const title = `${day.day} (עותק)`
    return { ...day, day: title, [asStored]: { day: title, name: title } }
  })

/** Marks that only the console shows. */
export type MarkedExercise = Exercise & { rir_enabled?: boolean; progressive_overload?: boolean }

export const begun = (): MarkedExercise => ({
  ...newExercise(),
  sets: usualSets(),
  rir_enabled: false,
  progressive_overload: false,
})
