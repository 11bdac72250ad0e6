/** The sheet for a measurement, to add a new one or to correct one. */
import { html, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { changedFields } from '../../../../domain/draft.ts'
import { storeRow } from '../../../rows/latest.ts'
import { hasWrongGirth } from '../../../shared/measuring/doubts.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { bindChange, bindInput, dateField, formEnd, numberField, textField } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import {
  type Girths,
  MEASUREMENT_COLUMNS,
  type Measurement,
  measuredOn,
  measurementColumns,
  putMeasurement,
} from './measurements.ts'

/**
 * The working copy behind one open sheet. The inputs write into it through `type` in `view`, and
 * `saveMeasurement` reads it, so the trainee's loaded rows stay as they are until a save is
 * accepted.
 */
interface Form {
  /**
   * Optional because the form has to exist before `openSheet` runs: the callbacks passed there
   * already refer to it.
   */
  sheet?: Dialog
  card: Card
  /** The measurement to correct. Undefined for a new one. */
  row?: Measurement
  date: string
  notes: string
  girths: Girths
  /**
   * Set by the first edit and not set back, so typing the old value again still counts as a
   * change.
   */
  isChanged: boolean
}

export function openMeasurementForm(card: Card, row?: Measurement): void {
  if (!requireChange(card.email)) return
  const form: Form = {
    card,
    row,
    date: row?.date ?? currentDay(),
    notes: row?.notes ?? '',
    girths: Object.fromEntries(MEASUREMENT_COLUMNS.map(([girth]) => [girth, row?.[girth] ?? null])),
    isChanged: false,
  }
  form.sheet = openSheet(
    {
      title: row ? '✏️ עריכת מדידה' : '+ מדידה חדשה',
      // An untouched form closes without a question. After an edit, the answer to `ask` decides.
      mayClose: () =>
        !form.isChanged || ask('לסגור בלי לשמור את המדידה?', { yes: 'סגור', no: 'המשך', danger: true }),
    },
    () => view(form),
  )
}

/** Number fields for a trainee's circumferences, used here and in the form for a meeting. */
export const girthInputs = (
  { trainee }: Card,
  girths: Girths,
  label: (name: string) => string,
  type: (change: Girths) => void,
): TemplateResult => html`
  <div class="grid measured-girths">${measurementColumns(trainee).map(([girth, name]) =>
    numberField({
      label: label(name),
      placeholder: '—',
      value: girths[girth] ?? null,
      input: (value) => type({ [girth]: value }),
    }),
  )}</div>`

/**
 * Each edit goes through `type`, which also marks the form as changed. It replaces whole
 * properties, so a circumference has to be merged into the existing `girths` first, or the others
 * would be lost.
 */
function view(form: Form): TemplateResult {
  const type = (change: Partial<Form>) => update(form, { ...change, isChanged: true })
  return html`
    <form class="stack" novalidate @submit=${press(() => saveMeasurement(form))}>
      ${dateField({ label: 'תאריך', yearless: 'last', max: currentDay(), ...bindChange(form, 'date', type) })}
      ${girthInputs(
        form.card,
        form.girths,
        (name) => `${name} (ס"מ)`,
        (change) => type({ girths: { ...form.girths, ...change } }),
      )}
      ${textField({ label: 'הערות', placeholder: 'הערה אופציונלית...', ...bindInput(form, 'notes', type) })}
      ${formEnd(() => form.sheet?.leave(), 'שמור מדידה')}
    </form>`
}

/**
 * The baseline for a new measurement: a field left blank equals its null here, so it doesn't count
 * as changed and can't blank out what is already stored for that day.
 */
const EMPTY = Object.fromEntries([['notes'], ...MEASUREMENT_COLUMNS].map(([column]) => [column, null]))

/** Saves what was changed. Another device may have stored a measurement for the day: a new one is added to it. */
async function saveMeasurement(form: Form): Promise<void> {
  const { card, row, date, notes, girths } = form
  // The sheet may have been open for a while, so the right to edit is tested again before saving.
  if (!requireChange(card.email)) return
  if (!date) return toast('יש לבחור תאריך', 'err')
  if (hasWrongGirth(girths)) return
  // Notes of only spaces become null. The date counts as a change only in a correction; for a new
  // measurement it is part of the key below.
  const typed: Partial<Measurement> = { notes: notes.trim() || null, ...girths, ...(row && { date }) }
  const newer = (now: Measurement) => putMeasurement(card, now)
  // A correction is found by its id, so its date can be changed. A new measurement is found by
  // trainee and day.
  const answer = await storeRow(
    'body_measurements',
    row ? { id: row.id } : { client_email: card.email, date },
    { coach_email: panel.coachEmail, ...changedFields(row ?? EMPTY, typed) },
    { follows: row ?? measuredOn(card, date), ifNew: row ? undefined : {}, newer },
  )
  // A refused save leaves the sheet open, with everything that was typed.
  if (!accepted(answer)) return
  putMeasurement(card, answer.data[0]!)
  void form.sheet?.close()
  toast('מדידה נשמרה ✓')
}
