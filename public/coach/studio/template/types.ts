/** Edits the types of classes that a studio offers: name, colour, usual coach, capacity and duration. */
import { html, type TemplateResult } from 'lit-html'
import { emptySaved } from '../../../../domain/draft.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { bindChange, bindInput, numberField, textField } from '../../../ui/field.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { openWeek } from '../calendar/week.ts'
import { askTypes, type ClassType, colorMark } from '../classes.ts'
import { coachField, coachText } from '../studio.ts'
import './template.css'

/**
 * Lists a studio's class types in a sheet and lets the owner add or delete them. Each opening
 * makes a `Form` that holds the draft and is the key for the list in `classTypes`; the picked
 * colour lives outside it and so outlasts the sheet. Adding and deleting write to
 * `studio_class_types` and then load the list again under the same key. Once the sheet has closed,
 * the calendar's week is loaded again too. Each colour here is a CSS value with the name that
 * screen readers announce.
 */
const CLASS_COLORS = [
  ['#6d8cff', 'כחול'],
  ['#8b5cf6', 'סגול'],
  ['#10b981', 'ירוק'],
  ['#f59e0b', 'כתום'],
  ['#ef4444', 'אדום'],
  ['#ec4899', 'ורוד'],
  ['#06b6d4', 'טורקיז'],
  ['#84cc16', 'ליים'],
  ['#a3559f', 'שזיף'],
] as const

/** The colour picked last. The form starts with it while the page is open. */
let color: string = CLASS_COLORS[0][0]

interface Form {
  name: string
  /**
   * Null saves the type without a usual coach.
   */
  coach: string | null
  seats: number | null
  minutes: number | null
}
/**
 * Serves both as the start of a new form and as the values that the fields return to after saving.
 * Each call makes a new object, as the form is also a key.
 */
const blank = (): Form => ({ name: '', coach: null, seats: 8, minutes: 60 })

/**
 * The form only tells one opening of the sheet from another; the request doesn't depend on it.
 */
const classTypes = reading((_form: Form) => askTypes())

export async function openClassTypesManager(): Promise<void> {
  const form = blank()
  const sheet = openSheet(
    {
      title: '🎨 סוגי שיעורים',
      // Only a typed name counts as unsaved work: changed seats, minutes, coach or colour don't
      // raise the question. Saving empties the name, so the sheet then closes without asking.
      mayClose: () =>
        !form.name.trim() ||
        ask('לסגור בלי להוסיף?\nמה שמילאת לא יישמר.', { yes: 'סגור', no: 'המשך למלא', danger: true }),
    },
    () => manager(form),
  )
  // Not awaited: the sheet is already open, and `manager` draws the list from this reading.
  void classTypes.load(form)
  await sheet.closed
  await openWeek()
}

/**
 * The form follows the list even when there are no types yet, since this is where the first one is
 * made.
 */
const manager = (form: Form): unknown =>
  classTypes.view(
    form,
    'סוגי השיעורים לא נטענו',
    (types) => [
      types.length
        ? html`<ul class="list">${types.map((type) => line(form, type))}</ul>`
        : empty({ icon: '🎨', text: 'אין סוגי שיעורים עדיין' }),
      addForm(form),
    ],
    5,
  )

const line = (form: Form, type: ClassType) =>
  listRow({
    title: html`${colorMark(type.color)}${type.name}`,
    note: `👤 ${type.default_coach_email ? coachText(type.default_coach_email) : '—'} · תפוסה ${type.default_capacity} · ${type.duration_min}דק׳`,
    actions: html`<button class="button bare icon" aria-label=${`מחק: ${type.name}`} @click=${press(() => deleteClassType(form, type))}>${closeIcon}</button>`,
  })

/**
 * The colour buttons need `type="button"`, or a click on one would submit the form. `color` is a
 * plain variable outside the form, so its handler calls `changed` itself to have the new choice
 * drawn.
 */
function addForm(form: Form): TemplateResult {
  return html`
    <form class="studio-form" novalidate @submit=${press(() => addClassType(form))}>
      <div class="whole">${textField({ label: 'שם השיעור', placeholder: 'למשל: פילאטיס', maxLength: 60, ...bindInput(form, 'name') })}</div>
      <div class="whole">${coachField(bindChange(form, 'coach'), '— מאמן ברירת מחדל —')}</div>
      ${numberField({ label: 'תפוסה', placeholder: 'תפוסה', whole: true, min: 1, ...bindInput(form, 'seats') })}
      ${numberField({ label: 'משך', placeholder: 'משך', unit: 'דק׳', whole: true, min: LEAST_MINUTES, ...bindInput(form, 'minutes') })}
      <div class="colors whole" role="radiogroup" aria-label="צבע">${CLASS_COLORS.map(
        ([value, name]) => html`
        <button
          type="button" role="radio" aria-label=${name} aria-checked=${value === color} style=${`--class-color: ${value}`}
          @click=${() => {
            color = value
            changed()
          }}
        ></button>`,
      )}</div>
      <button class="button main whole">+ הוסף סוג שיעור</button>
    </form>`
}

/**
 * Shared by the field's minimum and the check before saving, so the two can't drift apart. It is
 * declared below `addForm`, which works because that function runs only after the module has
 * loaded.
 */
const LEAST_MINUTES = 15

async function addClassType(form: Form): Promise<void> {
  const sent = { ...form }
  const name = sent.name.trim()
  if (!name) return toast('הזן שם שיעור', 'err')
  // Empty and zero minutes pass, because they become 60 below. So 10 is refused, 15 is accepted,
  // and 0 is saved as 60.
  if (sent.minutes && sent.minutes < LEAST_MINUTES) return toast(`לפחות ${LEAST_MINUTES}`, 'err')
  // `color` comes from the module, not from the copy of the form. Empty or zero seats become 8.
  const row = {
    owner_email: panel.coachEmail,
    name,
    color,
    default_coach_email: sent.coach,
    default_capacity: sent.seats || 8,
    duration_min: sent.minutes || 60,
  }
  const answer = await once(sb.from('studio_class_types').insert(row))
  if (!succeeded(answer)) return
  // Comes after the check for failure, so a failed insert keeps the entries. The colour isn't part
  // of the form and stays picked for the next type.
  emptySaved(form, sent, blank())
  await classTypes.load(form)
  toast('סוג שיעור נוסף ✓')
}

/**
 * Deletes the type's row itself, unlike a template row, which is only set to inactive. The
 * question warns about templates because they go with the type, though this function sends no
 * request for them.
 */
async function deleteClassType(form: Form, { id }: ClassType): Promise<void> {
  const question = 'למחוק סוג שיעור? (תבניות שמשתמשות בו יימחקו)'
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const answer = await sb.from('studio_class_types').delete().eq('id', id).returning('id')
  if (succeeded(answer, 'סוג השיעור כבר נמחק')) toast('נמחק')
  // Also runs when the deletion failed, so a type that is already gone disappears from the list.
  await classTypes.load(form)
}
