/** Edits the weekly template: the classes that are created in each week when the owner opens it in the calendar. */
import { html, type TemplateResult } from 'lit-html'
import { emptySaved } from '../../../../domain/draft.ts'
import { counted } from '../../../../domain/numbers.ts'
import { nameAndColor } from '../../../../domain/studio/look.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { reading, together } from '../../../rows/reading.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { weekdays } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { bindChange, bindInput, numberField, selectField, timeField } from '../../../ui/field.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { openWeek } from '../calendar/week.ts'
import { askTemplate, askTypes, type ClassType, colorMark, type Template } from '../classes.ts'
import { coachField, coachText } from '../studio.ts'
import './template.css'
import { openClassTypesManager } from './types.ts'

/**
 * Lists the rows of the weekly template in a sheet, with a form that adds rows and a button on
 * each that removes it. One `Form` object is made per opening; it is both the draft and the key
 * under which `timetable` keeps the loaded types and rows. Adding and removing change the database
 * first and then load `timetable` again under that key, which renews the list. When the sheet
 * closes, the calendar's week is loaded again.
 */
interface Form {
  /**
   * Null until a type is picked. `chosenType` then falls back to the first type.
   */
  type: number | null
  /**
   * An index in `weekdays`, from 0 for Sunday.
   */
  weekday: number
  time: string
  /**
   * Null leaves the choice to the class type, so the row is saved without a coach.
   */
  coach: string | null
  seats: number | null
}
/**
 * Makes a new object on each call. This matters because the form is also the key of its loaded
 * data.
 */
const blank = (): Form => ({ type: null, weekday: 0, time: '08:00', coach: null, seats: null })

/**
 * Loads types and template together, since a line needs both to be drawn. The form is only the key
 * and has no effect on what is asked for.
 */
const timetable = reading((_form: Form) => together({ types: askTypes(), template: askTemplate() }))

/**
 * `types` serves only to check that there are any. The sheet draws the types that `timetable`
 * loads, which may be newer.
 */
export async function openRecurringManager(types: readonly ClassType[]): Promise<void> {
  if (!types.length) {
    toast('קודם הגדר סוגי שיעורים 🎨', 'err')
    return openClassTypesManager()
  }
  const form = blank()
  const note = 'כל שיעור כאן חוזר אוטומטית בכל שבוע. אפשר לערוך/לבטל שיעור בשבוע ספציפי ישירות ביומן.'
  const sheet = openSheet({ title: '🔁 תבנית שבועית קבועה', note }, () => manager(form))
  // Not awaited, so that the function goes straight on to wait for the sheet to close.
  void timetable.load(form)
  await sheet.closed
  await openWeek()
}

const manager = (form: Form): unknown =>
  timetable.view(
    form,
    'התבנית השבועית לא נטענה',
    ({ types, template }) => [
      template.length
        ? html`<ul class="list">${template.map((row) => line(form, row, types))}</ul>`
        : empty({ icon: '🔁', text: 'אין תבנית עדיין — הוסף שיעורים קבועים' }),
      addForm(form, types),
    ],
    5,
  )

/**
 * Draws one row of the template. The title is passed as null, so the name has to come from the
 * class type and not from the row.
 */
function line(form: Form, row: Template, types: readonly ClassType[]): TemplateResult {
  const { name, color } = nameAndColor(types, { ...row, title: null })
  // Used in the visible title and in the button's label, so that two rows of the same class can be
  // told apart by ear too.
  const at = `יום ${weekdays[row.weekday]} ${row.start_time}`
  return listRow({
    title: html`${colorMark(color)}${name} · ${at}`,
    note: `👤 ${row.coach_email ? coachText(row.coach_email) : 'ברירת מחדל'} · ${counted(row.max_trainees, 'מקום אחד', 'מקומות')}`,
    actions: html`<button class="button bare icon" aria-label=${`הסר: ${name}, ${at}`} @click=${press(() => deleteRecurring(form, row))}>${closeIcon}</button>`,
  })
}

/**
 * The select shows the result of `chosenType`, and `addRecurring` saves by the same rule. So the
 * first type, shown before anything is picked, is also the one that gets saved.
 */
function addForm(form: Form, types: readonly ClassType[]): TemplateResult {
  return html`
    <form class="studio-form" novalidate @submit=${press(() => addRecurring(form, types))}>
      <div class="whole">${selectField({
        label: 'סוג שיעור',
        choices: types.map(({ id, name }) => [id, name] as const),
        value: chosenType(form, types)?.id,
        // The coach chosen for another kind of class may not teach this one.
        change: (type) => update(form, { type, coach: null }),
      })}</div>
      ${selectField({
        label: 'יום',
        choices: weekdays.map((name, weekday) => [weekday, name] as const),
        ...bindChange(form, 'weekday'),
      })}
      ${timeField({ label: 'שעה', ...bindChange(form, 'time') })}
      ${coachField(bindChange(form, 'coach'), 'מאמן לפי סוג השיעור')}
      ${numberField({ label: 'תפוסה', placeholder: 'תפוסה (אופ׳)', whole: true, min: 1, ...bindInput(form, 'seats') })}
      <button class="button main whole">+ הוסף לתבנית</button>
    </form>`
}

/** Returns the chosen class type, or the first one if none is chosen or the chosen one was deleted. */
const chosenType = (form: Form, types: readonly ClassType[]): ClassType | undefined =>
  types.find(({ id }) => id === form.type) ?? types[0]

async function addRecurring(form: Form, types: readonly ClassType[]): Promise<void> {
  // A copy, because the form can still be edited while the insert is under way. `emptySaved` later
  // gets both, the live form and what was sent.
  const sent = { ...form }
  const type = chosenType(sent, types)
  if (!type) return toast('קודם הגדר סוגי שיעורים 🎨', 'err')
  // Seats come from the form, then from the type, then 8: an empty field with a default capacity
  // of 12 gives 12. Zero counts as empty at each step. The duration is copied from the type, or is
  // 60 if it has none.
  const row = {
    owner_email: panel.coachEmail,
    class_type_id: type.id,
    weekday: sent.weekday,
    start_time: sent.time,
    duration_min: type.duration_min || 60,
    coach_email: sent.coach,
    max_trainees: sent.seats || type.default_capacity || 8,
  }
  const answer = await once(sb.from('studio_recurring_classes').insert(row))
  // Leaves before the form is emptied, so a failed insert keeps what was entered.
  if (!succeeded(answer)) return
  // The other fields keep their values: the next one is often the same class on another day.
  emptySaved(form, sent, { seats: null })
  await timetable.load(form)
  toast('נוסף לתבנית ✓')
}

/**
 * Takes a row out of the template after a confirmation. The row isn't deleted, only set to
 * inactive.
 */
async function deleteRecurring(form: Form, { id }: Template): Promise<void> {
  const question = 'להסיר מהתבנית? (שיעורים עתידיים שטרם נוצרו לא ייווצרו)'
  if (!(await ask(question, { yes: 'הסר', no: 'השאר', danger: true }))) return
  const answer = await sb
    .from('studio_recurring_classes')
    .update({ active: false })
    .eq('id', id)
    .returning('id')
  if (succeeded(answer, 'השיעור כבר הוסר מהתבנית')) toast('הוסר')
  // Runs after a failure too, so that the list shows the current state if the row was changed
  // elsewhere.
  await timetable.load(form)
}
