/**
 * The exercise library of the trainee's app, from the exercise file and the platform's additions. Finds the exercise
 * for a name in the trainee's plan, and suggests exercises to swap it for.
 */
import {
  type CustomExerciseRow,
  type ExerciseFileRecord,
  fromFile,
  fromOwner,
  type LibraryExercise,
  nameKey,
} from './exercise-library.ts'
import { findSameExercise } from './exercise-match.ts'

export interface TraineeExercise extends LibraryExercise {
  /** All muscles that the exercise trains, such as "חזה עליון". */
  muscles: readonly string[]
  /** The group of the first muscle, such as "חזה". Empty for the platform's additions. */
  mainGroup: string
  /** Pictures of the start and end positions. */
  images: readonly string[]
}

export interface TraineeLibrary {
  all: readonly TraineeExercise[]
  /** Of equal names, the last one wins, so an addition replaces the file's exercise. */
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
  return key ? (byName.get(key) ?? findSameExercise(name, all)) : undefined
}

export interface SwapChoice {
  exercise: TraineeExercise
  /** Number of muscles that both exercises train. */
  shared: number
}

const MOST = 50

/**
 * Returns exercises to swap for: those with the most words of the search, or else those that share the most muscles. Of
 * equal ones, the library's order decides.
 */
export function swapChoices(name: string, search: string, library: TraineeLibrary): SwapChoice[] {
  const old = findExercise(name, library)
  const others = library.all
    .filter((exercise) => nameKey(exercise.name) !== nameKey(name))
    .map((exercise) => ({
      exercise,
      shared: exercise.muscles.filter((muscle) => old?.muscles.includes(muscle)).length,
    }))

  const text = nameKey(search)
  // Without its ending, "לחיצה" also finds "לחיצת כתפיים".
  const words = text.split(/[\s\-/]+/).map((word) => word.replace(/(?<=...)[הת]$/, ''))
  const wanted = [text, ...words.filter((word) => word.length > 1)]
  const score = ({ exercise, shared }: SwapChoice) =>
    text
      ? wanted.filter((word) => nameKey(exercise.name).includes(word)).length
      : 10 * shared + (old?.mainGroup && exercise.mainGroup === old.mainGroup ? 1 : 0)
  return others
    .filter((choice) => score(choice) > 0)
    .sort((a, b) => score(b) - score(a))
    .slice(0, MOST)
}

/** Splits stored cues into steps, one per line. Removes the numbers that most lines start with. */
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
