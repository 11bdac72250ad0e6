/**
 * The edits in a form that saves a whole document or row. Another device may change the same data while the form is
 * open. Values that the user has changed in the form win; all others follow the stored data. Give the items of a list
 * an `id` if they can be added or removed.
 */
export interface Draft<Fields> {
  /** The stored values when the form last read them. */
  opened: Fields
  /** The values in the form. A deep copy, so it may be edited in place. */
  typed: Fields
}

export const draftOf = <Fields>(stored: Fields): Draft<Fields> => ({
  opened: stored,
  typed: structuredClone(stored),
})

/** Updates the draft to newly stored values and keeps the user's edits. */
export function follow<Fields>(draft: Draft<Fields>, stored: Fields): void {
  draft.typed = merged(draft.opened, draft.typed, stored)
  draft.opened = stored
}

/**
 * Empties a form that stays open after its values were saved. `sent`: a copy of the values when the save began. Fields
 * that the user has changed since then keep their text.
 */
export function emptySaved<Fields extends object>(form: Fields, sent: Fields, blank: Partial<Fields>): void {
  for (const name of Object.keys(blank) as (keyof Fields)[])
    if (form[name] === sent[name]) form[name] = blank[name]!
}

/**
 * Returns the fields of `after` that differ from `before`. A save that sends only these overwrites nothing that was
 * stored elsewhere since the form was opened.
 */
export const changedFields = <Fields extends object>(before: object, after: Fields): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(after).filter(([name, value]) => !isSame(before[name as keyof object], value)),
  ) as Partial<Fields>

function merged<Value>(opened: Value, typed: Value, stored: Value): Value {
  if (isRecord(opened) && isRecord(typed) && isRecord(stored)) {
    const names = new Set([...Object.keys(stored), ...Object.keys(typed)])
    const values = [...names].map((name) => [name, merged(opened[name], typed[name], stored[name])])
    return Object.fromEntries(values.filter(([, value]) => value !== undefined))
  }
  if (hasIds(opened) && hasIds(typed) && hasIds(stored))
    return Object.values(merged(byId(opened), byId(typed), byId(stored))) as Value
  if (isList(opened) && isList(typed) && isList(stored)) {
    // Items without ids are matched by index, which is only safe in a list of a fixed length.
    const { length } = typed
    if (length === opened.length && length === stored.length)
      return typed.map((one, index) => merged(opened[index], one, stored[index])) as Value
  }
  return isSame(opened, typed) ? structuredClone(stored) : typed
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && Object.getPrototypeOf(value) === Object.prototype
const isList = (value: unknown): value is unknown[] => Array.isArray(value)
const hasIds = (value: unknown): value is { id: string }[] =>
  isList(value) && value.every((item) => isRecord(item) && typeof item.id === 'string')
/** The prefix keeps the order of the list: an object sorts names that are numbers. */
const byId = (list: readonly { id: string }[]) =>
  Object.fromEntries(list.map((item) => [`id ${item.id}`, item]))

/** Ignores the order of keys, because the database stores JSON documents in its own order. */
export function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (!one || !other || typeof one !== 'object' || typeof other !== 'object') return false
  const keys = (of: object) => Object.keys(of).filter((key) => of[key as keyof typeof of] !== undefined)
  const names = keys(one)
  return (
    names.length === keys(other).length &&
    names.every((name) => isSame(one[name as keyof typeof one], other[name as keyof typeof other]))
  )
}
