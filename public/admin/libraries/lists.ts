/**
 * The exercises and foods that several screens use, loaded when they are first needed. A screen that changes one
 * updates it here, so that the editors offer it at once.
 */
import { baseLibrary } from '../../../domain/training/exercise-library.ts'
import { sb } from '../../backend.ts'
import { mapAnswer, reading, together } from '../../rows/reading.ts'
import { readAdditions, readExerciseFile } from '../../shared/libraries/files.ts'
import type { wholePage } from '../people.ts'

export const exerciseRows = reading((_: typeof wholePage) => sb.from('exercises').select().order('name'))

export const foodRows = reading((_: typeof wholePage) => sb.from('food_items').select().order('name'))

/** The exercises that come with videos and cues, and those that the owner added. */
export const exercisesWithVideos = reading(async (_: typeof wholePage) =>
  mapAnswer(await together({ file: readExerciseFile(), additions: readAdditions() }), ({ file, additions }) =>
    baseLibrary(file, additions),
  ),
)
