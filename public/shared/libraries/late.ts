/** For edits that read a library: it loads in the background, and on a slow connection it may come after them. */
interface WithLibrary {
  /** Another object after each change of the library. */
  library(): unknown
  libraryLoaded(): Promise<unknown>
}

/** Calls `use` now. If the library is still missing, calls it again with `isLate` when that has loaded. */
export function withLibrary(page: WithLibrary, use: (isLate: boolean) => void): void {
  const before = page.library()
  use(false)
  void page.libraryLoaded().then(() => page.library() !== before && use(true))
}
