/**
 * Reads JSON that somebody else wrote, where a value may be anything. One like `{"toString": 1}` throws wherever it is
 * drawn, added or compared, and takes the whole page with it: so an object is no text and no number here.
 */
export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

/** Numbers may be stored as texts. What is none counts as 0. */
export function numberOf(value: unknown): number {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0
  return Number.isFinite(number) ? number : 0
}

export const recordIn = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : {}

export const numbersIn = (value: unknown): Record<string, number> =>
  Object.fromEntries(Object.entries(recordIn(value)).map(([name, number]) => [name, numberOf(number)]))

/** The records of a list. Other entries are left out. */
export const recordsIn = (list: unknown): Record<string, unknown>[] =>
  Array.isArray(list) ? list.filter((entry) => typeof entry === 'object' && entry !== null) : []

/** The record with these of its values read so. What is missing stays missing, and other values are carried along. */
export function readAs<Known extends object>(
  record: Readonly<Record<string, unknown>>,
  readers: { [Key in keyof Known]?: (value: unknown) => unknown },
): Known {
  const known = { ...record }
  for (const [key, read] of Object.entries<((value: unknown) => unknown) | undefined>(readers)) {
    if (known[key] !== undefined && known[key] !== null) known[key] = read!(known[key])
  }
  return known as Known
}
