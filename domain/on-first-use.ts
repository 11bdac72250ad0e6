/** Creates a value on first use and caches it. For values that are slow to create and often not needed. */
export function onFirstUse<Thing>(make: () => Thing): () => Thing {
  let made: Thing | undefined
  return () => {
    made ??= make()
    return made
  }
}

/** Creates a value for each key on first use, and caches it for as long as the key exists. */
export function onFirstUseFor<Key extends WeakKey, Thing>(make: (key: Key) => Thing): (key: Key) => Thing {
  const made = new WeakMap<Key, Thing>()
  return (key) => {
    const thing = made.get(key) ?? make(key)
    made.set(key, thing)
    return thing
  }
}
