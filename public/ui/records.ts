/**
 * Lists of records that are replaced, never changed in place: a change puts a new record where the old one
 * stood. So what is drawn again is only what changed, and a save or a copy keeps what it was given.
 */
export type Change<Value> = (now: Value) => Value

const key = Symbol('key')
let lastKey = 0

/**
 * What all versions of a record have in common: a spread takes the key along. A copy made with
 * `structuredClone` gets its own, and JSON does not know of it.
 */
export function keyOf(record: object): number {
  const keyed: { [key]?: number } = record
  keyed[key] ??= ++lastKey
  return keyed[key]
}

/** Where it stands now, whichever version of it is asked for. */
export const indexOf = <Item extends object>(list: readonly Item[], item: Item): number =>
  list.findIndex((other) => keyOf(other) === keyOf(item))

/** The list with the changed item in its place; the list itself when the item has left it. */
export function replaced<Item extends object>(list: Item[], item: Item, change: Change<Item>): Item[] {
  const index = indexOf(list, item)
  return index < 0 ? list : list.with(index, change(list[index]!))
}

/**
 * Caches the last result of `make`, which runs again only when one of its arguments is another object. Give defaults in
 * `make` itself: a caller's `?? []` is another object at each call.
 */
export function memoized<Parts extends unknown[], Whole>(
  make: (...parts: Parts) => Whole,
): (...parts: Parts) => Whole {
  let last: { parts: Parts; whole: Whole } | null = null
  return (...parts) => {
    if (!last || parts.some((part, place) => part !== last!.parts[place]))
      last = { parts, whole: make(...parts) }
    return last.whole
  }
}
