/** The boards of personal records: the exercises listed on each board, and the three best people in each exercise. */
import {
  type ExerciseTable,
  recordExerciseName,
  recordGroup,
  TRAINEE_EXERCISES,
} from './exercise-identity.ts'
import { kilosOf, type Typed } from './logged-set.ts'

/** Exercise names by muscle group, in the order of the board. */
export type BoardGroups = ReadonlyMap<string, readonly string[]>

const OTHERS = 'אחר'

/** Exercises listed in a second group as well, because trainees look for them in both. */
const ALSO_IN = new Map([['ישבן', ['ספליט סקוואט בולגרי']]])

/** Returns the exercises that a board shows before anybody has logged anything. */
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
  /** True for exercises that are always on the boards, even when nobody has logged them. */
  compound: boolean
}

/**
 * Returns the board with the library's compound exercises and all logged ones. A logged name takes its group from the
 * library exercise with exactly the same name.
 */
export function boardGroups(
  table: ExerciseTable,
  library: readonly LibraryLift[],
  logged: Iterable<string>,
): BoardGroups {
  const groups = new Map([...firstGroups(table)].map(([group, names]) => [group, new Set(names)]))
  const added = new Map<string, Set<string>>()
  const add = (name: string, muscleGroup?: string | null) => {
    const exercise = recordExerciseName(name, table)
    const group = recordGroup(exercise, muscleGroup || OTHERS, table)
    added.set(group, (added.get(group) ?? new Set()).add(exercise))
  }
  for (const { name, muscle_group, compound } of library) if (compound) add(name, muscle_group)
  const groupOf = new Map(library.map(({ name, muscle_group }) => [name, muscle_group]))
  for (const name of logged) add(name, groupOf.get(name))
  for (const [group, names] of added) groups.set(group, new Set([...(groups.get(group) ?? []), ...names]))
  return new Map([...groups].map(([group, names]) => [group, [...names]]))
}

/** A person's best set logged under one exercise name. */
export interface BestSet {
  exercise: string
  weight: Typed
  reps: Typed
  /** Estimated one-repetition maximum in kg. */
  orm: number
  log_date: string
}

export interface HeldSet extends BestSet {
  /** Identifies the person. */
  holder: number
  name: string
  /** The person's coach. Only the board of the whole platform shows it. */
  coach: string | null
  is_me: boolean
}

/** Maps a logged exercise name to the name under which the board counts it. */
export type NameRule = (name: string) => string

/** Returns the three best people in an exercise, each with their best set. */
export function exerciseBoard<Row extends HeldSet>(
  rows: readonly Row[],
  exercise: string,
  nameOf: NameRule,
): Row[] {
  const best = new Map<number, Row>()
  for (const row of loggedAs(exercise, rows, nameOf)) {
    const known = best.get(row.holder)
    if (!known || byStrength(row, known) < 0) best.set(row.holder, row)
  }
  return [...best.values()].sort(byStrength).slice(0, 3)
}

/** Returns the best set in an exercise. `rows` must belong to one person. */
export const bestIn = (rows: readonly BestSet[], exercise: string, nameOf: NameRule): BestSet | undefined =>
  loggedAs(exercise, rows, nameOf).sort(byStrength)[0]

/** Returns all names under which the exercise was logged. */
export const namesOf = (
  rows: readonly Pick<BestSet, 'exercise'>[],
  exercise: string,
  nameOf: NameRule,
): string[] => [...new Set(loggedAs(exercise, rows, nameOf).map((row) => row.exercise))]

/** Returns the rows that count as this exercise, under whatever name they were logged. */
const loggedAs = <Row extends Pick<BestSet, 'exercise'>>(
  exercise: string,
  rows: readonly Row[],
  nameOf: NameRule,
) => {
  const wanted = nameOf(exercise)
  return rows.filter((row) => nameOf(row.exercise) === wanted)
}

/** Sorts by estimate, highest first. On a tie, the heavier set comes first, then the later one. */
const byStrength = (a: BestSet, b: BestSet): number =>
  b.orm - a.orm || kilosOf(b.weight) - kilosOf(a.weight) || b.log_date.localeCompare(a.log_date)

/** Returns the board of the whole platform: the library's compound exercises, and all logged exercises. */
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

/** Normalises a name for the platform's board: ignores the word "machine", and unifies the spellings of "Smith". */
export function platformExerciseName(name: string): string {
  let plain = name.trim().toLowerCase()
  for (const word of MACHINES) plain = plain.replace(word, '')
  plain = plain.replace(MACHINE, '')
  for (const word of SMITH) plain = plain.replace(word, 'סמית')
  return plain.replace(/\s+/g, ' ').trim()
}
