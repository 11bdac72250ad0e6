import { within } from '../../device/connection.ts'

/** The exercises or foods for an editor. They load in the background, and on a slow connection come after first edits. */
export interface LateLibrary<Items> {
  /** What has loaded so far. Replaced as a whole, never mutated. */
  now(): Items
  /** Resolves when everything has loaded, however slow the connection is. */
  loaded(): Promise<unknown>
  /** Loads what is missing. Resolves after a failure too. */
  load(): Promise<unknown>
}

/** Calls `use` now. If the library is still missing, calls it again with `isLate` when that has loaded. */
export function withLibrary(library: LateLibrary<unknown>, use: (isLate: boolean) => void): void {
  const before = library.now()
  use(false)
  void library.loaded().then(() => library.now() !== before && use(true))
}

/** How long a save waits for a library, in seconds. */
const PATIENCE = 10

/**
 * Call before a save: amounts and exercises that were typed early get their values and videos from the library. If it
 * doesn't load, the save goes on without it.
 */
export const waitForLibrary = (library: LateLibrary<unknown>): Promise<unknown> =>
  within(PATIENCE, library.load())
