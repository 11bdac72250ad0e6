/**
 * Helps with lists whose records are never changed in place: a change replaces the old record with a new one. So only
 * changed records render again, and a running save keeps the data that it was given.
 */
export type Change<Value> = (now: Value) => Value

const key = Symbol('key')
let lastKey = 0

/**
 * Returns a key that all versions of a record share, because a spread copies it. A copy made with `structuredClone`
 * gets its own key, and JSON leaves it out.
 */
export function keyOf(record: object): number {
  const keyed: { [key]?: number } = record
  keyed[key] ??= ++lastKey
  return keyed[key]
}

/**
 * Makes sure that no two records share a key, at any depth. They do if a spread made one from the other and both stayed:
 * a change to the second would then go to the first. The first keeps the key, and a copy with its own key replaces the
 * second. Whatever holds no such copy stays the same object.
 */
export function withOwnKeys<Value>(value: Value, taken = new Set<number>()): Value {
  if (!value || typeof value !== 'object') return value
  const isList = Array.isArray(value)
  let own = value
  if (!isList) {
    if (taken.has(keyOf(value))) own = { ...value, [key]: undefined }
    taken.add(keyOf(own))
  }
  for (const name in value) {
    const part = withOwnKeys(value[name], taken)
    if (part === value[name]) continue
    if (own === value) own = isList ? (value.slice() as Value & object) : { ...value }
    own[name] = part
  }
  return own
}

/** The id of the DOM element that shows a record, whichever version of it is given. */
export const idOf = (record: object): string => `record-${keyOf(record)}`

export const elementOf = (record: object): HTMLElement | null => document.getElementById(idOf(record))

/** Returns the index of the record, whichever version of it is given. */
export const indexOf = <Item extends object>(list: readonly Item[], item: Item): number =>
  list.findIndex((other) => keyOf(other) === keyOf(item))

/** Returns a new list with the item changed, or the same list if the item is no longer in it. */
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
    if (!last || parts.some((part, index) => part !== last!.parts[index]))
      last = { parts, whole: make(...parts) }
    return last.whole
  }
}
