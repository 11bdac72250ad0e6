/**
 * An input for a date or a time of day in the Israeli format (28.12.2026, 18:30), whatever the browser's language. A
 * button opens the browser's own picker. The value is "2026-12-28" or "18:30", or an empty string.
 */
import { html, noChange, nothing, type TemplateResult } from 'lit-html'
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js'
import { live } from 'lit-html/directives/live.js'
import { date, readDate, readTime, type Yearless } from './dates.ts'
import { calendarIcon, clockIcon } from './icons.ts'
import { rejectInput } from './reject-input.ts'

export interface TimeField {
  label: string
  value?: string | null
  name?: string
  error?: string | null
  /**
   * Called with the finished value when the user leaves the field. Half a typed date could be a different valid date.
   */
  change?(value: string): void
}

export interface DateField extends TimeField {
  yearless: Yearless
  /** The last allowed date. */
  max?: string
}

type Field = TimeField & Partial<DateField>

interface Kind {
  type: 'date' | 'time'
  read(text: string, isFinished?: boolean, yearless?: Yearless): string | null
  written(value: string): string
  /** Matches a text that looks complete. Only then is an invalid one marked while the user types. */
  whole: RegExp
  placeholder: string
  picker: string
  icon: TemplateResult
  wrong: string
  refused: string
}

const day: Kind = {
  type: 'date',
  read: readDate,
  written: date,
  whole: /\d{4}\s*$/,
  placeholder: 'יום.חודש.שנה',
  picker: 'לוח שנה',
  icon: calendarIcon,
  wrong: 'תאריך לא תקין',
  refused: 'אי אפשר לבחור את התאריך הזה',
}

const timeOfDay: Kind = {
  type: 'time',
  read: readTime,
  written: (value) => value.slice(0, 5),
  whole: /\d\D?\d\d\s*$/,
  placeholder: '18:30',
  picker: 'שעון',
  icon: clockIcon,
  wrong: 'שעה לא תקינה',
  refused: 'אי אפשר לבחור את השעה הזו',
}

export const dateInput = (field: DateField): TemplateResult => input(field, day)
export const timeInput = (field: TimeField): TemplateResult => input(field, timeOfDay)

const input = (field: Field, kind: Kind): TemplateResult => html`
  <span class="date">
    <input
      class="input num" type="text" inputmode="decimal" dir="ltr" autocomplete="off" aria-label=${field.label}
      placeholder=${kind.placeholder}
      aria-invalid=${!!field.error} aria-description=${field.error || nothing}
      .value=${valueShown(kind, field.value)} @input=${typed(field, kind)} @change=${typed(field, kind)}
    >
    <button
      type="button" class="button bare icon" aria-label=${kind.picker} @click=${openPicker}
    >${kind.icon}</button>
    <input
      type=${kind.type} name=${field.name ?? nothing} tabindex="-1" aria-hidden="true"
      max=${field.max ?? nothing}
      .value=${field.value === undefined ? noChange : live(field.value ?? '')} @change=${picked(field, kind)}
    >
  </span>`

/** Marks an invalid date while the user types. When the user leaves the field, it shows the stored date again. */
const typed = (field: Field, kind: Kind) => (event: Event) => {
  const input = event.currentTarget as HTMLInputElement
  const isLeft = event.type === 'change'
  const value = kind.read(input.value, isLeft, field.yearless)
  const isFine = value !== null && !(field.max && value > field.max)
  if (isLeft && !isFine) rejectInput(input, `${kind.refused}: ${input.value}`)
  if (isLeft) input.value = written(kind, isFine ? value : field.value)
  const isWrong = !isFine && !isLeft
  input.setCustomValidity(isWrong ? kind.wrong : '')
  input.classList.toggle('wrong', isWrong && kind.whole.test(input.value))
  if (isLeft && isFine) field.change?.(value)
}

/** Takes a value from the browser's picker, which is always complete. */
const picked = (field: Field, kind: Kind) => (event: Event) => {
  event.stopPropagation()
  const picker = event.currentTarget as HTMLInputElement
  const input = picker.parentElement!.querySelector('input')!
  input.value = written(kind, picker.value)
  input.setCustomValidity('')
  input.classList.remove('wrong')
  field.change?.(picker.value)
}

const written = (kind: Kind, value: string | null | undefined): string => (value ? kind.written(value) : '')

function openPicker(event: Event): void {
  const picker = (event.currentTarget as Element).nextElementSibling as HTMLInputElement
  try {
    picker.showPicker()
  } catch {
    picker.focus() // opens the picker on older phones
  }
}

/** Shows the stored value, but doesn't overwrite what the user is typing. */
class ValueShown extends Directive {
  render(kind: Kind, value: string | null | undefined): unknown {
    return written(kind, value)
  }

  override update(part: PropertyPart, [kind, value]: [kind: Kind, value?: string | null]) {
    const input = part.element as HTMLInputElement
    const isTyping = document.activeElement === input && kind.read(input.value) !== (value ?? '')
    const isSame = kind.read(input.value, true) === (value ?? '')
    if (value !== undefined && !isTyping && !isSame) input.value = written(kind, value)
    return noChange
  }
}

const valueShown = directive(ValueShown)
