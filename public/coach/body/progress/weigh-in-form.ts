/** The form for a new weigh-in: one at home, or a meeting with body fat and all circumferences. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isBodyFat, isWeight } from '../../../../domain/body.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { storeRow } from '../../../rows/latest.ts'
import { hasWrongGirth, isMeant } from '../../../shared/measuring/doubts.ts'
import { press } from '../../../ui/button.ts'
import { changed, update } from '../../../ui/draw.ts'
import { bindChange, bindInput, dateField, formEnd, numberField, textField } from '../../../ui/field.ts'
import { recordOf } from '../../../ui/sections.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { type Card, watchEditor } from '../../card.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { girthInputs } from '../measurements/form.ts'
import { type Girths, measured } from '../measurements/measurements.ts'
import { followWeight, progress, putWeighIn, TYPE_WORDS, type WeighInType } from './weigh-ins.ts'

/**
 * Draws the form for a new weigh-in and saves what was typed. Each card has its own form state,
 * while the selected type is shared by all cards. Every edit replaces the draft with a new object,
 * which lets `saveWeighIn` see by identity whether the coach typed on during the save. Saving
 * checks the values, stores the weigh-in together with its circumferences, and then brings the
 * lists and the current weight on the card up to date.
 */
interface Typed {
  date: string
  weight: number | null
  fat: number | null
  notes: string
  girths: Girths
}

/**
 * Open and typed are separate states: a form that was opened but not touched doesn't count as
 * unsaved.
 */
interface Form {
  isOpen: boolean
  /** Null while nothing is typed. */
  typed: Typed | null
}

/**
 * Drawing and saving each call this for the card and rely on getting the same object back.
 */
const formOf = recordOf((_card: Card): Form => ({ isOpen: false, typed: null }))

// Runs once, when the module loads. Switching the type alone leaves the draft null, so it doesn't
// count as unsaved work.
watchEditor((card) => formOf(card).typed !== null)

/** The selected type. Kept for the next trainee, because coaches often record several meetings in a row. */
let chosenType: WeighInType = 'home'

/**
 * The defaults are made anew on each call and not stored. An untouched form left open past
 * midnight thus moves to the new day at its next draw, while the first edit fixes the date in the
 * draft.
 */
const typedIn = (form: Form): Typed =>
  form.typed ?? { date: currentDay(), weight: null, fat: null, notes: '', girths: {} }

export function weighInForm(card: Card): TemplateResult {
  const form = formOf(card)
  // Opening and cancelling both discard the draft, so the form starts empty each time.
  const show = (isOpen: boolean) => () => update(form, { isOpen, typed: null })
  if (!form.isOpen) return html`<button class="button" @click=${show(true)}>הוסף רשומה</button>`
  const typed = typedIn(form)
  // Merges into the draft as it is now, not into `typed` from the last draw. If weight 80 and then
  // fat 15 arrive before a redraw, both are kept. The circumferences below are merged in the same
  // way, one level deeper.
  const type = (change: Partial<Typed>) => update(form, { typed: { ...typedIn(form), ...change } })
  const isMeeting = chosenType === 'meeting'
  return html`
    <form class="stack weigh-in-form" novalidate @submit=${press(() => saveWeighIn(card))}>
      <h3>הוסף רשומה</h3>
      ${choice<WeighInType>({
        label: 'סוג',
        unseen: true,
        chosen: chosenType,
        choices: [
          ['home', TYPE_WORDS.home],
          ['meeting', TYPE_WORDS.meeting],
        ],
        choose: chooseType,
      })}
      <p class="quiet">${
        isMeeting
          ? 'פגישה: משקל, אחוז שומן וכל ההיקפים.'
          : 'שקילה ביתית: משקל בלבד. אחוז שומן רק אם הערכת אותו מתמונות.'
      }</p>
      <div class="grid values">
        ${dateField({ label: 'תאריך', yearless: 'last', max: currentDay(), ...bindChange(typed, 'date', type) })}
        ${numberField({ label: 'משקל (ק"ג)', placeholder: '—', ...bindInput(typed, 'weight', type) })}
        ${numberField({
          label: isMeeting ? '% שומן' : '% שומן משוער מתמונות',
          placeholder: isMeeting ? '—' : 'אופציונלי',
          ...bindInput(typed, 'fat', type),
        })}
        ${textField({ label: 'הערות', placeholder: 'אופציונלי', ...bindInput(typed, 'notes', type) })}
      </div>
      ${
        isMeeting
          ? html`
        <h3>היקפים (ס״מ)</h3>
        ${girthInputs(
          card,
          typed.girths,
          (name) => name,
          (change) => type({ girths: { ...typedIn(form).girths, ...change } }),
        )}`
          : nothing
      }
      ${formEnd(show(false), 'שמור רשומה')}
    </form>`
}

/** Keeps all typed values, even circumferences that the new type hides. */
function chooseType(type: WeighInType): void {
  chosenType = type
  // `chosenType` is a plain variable outside the form's state, so the redraw has to be requested
  // here.
  changed()
}

/** Sends only the filled fields, so that empty ones keep the values already stored for that day. */
async function saveWeighIn(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  const form = formOf(card)
  // The type and the draft are taken before the first wait, because the coach can switch or type
  // on while the question and the save are running.
  const type = chosenType
  const sent = form.typed
  const { date, weight, fat, notes, girths } = typedIn(form)
  // One of the two values is enough: a date with 18% body fat and no weight passes. A 0 counts as
  // not filled in.
  if (!date || !(weight || fat)) return toast('יש להזין תאריך ולפחות משקל או % שומן', 'err')
  if (weight && !isWeight(weight)) return toast('משקל לא תקין', 'err')
  if (fat && !isBodyFat(fat)) return toast('% שומן לא תקין', 'err')
  // Circumferences left over from a switch back to a home weigh-in are neither checked here nor
  // sent below.
  if (type === 'meeting' && hasWrongGirth(girths)) return
  // This may wait for the coach's answer, so it comes after the checks that can reject the input
  // outright.
  if (weight && !(await isMeant(weight, date, progress.of(card) ?? []))) return
  // Trainee and date together identify the day's row in both tables, so a second save for that day
  // changes it instead of adding another.
  const day = { client_email: card.email, date }
  const { coachEmail: coach_email } = panel
  const weighIn = {
    coach_email,
    entry_type: type,
    ...(weight ? { weight } : {}),
    ...(fat ? { body_fat_pct: fat } : {}),
    ...(notes.trim() ? { notes: notes.trim() } : {}),
  }
  // Keeps positive values only: 82, null and 0 leave one pair. For a home weigh-in the list is
  // empty, and then no circumference row is sent at all.
  const taken = type === 'meeting' ? Object.entries(girths).filter(([, value]) => value && value > 0) : []
  const measurement = { ...day, coach_email, ...Object.fromEntries(taken) }
  const answer = await storeRow('progress_entries', day, weighIn, {
    follows: progress.of(card)?.find((known) => known.date === date),
    ifNew: {},
    also: taken.length ? [sb.from('body_measurements').upsert(measurement, ['client_email', 'date'])] : [],
    newer: (now) => putWeighIn(card, now),
  })
  if (!accepted(answer)) return
  // A save with only body fat leaves the weight alone, so there is nothing to read again.
  if (weight) await followWeight(card)
  // The same object means that nothing was typed during the save, so the form is emptied and
  // closed. Otherwise it stays open with the newer draft.
  if (form.typed === sent) Object.assign(form, { typed: null, isOpen: false })
  putWeighIn(card, answer.data[0]!)
  // Not awaited, so the confirmation appears at once. The reload matters beyond the
  // circumferences, since they also decide the type of weigh-ins stored without one.
  if (taken.length) void measured.load(card)
  const done = type === 'meeting' ? 'פגישה נשמרה ✓' : 'שקילה נשמרה ✓'
  toast(done + (taken.length ? ` · ${counted(taken.length, 'היקף אחד', 'היקפים')}` : ''))
}
