/** The libraries are large, so they load once the page shows what it was opened for. */
import { loadExerciseLibrary } from './exercises.ts'
import type { Person } from './files.ts'
import { loadFoodItems } from './foods.ts'

let libsReady: Promise<unknown> = Promise.resolve()

/** `first`: what the screen waits for has the line for itself. */
export function loadLibraries(person: Person, first: Promise<unknown>): void {
  libsReady = first.then(() => Promise.allSettled([loadExerciseLibrary(person), loadFoodItems(person)]))
}

/** Await it before using the whole libraries. Where they don't come in time, work goes on with what is there. */
export const ensureLibs = async (): Promise<void> => void (await libsReady)
