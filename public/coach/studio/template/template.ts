/** Edits the weekly template: the classes that are created in each week when the owner opens it in the calendar. */
import { html, type TemplateResult } from 'lit-html'
import { emptySaved } from '../../../../domain/draft.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { weekdays } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { selectField } from '../../../ui/field.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { openWeek } from '../calendar/week.ts'
import { type ClassType, colorMark, type Template, typeOf } from '../classes.ts'
import { coachChoices, coachText, studio, studioCoaches } from '../studio.ts'
import { NO_STUDIO_ACCESS, seatsField, startField, timetable, tooFew, typeChoices } from './form.ts'
import './template.css'
import { counted } from '../../../../domain/numbers.ts'
import { openClassTypesManager } from './types.ts'

interface Form {
  type: number | null
  weekday: number
  time: string
  coach: string | null
  seats: number | null
}
const blank = (): Form => ({ type: null, weekday: 0, time: '08:00', coach: null, seats: null })

export async function openRecurringManager(types: readonly ClassType[]): Promise<void> {
  if (!types.length) {
    toast('קודם הגדר סוגי שיעורים 🎨', 'err')
    return openClassTypesManager()
  }
  const form = blank()
  const note = 'כל שיעור כאן חוזר אוטומטית בכל שבוע. אפשר לערוך/לבטל שיעור בשבוע ספציפי ישירות ביומן.'
  const sheet = openSheet({ title: '🔁 תבנית שבועית קבועה', note }, () => manager(form))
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
      studioCoaches.view(studio, 'רשימת המאמנים לא נטענה', (coaches) => addForm(form, types, coaches)),
    ],
    5,
  )

function line(form: Form, row: Template, types: readonly ClassType[]): TemplateResult {
  const type = typeOf(types, row)
  const name = type?.name ?? 'שיעור'
  const at = `יום ${weekdays[row.weekday]} ${row.start_time}`
  return listRow({
    title: html`${colorMark(type?.color ?? '#888')}${name} · ${at}`,
    note: `👤 ${row.coach_email ? coachText(row.coach_email) : 'ברירת מחדל'} · ${counted(row.max_trainees, 'מקום אחד', 'מקומות')}`,
    actions: html`<button class="button bare icon" aria-label=${`הסר: ${name}, ${at}`} @click=${press(() => deleteRecurring(form, row))}>${closeIcon}</button>`,
  })
}

function addForm(
  form: Form,
  types: readonly ClassType[],
  coaches: readonly { coach_email: string }[],
): TemplateResult {
  const type = (values: Partial<Form>) => update(form, values)
  return html`
    <form class="studio-form" novalidate @submit=${press(() => addRecurring(form, types))}>
      <div class="whole">${selectField({
        label: 'סוג שיעור',
        value: chosenType(form, types)?.id,
        choices: typeChoices(types),
        change: (type_) => type({ type: type_ }),
      })}</div>
      ${selectField({
        label: 'יום',
        value: form.weekday,
        choices: weekdays.map((name, weekday) => [weekday, name] as const),
        change: (weekday) => type({ weekday }),
      })}
      ${startField(form.time, (time) => type({ time }))}
      ${selectField({
        label: 'מאמן',
        value: form.coach,
        choices: [[null, 'מאמן לפי סוג השיעור'] as const, ...coachChoices(coaches)],
        change: (coach) => type({ coach }),
      })}
      ${seatsField({ value: form.seats, placeholder: 'תפוסה (אופ׳)', input: (seats) => type({ seats }) })}
      <button class="button main whole">+ הוסף לתבנית</button>
    </form>`
}

/** Returns the chosen class type, or the first one if none is chosen or the chosen one was deleted. */
const chosenType = (form: Form, types: readonly ClassType[]): ClassType | undefined =>
  types.find(({ id }) => id === form.type) ?? types[0]

async function addRecurring(form: Form, types: readonly ClassType[]): Promise<void> {
  const sent = { ...form }
  const type = chosenType(sent, types)
  if (!type) return toast('קודם הגדר סוגי שיעורים 🎨', 'err')
  const wrong = tooFew(sent.seats, 1)
  if (wrong) return toast(wrong, 'err')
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
  if (!succeeded(answer, NO_STUDIO_ACCESS)) return
  // The other fields keep their values: the next one is often the same class on another day.
  emptySaved(form, sent, { seats: null })
  await timetable.load(form)
  toast('נוסף לתבנית ✓')
}

async function deleteRecurring(form: Form, { id }: Template): Promise<void> {
  const question = 'להסיר מהתבנית? (שיעורים עתידיים שטרם נוצרו לא ייווצרו)'
  if (!(await ask(question, { yes: 'הסר', no: 'השאר', danger: true }))) return
  const answer = await sb
    .from('studio_recurring_classes')
    .update({ active: false })
    .eq('id', id)
    .eq('owner_email', panel.coachEmail)
    .returning('id')
  if (succeeded(answer, 'השיעור כבר הוסר מהתבנית')) toast('הוסר')
  await timetable.load(form)
}
