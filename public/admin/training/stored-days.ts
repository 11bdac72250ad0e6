/** Reads and writes the days of a plan for the console, which differs from the coaches' panel in a few points. */
import {
  type Day,
  dayTitle,
  type Exercise,
  newExercise,
  openDays,
  type StoredDay,
} from '../../../domain/training/plan.ts'
import type { SetRecord } from '../../../domain/training/sets.ts'
import { isSetsNotation, parseSetsToArray as readNotation } from '../../../domain/training/sets-notation.ts'

const COUNTED = /^(\d+)[xX×](?:(\d+)-(\d+)|([\d/]+))/
const MOST_SETS = 10

/** Without a type, which means a working set. */
const reps = (min: number, max: number): SetRecord => ({ reps_min: min, reps_max: max, recommended_kg: 0 })

const defaultSets = (): SetRecord[] => [reps(10, 15), reps(8, 12), reps(8, 12), reps(8, 12)]

/**
 * Reads stored sets. A list is returned as it is. Of a text, the beginning counts, as in "4x8-12 RPE 8". A single
 * number is the number of sets only if nothing follows it: "3 x 10" is not read as three sets. Times and sets in words,
 * as in "3×45 שניות" and "5 סטים של 3", are read as on the coaches' pages.
 */
export function parseSetsToArray(spec: unknown): SetRecord[] {
  if (Array.isArray(spec)) return spec
  const text = String(spec ?? '').trim()
  const notation = isSetsNotation(text) ? readNotation(text) : []
  if (notation.some(({ set_type }) => set_type === 'timed' || /סט|set/i.test(text))) return notation
  const [, count = /^\d+$/.exec(text)?.[0], min, max, listed] = COUNTED.exec(text) ?? []
  if (count === undefined) return defaultSets()
  const numbers = listed?.split('/').map((number) => Number(number) || 10)
  return Array.from({ length: Math.min(Number(count), MOST_SETS) }, (_, index) => {
    const same = numbers?.[index] ?? numbers?.at(-1)
    return same ? reps(same, same) : reps(Number(min ?? 8), Number(max ?? 12))
  })
}

/** The title as it was stored: two columns hold it, but the editor knows only one. Copies of a day lose it. */
const asStored = Symbol('stored title')
type OpenDay = Day & { [asStored]?: Pick<StoredDay, 'day' | 'name'> }

export const toEditorDays = (days: readonly StoredDay[]): Day[] =>
  openDays(days, parseSetsToArray).map((day, index): OpenDay => {
    const { day: title, name } = days[index]!
    return { ...day, [asStored]: { day: title, name } }
  })

/** Stores a title typed here as `name`, which takes precedence over `day`. */
export const toStoredDays = (days: readonly Day[]): StoredDay[] =>
  days.map(({ day: title, [asStored]: before = {}, ...day }: OpenDay) => ({
    ...day,
    ...before,
    ...(title !== dayTitle(before) && { name: title }),
  }))

/** Marks copied days as copies, in both columns. */
export const pasteDays = (days: readonly Day[]): Day[] =>
  structuredClone([...days]).map((day): OpenDay => {
    const title = `${day.day} (עותק)`
    return { ...day, day: title, [asStored]: { day: title, name: title } }
  })

/** An exercise with the switches that only the console shows. */
export type ConsoleExercise = Exercise & { rir_enabled?: boolean; progressive_overload?: boolean }

export const newConsoleExercise = (): ConsoleExercise => ({
  ...newExercise(),
  sets: defaultSets(),
  rir_enabled: false,
  progressive_overload: false,
})
