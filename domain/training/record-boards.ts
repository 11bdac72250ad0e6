/** The records boards: which exercises stand on one, and who stands on the podium of each. */
import { type ExerciseTable, normalizeRecEx, recordGroup, TRAINEE_EXERCISES } from './exercise-identity.ts'
import { kilosOf, type Typed } from './logged-set.ts'

/** By muscle group, in the order of the board. */
export type BoardGroups = ReadonlyMap<string, readonly string[]>

const OTHERS = 'אחר'

/** Trainees look for it in two places. */
const ALSO_IN = new Map([['ישבן', ['ספליט סקוואט בולגרי']]])

/** What stands on the table's board before anybody has logged anything. */
export const firstGroups = (table: ExerciseTable): BoardGroups =>
  new Map(
    Object.entries(table).map(([group, names]) => [
      group,
      [...Object.keys(names), ...((table === TRAINEE_EXERCISES && ALSO_IN.get(group)) || [])],
    ]),
  )

interface LibraryLift {
  name: string
  muscle_group: string | null
  /** Takes part in the boards, also before somebody logs it. */
  compound: boolean
}

/**
 * The board with the exercises of the library and those that were logged. A logged name stands in the group of the
 * library's exercise of exactly this name.
 */
export function boardGroups(
  table: ExerciseTable,
  library: readonly LibraryLift[],
  logged: Iterable<string>,
): BoardGroups {
  const groups = new Map([...firstGroups(table)].map(([group, names]) => [group, new Set(names)]))
  const added = new Map<string, Set<string>>()
  const add = (name: string, muscleGroup?: string | null) => {
    const exercise = normalizeRecEx(name, table)
    const group = recordGroup(exercise, muscleGroup || OTHERS, table)
    added.set(group, (added.get(group) ?? new Set()).add(exercise))
  }
  for (const { name, muscle_group, compound } of library) if (compound) add(name, muscle_group)
  const groupOf = new Map(library.map(({ name, muscle_group }) => [name, muscle_group]))
  for (const name of logged) add(name, groupOf.get(name))
  for (const [group, names] of added) groups.set(group, new Set([...(groups.get(group) ?? []), ...names]))
  return new Map([...groups].map(([group, names]) => [group, [...names]]))
}

/** The best set that somebody logged under one name. */
export interface BestSet {
  exercise: string
  weight: Typed
  reps: Typed
  /** Estimated kilograms for one repetition. */
  orm: number
  log_date: string
}

export interface HeldSet extends BestSet {
  /** Tells people apart, under all the names that they logged. */
  holder: number
  name: string
  /** Of the general board. */
  coach: string | null
  is_me: boolean
}

/** Under which name a board counts what was logged under another. */
export type NameRule = (name: string) => string

/** The three best in an exercise. */
export function buildExBoard<Row extends HeldSet>(
  rows: readonly Row[],
  exercise: string,
  nameOf: NameRule,
): Row[] {
  const best = new Map<number, Row>()
  for (const row of under(exercise, rows, nameOf)) {
    const known = best.get(row.holder)
    if (!known || byStrength(row, known) < 0) best.set(row.holder, row)
  }
  return [...best.values()].sort(byStrength).slice(0, 3)
}

/** The best of one person's sets in an exercise. */
export const bestIn = (rows: readonly BestSet[], exercise: string, nameOf: NameRule): BestSet | undefined =>
  under(exercise, rows, nameOf).sort(byStrength)[0]

/** All names under which the exercise was logged. */
export const namesOf = (
  rows: readonly Pick<BestSet, 'exercise'>[],
  exercise: string,
  nameOf: NameRule,
): string[] => [...new Set(under(exercise, rows, nameOf).map((row) => row.exercise))]

const under = <Row extends Pick<BestSet, 'exercise'>>(
  exercise: string,
  rows: readonly Row[],
  nameOf: NameRule,
) => {
  const wanted = nameOf(exercise)
  return rows.filter((row) => nameOf(row.exercise) === wanted)
}

/** Of equal estimates the heavier set comes first, of equal sets the later one. */
const byStrength = (a: BestSet, b: BestSet): number =>
  b.orm - a.orm || kilosOf(b.weight) - kilosOf(a.weight) || b.log_date.localeCompare(a.log_date)

/** The board of the whole platform, by the library: its compound exercises, those that were logged, and other logged names. */
export function libraryBoard(library: readonly LibraryLift[], logged: readonly string[]): BoardGroups {
  const names = new Set(logged)
  const groups = new Map<string, Set<string>>()
  const add = (group: string, name: string) => groups.set(group, (groups.get(group) ?? new Set()).add(name))
  for (const { name, muscle_group, compound } of library)
    if (compound || names.has(name)) add(muscle_group || OTHERS, name)
  const known = new Set(library.map(({ name }) => name))
  for (const name of names) if (!known.has(name)) add(OTHERS, name)
  return new Map([...groups].map(([group, names]) => [group, [...names]]))
}

const MACHINES = ['מכונה', 'מישן', 'מאשין'].map((word) => new RegExp(`\\s*${word}$`))
const wholeWord = (word: string) => new RegExp(`(?<![\\p{L}\\p{N}_])${word}(?![\\p{L}\\p{N}_])`, 'gu')
const MACHINE = wholeWord('מכונה')
const SMITH = [wholeWord('סמיט'), wholeWord('smith')]

/** On the platform's board a machine is no other exercise, and a Smith machine is written in one way. */
export function normalizeExName(name: string): string {
  let plain = name.trim().toLowerCase()
  for (const word of MACHINES) plain = plain.replace(word, '')
  plain = plain.replace(MACHINE, '')
  for (const word of SMITH) plain = plain.replace(word, 'סמית')
  return plain.replace(/\s+/g, ' ').trim()
}
