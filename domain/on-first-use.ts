/** Creates a value on first use and caches it. For values that are slow to create and often not needed. */
export function onFirstUse<Thing>(make: () => Thing): () => Thing {
  let made: Thing | undefined
  return () => {
    made ??= make()
    return made
  }
}
