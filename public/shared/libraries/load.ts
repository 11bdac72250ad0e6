/** Loads the exercise and food libraries in the background. They are large, so the page's main content loads first. */
import { loadExerciseLibrary } from './exercises.ts'
import type { Person } from './files.ts'
import { loadFoodItems } from './foods.ts'

/** Starts after `first`, so that what the screen waits for doesn't share the connection. */
export function loadLibraries(person: Person, first: Promise<unknown>): void {
  void first.then(() => Promise.all([loadExerciseLibrary(person), loadFoodItems(person)]))
}
