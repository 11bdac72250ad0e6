/** Adds a trainee, who then signs in with a link sent by mail, or with a password set on their card. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { currentDay } from '../../../domain/calendar.ts'
import { PLAN_MONTHS } from '../../../domain/prices.ts'
import { sb } from '../../backend.ts'
import { isThereAlready } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import {
  asStored,
  failureInHebrew,
  fillIn,
  mistakeIn,
  type NewTrainee,
  periodNote,
} from '../../shared/profile/new-trainee.ts'
import { TELL_THEM } from '../../shared/profile/sign-in-help.ts'
import { press } from '../../ui/button.ts'
import type { Dialog } from '../../ui/dialog.ts'
import { changed, update } from '../../ui/draw.ts'
import { bindChange, bindInput, dateField, formEnd, selectField, textField } from '../../ui/field.ts'
import { openSheet } from '../../ui/sheet.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, sorted, trainees, wholePage } from '../people.ts'

/**
 * Offers the first four plans in the order in which `PLAN_MONTHS` lists them. The first is also
 * the form's starting choice, so reordering that table changes both.
 */
const plans = Object.keys(PLAN_MONTHS).slice(0, 4)

/** Keeps what was typed until the page is closed. */
const form: NewTrainee = { name: '', email: '', start: '', end: '', plan: plans[0]! }
/** The start that the form filled in by itself. On another day it fills in the new one. */
let filledIn = ''

const REFUSED = {
  isKnown: 'המייל הזה כבר רשום במערכת.',
  mayNot: 'אין הרשאה להוסיף לקוח. התנתק והתחבר מחדש ונסה שוב.',
}

/**
 * Opens the form for a new trainee. With a `coach`, the title names them and the stored row
 * belongs to them; without one, the row has no `coach_email`. The typed values live outside this
 * function and survive closing, while `state` starts afresh.
 */
export function openAddModal(coach?: Coach): void {
  const state = { mistake: '', isAdding: false }
  if (form.since) fillIn(form, { start: form.since }) // the next trainee has a first day of their own
  // At first both are empty, so today is filled in. If the form opened on May 3 and is opened
  // again on May 4 with that start untouched, it moves to May 4. A start of May 10 chosen by hand
  // no longer equals `filledIn` and is kept.
  if (form.start === filledIn && filledIn !== currentDay()) {
    filledIn = currentDay()
    fillIn(form, { start: filledIn })
  }
  // Each change of a field also clears the error message, which was about the earlier values.
  const fill = (typed: Partial<NewTrainee>) => {
    fillIn(form, typed)
    update(state, { mistake: '' })
  }

  async function addClient(): Promise<void> {
    const trainee = asStored(form)
    // An empty text means no mistake. Only then is the trainee sent, and an error from `insert`
    // lands in the same place under the form.
    state.mistake = mistakeIn(trainee) ?? ''
    if (!state.mistake) {
      // While this is set, `mayClose` refuses to close the sheet, so the answer can't arrive after
      // the form is gone. It is cleared for success and error alike, so the owner can correct the
      // form and try again.
      update(state, { isAdding: true })
      state.mistake = (await insert(trainee, coach)) ?? ''
      state.isAdding = false
    }
    changed()
    if (state.mistake) return
    await sheet.close()
    toast(`${trainee.name} נוסף בהצלחה ✓ · ${TELL_THEM}`, 'ok', { seconds: 8 })
  }

  const title = coach ? `הוסף מתאמן ל${nameOf(coach)}` : 'הוסף לקוח חדש'
  const sheet: Dialog = openSheet(
    { title, mayClose: () => !state.isAdding },
    (): TemplateResult => html`
      <form class="stack" novalidate @submit=${press(addClient)}>
        ${textField({ label: 'שם מלא', placeholder: 'דנה לוי', maxLength: 60, autofocus: true, ...bindInput(form, 'name', fill) })}
        ${textField({ label: 'אימייל', type: 'email', placeholder: 'dana@example.com', maxLength: 120, ...bindInput(form, 'email', fill) })}
        <div class="grid" style="--min: 8.75rem">
          ${dateField({ label: 'תחילת ליווי', yearless: 'last unless soon', ...bindChange(form, 'start', fill) })}
          ${dateField({ label: 'סיום ליווי', yearless: 'next unless recent', ...bindChange(form, 'end', fill) })}
        </div>
        ${periodNote(form, fill)}
        ${selectField({
          label: 'סוג מסלול',
          choices: plans.map((plan) => [plan, plan] as const),
          ...bindChange(form, 'plan', fill),
        })}
        ${formEnd(() => sheet.close(), 'הוסף לקוח', state.mistake, state.isAdding && 'מוסיף...')}
      </form>`,
  )
}

/** Returns the error message, or null if the trainee is stored. */
async function insert(
  { name, email, start, end, plan, since }: NewTrainee,
  coach?: Coach,
): Promise<string | null> {
  const shown = 'email,name,phone,coach_email'
  const period = { coaching_start: start, coaching_end: end, plan_type: plan }
  // `coached_since` and `coach_email` are added only when there is a value. Otherwise the keys are
  // absent and the database decides what goes there.
  const row = {
    email,
    name,
    ...period,
    ...(since && { coached_since: since }),
    ...(coach && { coach_email: coach.email }),
  }
  const { data, error } = await once(sb.from('clients').insert(row).returning(shown))
  // For an address already taken, looks up who has it, so that the message can name them. If no
  // row comes back, the general message from `REFUSED` is used below.
  if (isThereAlready(error)) {
    const { data: known } = await sb.from('clients').select(shown).eq('email', email).maybeOne()
    if (known) return `${known.name || email} כבר קיים במערכת.`
  }
  if (error) return failureInHebrew(error, REFUSED)
  // Drops any row with the same address before adding the new one, since the list may have been
  // reloaded meanwhile and hold it already. Sorting then puts the trainee in the right place.
  trainees.change(wholePage, (all) => sorted([...all.filter((other) => other.email !== email), ...data]))
  return null
}
