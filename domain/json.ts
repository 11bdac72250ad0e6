/**
 * Reads JSON written by other users, where any value may have any type. An object such as `{"toString": 1}` throws when
 * it is rendered, added or compared, and breaks the whole page. So objects are read as an empty text, or as 0.
 */
export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

/** Returns the value as a number. Accepts numbers stored as text, and returns 0 for anything else. */
export function numberOf(value: unknown): number {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0
  return Number.isFinite(number) ? number : 0
}

export const recordIn = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : {}

export const numbersIn = (value: unknown): Record<string, number> =>
  Object.fromEntries(Object.entries(recordIn(value)).map(([name, number]) => [name, numberOf(number)]))

/** Looks up a key that somebody else wrote. Inherited names, such as "constructor", have no value. */
export const lookUp = <Value>(
  record: Readonly<Record<string, Value>>,
  key: string | null | undefined,
): Value | undefined => (key && Object.hasOwn(record, key) ? record[key] : undefined)

/** Returns the list's objects and leaves out all other items. */
export const recordsIn = (list: unknown): Record<string, unknown>[] =>
  Array.isArray(list) ? list.filter((record) => typeof record === 'object' && record !== null) : []

/**
 * Copies the record and converts the values that have a reader. Missing and null values are not converted. Drops lists and
 * objects without a reader: nobody needs them, and the database refuses plans that have some.
 */
export function readAs<Known extends object>(
  record: Readonly<Record<string, unknown>>,
  readers: { [Key in keyof Known]?: (value: unknown) => unknown },
): Known {
  const known = { ...record }
  for (const [key, value] of Object.entries(known)) {
    if (value === undefined || value === null) continue
    if (Object.hasOwn(readers, key)) known[key] = readers[key as keyof Known]!(value)
    else if (typeof value === 'object') delete known[key]
  }
  return known as Known
}
