/** The reference libraries are large, so they load once the list of trainees is on screen. */
import { loadFoodItems } from './food/foods/library.ts'
import { loadExerciseLibrary } from './training/exercises/library.ts'

let libsReady: Promise<unknown> = Promise.resolve()

/** `first`: what the screen waits for has the line for itself. */
export function loadLibraries(first: Promise<unknown> = Promise.resolve()): void {
  libsReady = first.then(() => Promise.allSettled([loadExerciseLibrary(), loadFoodItems()]))
}

/** Await it before using the whole libraries. Where they don't come in time, work goes on with what is there. */
export const ensureLibs = async (): Promise<void> => void (await libsReady)
