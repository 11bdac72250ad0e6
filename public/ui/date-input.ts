/**
 * A date, typed and shown as people here write it (28.12.2026), whatever the browser's language. Its own picker
 * stands behind a button. The record holds the calendar day, "2026-12-28", or nothing.
 */
import { html, noChange, nothing, type TemplateResult } from 'lit-html'
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js'
import { live } from 'lit-html/directives/live.js'
import { date, readDate } from './dates.ts'
import { holdForm } from './hold-form.ts'
import { calendarIcon } from './icons.ts'

export interface DateField {
  label: string
  value?: string | null
  name?: string
  placeholder?: string
  error?: string | null
  required?: boolean
  disabled?: boolean
  autofocus?: boolean
  /** The first and the last day that may be given. */
  min?: string
  max?: string
  input?(day: string): void
  change?(day: string): void
}

export const dateInput = (field: DateField): TemplateResult => html`
  <span class="date">
    <input
      class="input num" type="text" inputmode="decimal" dir="ltr" autocomplete="off" aria-label=${field.label}
      placeholder=${field.placeholder ?? 'יום.חודש.שנה'}
      aria-invalid=${!!field.error} aria-description=${field.error || nothing}
      ?required=${field.required} ?disabled=${field.disabled} ?autofocus=${field.autofocus}
      .value=${dateShown(field.value)} @input=${typed(field)} @change=${typed(field)}
    >
    <button
      type="button" class="button bare icon" aria-label="לוח שנה" ?disabled=${field.disabled} @click=${openPicker}
    >${calendarIcon}</button>
    <input
      type="date" name=${field.name ?? nothing} tabindex="-1" aria-hidden="true"
      min=${field.min ?? nothing} max=${field.max ?? nothing} ?disabled=${field.disabled}
      .value=${field.value === undefined ? noChange : live(field.value ?? '')} @change=${picked(field)}
    >
  </span>`

/** Half a date tells nothing yet. What is no date is marked while it is typed, and gone when the field is left. */
const typed = (field: DateField) => (event: Event) => {
  const input = event.currentTarget as HTMLInputElement
  const isLeft = event.type === 'change'
  const day = readDate(input.value, isLeft)
  const isDay = day !== null && !(day && ((field.min && day < field.min) || (field.max && day > field.max)))
  if (isLeft && !isDay) holdForm(input, `התאריך לא מתאים: ${input.value}`)
  if (isLeft) input.value = written(isDay ? day : field.value)
  const isWrong = !isDay && !isLeft
  input.setCustomValidity(isWrong ? 'תאריך לא תקין' : '')
  input.classList.toggle('wrong', isWrong && /\d{4}\s*$/.test(input.value))
  if (isDay) tell(field, day, event.type)
}

/** What is chosen there is finished. */
const picked = (field: DateField) => (event: Event) => {
  event.stopPropagation()
  const picker = event.currentTarget as HTMLInputElement
  const input = picker.parentElement!.querySelector('input')!
  input.value = written(picker.value)
  input.setCustomValidity('')
  input.classList.remove('wrong')
  tell(field, picker.value, 'input')
  tell(field, picker.value, 'change')
}

const tell = (field: DateField, day: string, when: string) =>
  when === 'change' ? field.change?.(day) : field.input?.(day)

const written = (day: string | null | undefined): string => (day ? date(day) : '')

function openPicker(event: Event): void {
  const picker = (event.currentTarget as Element).nextElementSibling as HTMLInputElement
  try {
    picker.showPicker()
  } catch {
    picker.focus() // an older phone opens it so
  }
}

/** Shows the day without disturbing whoever types it. */
class DateShown extends Directive {
  render(day: string | null | undefined): unknown {
    return written(day)
  }

  override update(part: PropertyPart, [day]: [day?: string | null]) {
    const input = part.element as HTMLInputElement
    const isTyping = document.activeElement === input && readDate(input.value) !== (day ?? '')
    const isSame = readDate(input.value, true) === (day ?? '')
    if (day !== undefined && !isTyping && !isSame) input.value = written(day)
    return noChange
  }
}

const dateShown = directive(DateShown)
