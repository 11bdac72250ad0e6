/**
 * The edits in a form that saves a whole document or row. Another device may change the same data while the form is
 * open. Values that the user has changed in the form win; all others follow the stored data.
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

export const isTyped = ({ opened, typed }: Draft<unknown>): boolean => !isSame(opened, typed)

function merged<Value>(opened: Value, typed: Value, stored: Value): Value {
  if (isRecord(opened) && isRecord(typed) && isRecord(stored)) {
    const names = new Set([...Object.keys(stored), ...Object.keys(typed)])
    const values = [...names].map((name) => [name, merged(opened[name], typed[name], stored[name])])
    return Object.fromEntries(values.filter(([, value]) => value !== undefined))
  }
  // List items are matched by index. That is only safe while no other device has added or removed one.
  if (isList(opened) && isList(typed) && isList(stored)) {
    const { length } = opened
    if (length === stored.length && length <= typed.length)
      return typed.map((one, index) =>
        index < length ? merged(opened[index], one, stored[index]) : one,
      ) as Value
  }
  return isSame(opened, typed) ? structuredClone(stored) : typed
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && Object.getPrototypeOf(value) === Object.prototype
const isList = (value: unknown): value is unknown[] => Array.isArray(value)
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
