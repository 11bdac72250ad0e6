/**
 * Edits stored data in a form that other devices may change at the same time. The form shows what is stored, except for
 * the fields that the user has changed:
 *
 *   const form = editing(details, fieldsOf)         // `details` comes from `reading()`
 *   // the view:   form.draft(opening)!.typed
 *   // an input:   form.type(opening, { address })
 *   // the button: form.save(opening, (typed, follows) => changePerson('coaches', email, typed, follows))
 */
import type { Answer } from '../../backend/client/client.ts'
import { type Draft, draftOf, follow, isTyped } from '../../domain/draft.ts'
import { changed, redraw } from '../ui/draw.ts'
import { recordOf } from '../ui/sections.ts'
import { refusal } from './answers.ts'
import type { reading } from './reading.ts'

type Source<Of extends object, Data> = Pick<
  ReturnType<typeof reading<Of, Data>>,
  'of' | 'load' | 'lastFailure' | 'change'
>

interface Form<Fields, Data> {
  draft: Draft<Fields> | null
  /** The stored data that the draft is based on. */
  followed?: Data
}

/** `merge` replaces `follow` for fields that depend on each other. */
export function editing<Of extends object, Data, Fields>(
  stored: Source<Of, Data>,
  fieldsOf: (data: Data, of: Of) => Fields,
  merge: (draft: Draft<Fields>, stored: Fields) => void = follow,
) {
  const formOf = recordOf((_of: Of): Form<Fields, Data> => ({ draft: null }))

  /** The draft, up to date with the stored data. Null until that is loaded. */
  function draft(of: Of): Draft<Fields> | null {
    const form = formOf(of)
    const data = stored.of(of)
    if (data === undefined || data === form.followed) return form.draft
    form.followed = data
    if (form.draft) merge(form.draft, fieldsOf(data, of))
    else form.draft = draftOf(fieldsOf(data, of))
    return form.draft
  }

  return {
    draft,

    /** Whether the form has unsaved changes. */
    isTyped(of: Of): boolean {
      const form = formOf(of)
      return !!form.draft && isTyped(form.draft)
    },

    /** Call from an input's handler. */
    type(of: Of, change: Partial<Fields>): void {
      const form = formOf(of)
      if (form.draft) form.draft.typed = { ...form.draft.typed, ...change }
      changed()
    },

    /** Drops the user's changes: the form shows what is stored. */
    reset(of: Of): void {
      Object.assign(formOf(of), { draft: null, followed: undefined })
      changed()
    },

    /**
     * Saves the form with `send`, which returns the stored row. Loads the data again first: `send` gets the newest values
     * of the fields that the user hasn't changed. What the user types during the save stays, as an unsaved change, and so
     * do list items that `send` removes.
     */
    async save(
      of: Of,
      send: (typed: Fields, follows: Data) => PromiseLike<Answer<NonNullable<Data>[]>>,
    ): Promise<Answer<NonNullable<Data>[]>> {
      await stored.load(of)
      const failure = stored.lastFailure(of)
      if (failure) return { data: null, error: failure }
      redraw() // the inputs must write to the updated draft from now on
      const now = draft(of)!
      const sent = structuredClone(now.typed)
      const answer = await send(sent, stored.of(of)!)
      if (refusal(answer, '') === null) {
        now.opened = sent
        stored.change(of, () => answer.data![0]!)
      }
      return answer
    },
  }
}
