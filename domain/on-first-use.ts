/** For what costs time to make, and is often not needed: made when it is first asked for. */
export function onFirstUse<Thing>(make: () => Thing): () => Thing {
  let made: Thing | undefined
  return () => {
    made ??= make()
    return made
  }
}
