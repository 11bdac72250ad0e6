/** Loads the exercise and food libraries in the background. They are large, so the page's main content loads first. */
import { loadExerciseLibrary } from './exercises.ts'
import type { Person } from './files.ts'
import { loadFoodItems } from './foods.ts'

let librariesReady: Promise<unknown> = Promise.resolve()

/** Starts after `first`, so that what the screen waits for doesn't share the connection. */
export function loadLibraries(person: Person, first: Promise<unknown>): void {
  librariesReady = first.then(() => Promise.allSettled([loadExerciseLibrary(person), loadFoodItems(person)]))
}

/** Await this before using the whole libraries. If one could not be loaded, the caller goes on with what is there. */
export const ensureLibraries = async (): Promise<void> => void (await librariesReady)
