/** The form for one row. It stays open until the row is stored, or the owner gives it up. */
import { html } from 'lit-html'
import type { Answer, NewRow } from '../../../backend/client/client.ts'
import { changedFields } from '../../../domain/draft.ts'
import { sb } from '../../backend.ts'
import { refusal } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import type { Dialog } from '../../ui/dialog.ts'
import { update } from '../../ui/draw.ts'
import { formEnd, textField } from '../../ui/field.ts'
import { openSheet } from '../../ui/sheet.ts'
import { toast } from '../../ui/toast.ts'
import { wholePage } from '../people.ts'
import type { Library, Values } from './library.ts'

/**
 * `draft` is one object, changed in place and read again whenever the sheet is drawn. `save` and
 * the sheet refer to each other, which works because `save` runs only on submit, after `sheet` is
 * set.
 */
export function openForm<Row extends { id: number; name: string }, Draft extends { name: string }>(
  { table, rows, one, named, draft: draftOf, fields, values }: Library<Row, Draft>,
  row: Row | null,
): void {
  const draft = draftOf(row)
  const valuesOf = (draft: Draft) => ({ name: draft.name.trim(), ...values(draft) })
  // Taken before any typing, and by the same function as the values to save, so that trimming or
  // rounding alone is no change. A space typed after the name, for example, leaves nothing to
  // save.
  const opened = valuesOf(draft)
  const state = { mistake: '', isSaving: false }
  const type = (change: Partial<Draft>) => {
    Object.assign(draft, change)
    update(state, { mistake: '' })
  }

  const add = (wanted: Values) =>
    once(
      sb
        .from(table)
        .insert(wanted as NewRow<typeof table>)
        .returning(),
    )

  /** Saves only changed values, because the others may have been changed elsewhere while the form was open. */
  async function change(row: Row, wanted: Values): Promise<Answer<unknown[]>> {
    const changes = changedFields(opened, wanted)
    // Without changes no request is sent: the row itself serves as the answer, and `save` goes on
    // as after a real update.
    if (!Object.keys(changes).length) return { data: [row], error: null }
    return sb.from(table).update(changes).eq('id', row.id).returning()
  }

  async function save(): Promise<void> {
    const wanted = valuesOf(draft)
    if (!wanted.name) return showMistake(`יש להזין שם ${one}`)
    // Set before `showMistake`, so that the update it makes already finds the form saving.
    state.isSaving = true
    showMistake('')
    const answer = await (row ? change(row, wanted) : add(wanted))
    state.isSaving = false
    const why = refusal(answer, `ה${one} כבר לא במאגר`)
    if (why !== null) {
      // Refused without an error means that the update matched no row, because it is no longer in
      // the table. Reloading drops it from the list, while the form stays open with the draft.
      if (row && !answer.error) void rows.load(wholePage)
      return showMistake(why)
    }
    const stored = answer.data![0] as Row
    // With rows 3 and 7 in the list, a stored 7 takes its old place and a stored 9 goes to the
    // end, until the reload below brings the table's own order.
    rows.change(wholePage, (now) =>
      now.some(({ id }) => id === stored.id)
        ? now.map((other) => (other.id === stored.id ? stored : other))
        : [...now, stored],
    )
    await sheet.close()
    toast(`${one} ${row ? 'עודכן' : 'נוסף'} ✓`)
    await rows.load(wholePage)
  }

  const showMistake = (mistake: string): void => update(state, { mistake })

  const sheet: Dialog = openSheet(
    {
      title: `${row ? 'ערוך' : 'הוסף'} ${one}`,
      layout: 'side',
      // Closing is refused while a save is running. Otherwise the owner is asked only if the draft
      // differs from `opened`.
      mayClose: () =>
        !state.isSaving &&
        (!Object.keys(changedFields(opened, valuesOf(draft))).length ||
          ask('לצאת בלי לשמור?', { yes: 'יציאה', no: 'הישאר', danger: true })),
    },
    () => html`
      <form class="stack" novalidate @submit=${press(save)}>
        ${textField({
          ...named,
          maxLength: 120,
          autofocus: !row,
          value: draft.name,
          input: (name) => type({ name } as Partial<Draft>),
        })}
        ${fields(draft, type, row)}
        ${formEnd(() => sheet.close(), 'שמור', state.mistake, state.isSaving && 'שומר...')}
      </form>`,
  )
}
