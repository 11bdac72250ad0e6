/** The form for a single class, outside the weekly template. */
import { html, type TemplateResult } from 'lit-html'
import { atNoon } from '../../../../domain/calendar.ts'
import { canEditDay, endOf, studioMoment } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { slashedDay, weekdays } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { bindChange, bindInput, numberField, selectField, timeField } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { openWeek, shownWeek, week } from '../calendar/week.ts'
import type { ClassType } from '../classes.ts'
import { coachField, usualCoach } from '../studio.ts'
import './template.css'
import { openClassTypesManager } from './types.ts'

/**
 * Adds one class on a given day, without touching the weekly template. Opening checks that the
 * class types are there and that the day may be edited, then keeps a draft in a `Form` that the
 * sheet draws and edits. Submitting turns the draft into a row of `studio_slots` and closes the
 * sheet. Closing it, with or without saving, lets the opener go on and load the week again.
 */
interface Form {
  day: string
  type: ClassType
  time: string
  coach: string
  /**
   * Null while the field is empty.
   */
  seats: number | null
}

export async function openAddClass(day: string): Promise<void> {
  // The types come from the week on screen, so they are undefined until it has loaded. That
  // differs from an empty list, which leads to the manager of class types instead.
  const types = week.of(shownWeek())?.types
  if (!types) return toast('סוגי השיעורים עוד לא נטענו — נסה שוב', 'err')
  if (!types.length) {
    toast('קודם הגדר סוג שיעור 🎨', 'err')
    return openClassTypesManager()
  }
  if (!canEditDay(day)) return toast('עריכת השבוע הבא נפתחת ביום חמישי', 'err')
  const form: Form = {
    day,
    type: types[0]!,
    time: '08:00',
    coach: usualCoach(types[0]!),
    seats: 8,
  }
  // `getDay` counts from 0 for Sunday and is used as the index in `weekdays`. Taking noon keeps
  // the date well away from midnight.
  const title = `➕ שיעור חד-פעמי · ${weekdays[atNoon(day).getDay()]} ${slashedDay(day)}`
  // The inner function reads `sheet` only on a submit, when it has long been assigned.
  const sheet = openSheet({ title }, () => view(form, types, () => sheet.close()))
  await sheet.closed
  await openWeek()
}

/**
 * Picking another type also replaces the coach with that type's usual one, even if a coach was
 * chosen by hand. The `!` holds because the choices are made from the same `types`.
 */
function view(form: Form, types: readonly ClassType[], close: () => Promise<void>): TemplateResult {
  return html`
    <form class="studio-form" novalidate @submit=${press(() => addOneClass(form, close))}>
      <div class="whole">${selectField({
        label: 'סוג שיעור',
        value: form.type.id,
        choices: types.map(({ id, name }) => [id, name] as const),
        change: (id) => {
          const type = types.find((type) => type.id === id)!
          update(form, { type, coach: usualCoach(type) })
        },
      })}</div>
      ${timeField({ label: 'שעה', ...bindChange(form, 'time') })}
      ${numberField({ label: 'תפוסה', placeholder: 'תפוסה', whole: true, min: 1, ...bindInput(form, 'seats') })}
      <div class="whole">${coachField(bindChange(form, 'coach'))}</div>
      <button class="button main whole">הוסף שיעור</button>
    </form>`
}

async function addOneClass(form: Form, close: () => Promise<void>): Promise<void> {
  const { day, type, time, coach, seats } = form
  const start = studioMoment(day, time)
  // Empty or zero seats become 8. The end follows from the start and the type's duration, and the
  // type's name is copied into the row as its title.
  const row = {
    owner_email: panel.coachEmail,
    class_type_id: type.id,
    coach_email: coach,
    max_trainees: seats || 8,
    slot_start: start.toISOString(),
    slot_end: endOf(start, type.duration_min),
    title: type.name,
  }
  const answer = await once(sb.from('studio_slots').insert(row))
  // After a failure the sheet stays open with the draft intact, so the coach can try again.
  if (!succeeded(answer)) return
  await close()
  toast('שיעור נוסף ✓')
}
