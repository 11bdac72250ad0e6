/**
 * What is typed into a form that stores a whole document or row. It may stay open while another device changes the same
 * data: a value that differs from how the form was opened is the form's, and all others are the stored ones.
 */
export interface Draft<Fields> {
  /** As stored when the form last read it. */
  opened: Fields
  /** Shares nothing with `opened`: it may be edited in place. */
  typed: Fields
}

export const draftOf = <Fields>(stored: Fields): Draft<Fields> => ({
  opened: stored,
  typed: structuredClone(stored),
})

/** Shows what is stored by now, and keeps what was typed. */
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
  // The members of a list are told by their places, unless another device has added or removed one.
  if (isList(opened) && isList(typed) && isList(stored)) {
    const { length } = opened
    if (length === stored.length && length <= typed.length)
      return typed.map((one, place) =>
        place < length ? merged(opened[place], one, stored[place]) : one,
      ) as Value
  }
  return isSame(opened, typed) ? structuredClone(stored) : typed
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && Object.getPrototypeOf(value) === Object.prototype
const isList = (value: unknown): value is unknown[] => Array.isArray(value)
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
