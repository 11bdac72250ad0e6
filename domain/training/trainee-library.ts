/**
 * The exercise library of the trainee's app: the exercise file with all that it knows of each exercise, and the
 * platform's additions. It links the free wording of his plan to an exercise, and finds another one for a swap.
 */
import {
  type CustomExerciseRow,
  type ExerciseFileRecord,
  fromFile,
  fromOwner,
  type LibraryExercise,
  nameKey,
} from './exercise-library.ts'
import { findLibraryMatch } from './exercise-match.ts'

export interface TraineeExercise extends LibraryExercise {
  /** All that it works, as in "חזה עליון". */
  muscles: readonly string[]
  /** The group of the first of them, as in "חזה". Of an addition, whose muscle stands alone: none. */
  mainGroup: string
  /** How it begins, and how it ends. */
  images: readonly string[]
}

export interface TraineeLibrary {
  all: readonly TraineeExercise[]
  /** Of equal names the last one holds: an addition replaces the file's exercise. */
  byName: ReadonlyMap<string, TraineeExercise>
}

export function traineeLibrary(
  file: readonly (ExerciseFileRecord & { images?: string[] })[],
  additions: readonly CustomExerciseRow[],
): TraineeLibrary {
  const all = [
    ...file.map((record) => ({
      ...fromFile(record),
      muscles: record.muscle_groups?.length
        ? record.muscle_groups
        : (record.muscle_details ?? []).map(({ name }) => name),
      mainGroup: record.muscle_details?.[0]?.group ?? '',
      images: record.images ?? [],
    })),
    ...additions.map((row) => ({
      ...fromOwner(row),
      muscles: row.muscle_group ? [row.muscle_group] : [],
      mainGroup: '',
      images: [],
    })),
  ]
  return { all, byName: new Map(all.map((exercise) => [nameKey(exercise.name), exercise])) }
}

export function findExercise(
  name: string | null | undefined,
  { all, byName }: TraineeLibrary,
): TraineeExercise | undefined {
  const key = nameKey(name)
  return key ? (byName.get(key) ?? findLibraryMatch(name, all)) : undefined
}

export interface SwapChoice {
  exercise: TraineeExercise
  /** How many of its muscles the other one works too. */
  shared: number
}

const MOST = 50

/** What can take an exercise's place: those that work the same muscles, most of them first, or what is searched for. */
export function swapChoices(name: string, search: string, library: TraineeLibrary): SwapChoice[] {
  const old = findExercise(name, library)
  const others = library.all
    .filter((exercise) => nameKey(exercise.name) !== nameKey(name))
    .map((exercise) => ({
      exercise,
      shared: exercise.muscles.filter((muscle) => old?.muscles.includes(muscle)).length,
    }))

  const text = nameKey(search)
  if (text) {
    const wanted = [text, ...text.split(/[\s\-/]+/).filter((word) => word.length > 1)]
    const fits = (other: string) => wanted.some((word) => other.includes(word))
    return others.filter(({ exercise }) => fits(nameKey(exercise.name))).slice(0, MOST)
  }
  const score = ({ exercise, shared }: SwapChoice) =>
    10 * shared + (old?.mainGroup && exercise.mainGroup === old.mainGroup ? 1 : 0)
  return others
    .filter((choice) => score(choice) > 0)
    .sort((a, b) => score(b) - score(a))
    .slice(0, MOST)
}

/** Execution cues, step by step. They are stored as lines, most with a number of their own. */
export const cueSteps = (cues: string): string[] =>
  cues
    .split('\n')
    .map((line) =>
      line
        .trim()
        .replace(/^\d+\.\s*/, '')
        .trim(),
    )
    .filter(Boolean)
