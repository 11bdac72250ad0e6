/** The trainee's hormone cycle: status, goal, start date, protocol and compounds. The trainee can read all of it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import {
  type Compound,
  CYCLE_GOALS,
  CYCLE_STATUS,
  compoundsOf,
  cycleGoalWord,
  statusWord,
} from '../../../../domain/cycle.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { editing } from '../../../rows/editing.ts'
import { newRequestKey, once } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import {
  bindChange,
  bindInput,
  dateField,
  numberField,
  selectField,
  textArea,
  textField,
} from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { closeIcon, plusIcon } from '../../../ui/icons.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { readNumber } from '../../../ui/numbers.ts'
import type { Change } from '../../../ui/records.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { type Card, watchEditor } from '../../card.ts'
import { accepted, mayChange, requireChange } from '../../edit-rights.ts'
import './cycle.css'

type Cycle = Tables['cycles']['row']

/**
 * Holds the trainee's one current cycle, or null if there is none. Null is a loaded answer here,
 * and the form then shows its defaults.
 */
const cycles = reading((card: Card) => sb.from('cycles').select().eq('client_email', card.email).maybeOne())
/**
 * Keeps what the coach types apart from the stored cycle, with fieldsOf turning the stored row
 * into the form's fields.
 */
const form = editing(cycles, fieldsOf)
watchEditor(form.isTyped)

/**
 * The id is made here, before anything is saved, because typing and removing find their row by it.
 * Names can't serve for that: new rows all have an empty one.
 */
const newCompound = (): Compound => ({ id: newRequestKey(), name: '', dose: '', inj_per_week: '' })
/** The rows shown in an empty table. They keep their ids when the cycle is loaded again. */
const emptyRows = [newCompound(), newCompound()]

type Fields = ReturnType<typeof fieldsOf>
/**
 * Fills the form from the stored cycle, or from defaults without one: "natural", "general", today
 * and two empty rows. An empty goal also becomes "general", while the other texts are replaced
 * only when null.
 */
function fieldsOf(cycle: Cycle | null) {
  const compounds = compoundsOf(cycle?.compounds)
  return {
    status: cycle?.status ?? 'natural',
    goal: cycle?.goal || 'general',
    start: cycle?.start_date ?? currentDay(),
    details: cycle?.details ?? '',
    compounds: compounds.length ? compounds : emptyRows,
  }
}

export const cycleSection: Section<Card> = {
  id: 'cycle',
  jump: '🔄 סייקל',
  view(card) {
    return fold({
      id: 'cycle',
      icon: '🔄',
      title: html`הסייקל שלי${form.isTyped(card) ? html` <span class="chip warn">לא נשמר</span>` : nothing}`,
      summary: cycles.gist(
        card,
        (stored) =>
          stored &&
          [statusWord(stored.status), stored.goal && cycleGoalWord(stored.goal)].filter(Boolean).join(' · '),
      ),
      editor: true,
      // This is the function below, not this method: a method's name is not in scope in its own
      // body.
      body: () => cycles.view(card, 'הסייקל לא נטען', (stored) => view(card, stored)),
    })
  },
  load: cycles.load,
}

const statuses = Object.entries(CYCLE_STATUS)
const goals = Object.entries(CYCLE_GOALS)

/**
 * Draws the form. The fields show the draft; the stored cycle only decides whether there is
 * something to end and when it was last updated.
 */
function view(card: Card, stored: Cycle | null): TemplateResult {
  const { typed } = form.draft(card)!
  // Locking disables the whole fieldset, and with it each field inside, and takes away the buttons
  // that save, end, add or remove.
  const isLocked = !mayChange(card.email)
  const type = (change: Partial<Fields>) => form.type(card, change)
  // The button that ends the cycle needs its type, or a press would submit the form and save.
  // Changes to the compounds are applied to the list in the draft at that moment, not to the one
  // drawn here, so a second change before the next drawing doesn't undo the first.
  return html`
    <form class="stack" novalidate @submit=${press(() => saveCycleForClient(card))}>
      <fieldset class="stack" ?disabled=${isLocked}>
        <div class="grid">
          ${selectField({ label: 'סטטוס', choices: statuses, ...bindChange(typed, 'status', type) })}
          ${selectField({ label: 'מטרה', choices: goals, ...bindChange(typed, 'goal', type) })}
          ${dateField({ label: 'תאריך התחלה', yearless: 'last unless soon', ...bindChange(typed, 'start', type) })}
        </div>
        ${textArea({
          label: 'פרוטוקול / פרטים (גלויים גם למתאמן)',
          placeholder: 'הערות כלליות על הסייקל...',
          ...bindInput(typed, 'details', type),
        })}
        ${typed.status === 'natural' ? nothing : compoundRows(typed.compounds, isLocked, (change) => type({ compounds: change(form.draft(card)!.typed.compounds) }))}
      </fieldset>
      ${
        isLocked
          ? nothing
          : html`
        <div class="buttons">
          ${stored ? html`<button type="button" class="button" @click=${press(() => endCycleForClient(card))}>סיים & העבר להיסטוריה</button>` : nothing}
          <button class=${`button ${form.isTyped(card) ? 'main' : ''}`}>שמור סייקל</button>
        </div>`
      }
      ${stored ? html`<small class="quiet">עודכן: ${date((stored.updated_at ?? stored.created_at)!)}</small>` : nothing}
    </form>`
}

/**
 * Draws the table of compounds. It stores nothing itself: each edit is passed to `change` as a
 * function from the current list to a new one.
 */
function compoundRows(
  compounds: readonly Compound[],
  isLocked: boolean,
  change: (next: Change<Compound[]>) => void,
): TemplateResult {
  const row = (compound: Compound) => {
    // Replaces only the row with this id, by a copy with the changed part. Typing a dose in the
    // second row leaves the first as it was.
    const type = (part: Partial<Compound>) =>
      change((now) => now.map((one) => (one.id === compound.id ? { ...one, ...part } : one)))
    // The number is stored as text, so it is converted both ways: "2" shows as 2, and a cleared
    // field is stored as an empty text. Text that isn't a number leaves the field empty instead of
    // showing NaN.
    const injections = readNumber(compound.inj_per_week)
    // The last row has no button to remove it, so the table keeps at least one row to type in.
    return html`
      <li>
        ${textField({ label: 'שם החומר', placeholder: 'טסטוסטרון E...', ...bindInput(compound, 'name', type) })}
        ${textField({ label: 'מינון', placeholder: '250mg', ...bindInput(compound, 'dose', type) })}
        ${numberField({
          label: 'זריקות/שבוע',
          placeholder: '2',
          value: Number.isNaN(injections) ? null : injections,
          input: (count) => type({ inj_per_week: String(count ?? '') }),
        })}
        ${
          compounds.length > 1 && !isLocked
            ? html`<button type="button" class="button bare icon" title="הסר" aria-label="הסר" @click=${() => change((now) => now.filter(({ id }) => id !== compound.id))}>${closeIcon}</button>`
            : nothing
        }
      </li>`
  }
  return html`
    <div class="head">
      <h3>טבלת חומרים</h3>
      ${
        isLocked
          ? nothing
          : html`
        <button
          type="button" class="button" aria-label="＋ הוסף חומר" @click=${() => change((now) => [...now, newCompound()])}
        >${plusIcon} הוסף חומר</button>`
      }
    </div>
    <ul class="compounds">${eachRow(compounds, row)}</ul>`
}

/** Saves the cycle. With the status "natural" the compounds are hidden, but still saved. */
async function saveCycleForClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  // Sends the whole form, not only what changed. A cleared start date becomes today. Rows with
  // nothing filled in are dropped, so two untouched rows are saved as an empty list, but a row
  // with only a dose is kept.
  const answer = await form.save(card, (_changes, _follows, { status, goal, start, details, compounds }) =>
    sb.rpc('save_cycle', {
      p_client: card.email,
      p_status: status,
      p_goal: goal,
      p_details: details.trim(),
      p_start: start || currentDay(),
      p_compounds: compoundsOf(compounds).filter(
        ({ name, dose, inj_per_week }) => name || dose || inj_per_week,
      ),
    }),
  )
  if (accepted(answer)) toast('סייקל נשמר ✓')
}

/**
 * Ends the stored cycle after the coach confirms. The request names only the trainee, so it
 * carries nothing from the form.
 */
async function endCycleForClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  if (!(await ask('לסיים את הסייקל הנוכחי ולהעביר להיסטוריה?', { yes: 'סיים' }))) return
  const answer = await once(sb.rpc('end_cycle', { p_client: card.email }))
  // The cycle may have been ended elsewhere in the meantime. Loading again replaces the outdated
  // one on the screen.
  if (!succeeded(answer, 'הסייקל כבר הסתיים')) return void cycles.load(card)
  // Shows the end without another load: with null, the button to end the cycle and the date of the
  // last update disappear.
  cycles.change(card, () => null)
  // Comes after the stored cycle is cleared, so that the form doesn't keep the fields of the ended
  // one.
  form.reset(card)
  toast('סייקל הועבר להיסטוריה ✓')
}
