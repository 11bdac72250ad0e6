/** Searching exercises while typing: name suggestions, and the list of demo videos. */
import { isFilmed, type LibraryExercise, nameKey, plainMarks } from './exercise-library.ts'
import { findLibraryMatch, findSameExercise } from './exercise-match.ts'

type Library = readonly LibraryExercise[]

/** Returns the first 8 exercises whose name contains the typed text. */
export function suggestedExercises(typed: string, library: Library): LibraryExercise[] {
  const text = nameKey(typed)
  return text ? firstOf(8, library, (exercise) => nameKey(exercise.name).includes(text)) : []
}

/** Splits a name around the first match of the typed text, so that the match can be highlighted. */
export function splitAtMatch(name: string, typed: string): [before: string, match: string, after: string] {
  const text = nameKey(typed)
  const at = text ? plainMarks(name).toLowerCase().indexOf(text) : -1
  // The position is also right for the original name, because `plainMarks` keeps the length.
  return at < 0
    ? [name, '', '']
    : [name.slice(0, at), name.slice(at, at + text.length), name.slice(at + text.length)]
}

/** Returns the muscle group and muscle, "רגליים › ישבן", or only the group. */
export const muscleLabel = ({ muscle_group, sub_muscle_group }: LibraryExercise) =>
  [muscle_group, sub_muscle_group].filter(Boolean).join(' › ')

/**
 * Returns up to 60 exercises with a video that match the search, films before drawings. Without a search, names that resemble `exerciseName`
 * come first, the most similar one above all.
 */
export function demoChoices(library: Library, search: string, exerciseName: string): LibraryExercise[] {
  const text = nameKey(search)
  const withVideo = library
    .filter((exercise) => exercise.video)
    .sort((a, b) => Number(isFilmed(b.video)) - Number(isFilmed(a.video)))
  if (text)
    return firstOf(60, withVideo, (exercise) =>
      [exercise.name, exercise.muscle_group].some((field) => nameKey(field).includes(text)),
    )
  const wanted = nameKey(exerciseName)
  const near = (exercise: LibraryExercise) => {
    const name = nameKey(exercise.name)
    return !!wanted && (name.includes(wanted) || wanted.includes(name))
  }
  const best = [findSameExercise(exerciseName, library), findLibraryMatch(exerciseName, library)]
  const first = best.filter((exercise) => !!exercise?.video) as LibraryExercise[]
  return [...new Set([...first, ...withVideo.filter(near), ...withVideo])].slice(0, 60)
}

function firstOf(count: number, library: Library, fits: (exercise: LibraryExercise) => boolean) {
  const found: LibraryExercise[] = []
  for (const exercise of library) {
    if (fits(exercise)) found.push(exercise)
    if (found.length === count) break
  }
  return found
}
