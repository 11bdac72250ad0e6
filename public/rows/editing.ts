/**
 * Edits stored data in a form that other devices may change at the same time. The form shows what is stored, except for
 * the fields that the user has changed, and saves only those:
 *
 *   const form = editing(details, fieldsOf)         // `details` comes from `reading()`
 *   // the view:   form.draft(opening)!.typed
 *   // an input:   form.type(opening, { address })
 *   // the button: form.save(opening, (changes, follows) => changePerson('coaches', email, changes, follows))
 */
import type { Answer, Failure } from '../../backend/client/client.ts'
import { changedFields, type Draft, draftOf, follow } from '../../domain/draft.ts'
import { changed, redraw } from '../ui/draw.ts'
import { recordOf } from '../ui/sections.ts'
import { isUnanswered, refusal } from './answers.ts'

interface Source<Of extends object, Data> {
  /** The stored data. Undefined until it has loaded. */
  of(of: Of): Data | undefined
  /** Shows what a save has stored. Needed by `save`. */
  change?(of: Of, next: (data: Data) => Data): void
  /** Loads the data again before a save, for forms that send more than the changed fields. */
  load?(of: Of): Promise<unknown>
  lastFailure?(of: Of): Failure | null
}

interface Options<Fields> {
  /** Converts the form's values to those that are stored, for example without blanks around a text. */
  asStored?(typed: Fields, opened: Fields): Fields
  /** Replaces `follow` for fields that depend on each other. */
  merge?(draft: Draft<Fields>, stored: Fields): void
}

interface Form<Fields, Data> {
  draft: Draft<Fields> | null
  /** The stored data that the draft is based on. */
  followed?: Data
  /** Fields whose last save got no answer. They count as changed until it is known what is stored. */
  unknown: string[]
}

export function editing<Of extends object, Data, Fields extends object>(
  stored: Source<Of, Data>,
  fieldsOf: (data: Data, of: Of) => Fields,
  { asStored = (typed) => typed, merge = follow }: Options<Fields> = {},
) {
  const formOf = recordOf((_of: Of): Form<Fields, Data> => ({ draft: null, unknown: [] }))

  /** The draft, up to date with the stored data. Null until that is loaded. */
  function draft(of: Of): Draft<Fields> | null {
    const form = formOf(of)
    const data = stored.of(of)
    if (data === undefined || data === form.followed) return form.draft
    form.followed = data
    if (form.draft) {
      const kept = only(form.draft.typed, form.unknown)
      merge(form.draft, fieldsOf(data, of))
      Object.assign(form.draft.typed, kept)
      form.unknown = []
    } else form.draft = draftOf(fieldsOf(data, of))
    return form.draft
  }

  /** The fields that the user has changed, with the values to store. */
  function changes(of: Of): Partial<Fields> {
    const now = draft(of)
    if (!now) return {}
    const typed = asStored(now.typed, now.opened)
    return { ...only(typed, formOf(of).unknown), ...changedFields(asStored(now.opened, now.opened), typed) }
  }

  /** Call after a save of these fields that got no answer. */
  function isUnknown(of: Of, sent: Partial<Fields>): void {
    formOf(of).unknown = Object.keys(sent)
  }

  return {
    draft,
    changes,
    isUnknown,

    /** Whether the form has unsaved changes. */
    isTyped: (of: Of): boolean => Object.keys(changes(of)).length > 0,

    /** Call from an input's handler. */
    type(of: Of, change: Partial<Fields>): void {
      const now = draft(of)
      if (now) now.typed = { ...now.typed, ...change }
      changed()
    },

    /** Drops the user's changes: the form shows what is stored. */
    reset(of: Of): void {
      Object.assign(formOf(of), { draft: null, followed: undefined, unknown: [] })
      changed()
    },

    /**
     * Saves the form with `send`, which gets the changes and returns the stored row. What the user types during the save
     * stays, as an unsaved change. For a document that is stored as a whole, `send` also gets all values of the form:
     * the newest stored ones, except for the fields that the user has changed. List items that `send` removes from them
     * stay in the form.
     */
    async save<Row extends Partial<NonNullable<Data>>>(
      of: Of,
      send: (changes: Partial<Fields>, follows: Data, typed: Fields) => PromiseLike<Answer<Row[]>>,
    ): Promise<Answer<Row[]>> {
      await stored.load?.(of)
      const failure = stored.lastFailure?.(of)
      if (failure) return { data: null, error: failure }
      redraw() // the inputs must write to the updated draft from now on
      const now = draft(of)!
      const sent = structuredClone(now.typed)
      const change = changes(of)
      const answer = await send(change, stored.of(of)!, sent)
      if (isUnanswered(answer)) isUnknown(of, change)
      if (refusal(answer, '') === null) {
        formOf(of).unknown = []
        now.opened = sent
        stored.change?.(of, (data) => ({ ...data, ...answer.data![0] }) as Data)
      }
      return answer
    },
  }
}

const only = <Fields extends object>(fields: Fields, names: readonly string[]): Partial<Fields> =>
  Object.fromEntries(names.map((name) => [name, fields[name as keyof Fields]])) as Partial<Fields>
