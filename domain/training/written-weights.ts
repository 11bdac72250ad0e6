/** Reads the weights of a plan that the AI has copied from a file. What it builds itself names none. */
import { numberOf, recordsIn, textOf } from '../json.ts'
import type { Day, Exercise } from './plan.ts'
import { type SetRecord, setTypeOf } from './sets.ts'

/** "50 ק"ג", or "50/55/60 ק"ג" for one set after the other. */
const KILOS = String.raw`(\d+(?:[.,]\d+)?(?:\s*[/,]\s*\d+(?:[.,]\d+)?)*)\s*(?:ק["״”׳']*ג|קילו|kgs?)(?!\p{L})`
const NAMED = new RegExp(`(?<![\\d.,/-])${KILOS}`, 'iu')
const ONLY_KILOS = new RegExp(`^${KILOS}\\.?$`, 'iu')

/** Adds the weights of the answered days to the days that were read from them. */
export function withWrittenWeights(days: readonly Day[], answer: readonly unknown[]): Day[] {
  const answered = recordsOf(answer)
  return days.map((day, i) => {
    const records = recordsOf(answered[i]?.exercises)
    return { ...day, exercises: day.exercises.map((exercise, j) => weighed(exercise, records[j] ?? {})) }
  })
}

/** The records from which the days and exercises were read. */
const recordsOf = (list: unknown) => recordsIn(list).filter((record) => !Array.isArray(record))

/**
 * The AI is asked for the weights in a field of their own, but may leave them beside the sets, or write them as the whole
 * note.
 */
function weighed(exercise: Exercise, { kg, sets, sets_reps }: Record<string, unknown>): Exercise {
  const given = (Array.isArray(kg) ? kg : [kg]).map((one) => numberOf(textOf(one).replace(',', '.')))
  const kilos = given.some((one) => one > 0)
    ? given
    : kilosIn(NAMED.exec(`${textOf(sets)} ${textOf(sets_reps)}`))
  const noted = kilosIn(ONLY_KILOS.exec(exercise.description.trim()))
  const { kg: _, ...kept } = exercise as Exercise & { kg?: unknown }
  if (kilos.length) return { ...kept, sets: withKilos(exercise.sets, kilos) }
  return noted.length ? { ...kept, description: '', sets: withKilos(exercise.sets, noted) } : kept
}

const kilosIn = (found: RegExpExecArray | null): number[] =>
  found ? found[1]!.split(/\/|,(?!\d)/).map((one) => numberOf(one.trim().replace(',', '.'))) : []

/** If there are fewer weights than sets, they are those of the working sets, and the last one repeats. */
function withKilos(sets: readonly SetRecord[], kilos: readonly number[]): SetRecord[] {
  const left = [...kilos]
  return sets.map((set) => {
    if (setTypeOf(set) === 'warm_up' && kilos.length < sets.length) return set
    const recommended_kg = Math.max(0, (left.length > 1 ? left.shift() : left[0]) ?? 0)
    return { ...set, recommended_kg }
  })
}
