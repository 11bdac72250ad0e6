/**
 * Renders form fields with a label, an input and an error message. A field with a `value` shows it at every render, so
 * store what `input` or `change` reports in the record that you render from. A field without a `value` keeps what the
 * user types: give it a `name` and read the form.
 */
import { html, noChange, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { type DateField, dateInput, type TimeField, timeInput } from './date-input.ts'
import { update } from './draw.ts'
import { growsWithText } from './grow.ts'
import { minusIcon, plusIcon, searchIcon } from './icons.ts'
import { numberShown, type Reader } from './number-shown.ts'
import { readMoney, readNumber, readWhole } from './numbers.ts'
import { rejectInput } from './reject-input.ts'

interface Field<Value> {
  label: string
  value?: Value | null
  name?: string
  placeholder?: string
  /** Small text under the field. */
  hint?: unknown
  /** The error message, shown in place of the hint. */
  error?: string | null
  required?: boolean
  disabled?: boolean
  autofocus?: boolean
  /** Called at every keystroke. */
  input?(value: Value): void
  /** Called once with the finished value, when the user leaves the field. */
  change?(value: Value): void
}

export interface TextField extends Field<string> {
  type?: 'text' | 'email' | 'password' | 'tel' | 'url'
  autocomplete?: AutoFill
  maxLength?: number
  /** Writes from left to right although `type` doesn't imply it, for example for a link in a text field. */
  ltr?: boolean
}

export interface TextArea extends Field<string> {
  rows?: number
  maxLength?: number
}

/** The value is null for an empty field. Text that isn't a number is marked as wrong and not reported. */
export interface NumberField extends Field<number | null> {
  /** Only whole numbers; "1,500" is then fifteen hundred. */
  whole?: boolean
  /** "1,500" is fifteen hundred, as in grams of food and calories. Otherwise it is 1.5, as in kilograms. */
  grouped?: boolean
  /** A sum: "1,500" is fifteen hundred, "99,9" is 99.90. */
  money?: boolean
  /** Replaces the number parser for fields that accept more, such as "3 ביצים" for the weight of three eggs. */
  read?: Reader
  /** Shown after the number: ק״ג, ₪, דק׳. */
  unit?: string
  /** Adds plus and minus buttons that change the value by this much, between `min` and `max`. */
  step?: number
  min?: number
  max?: number
}

interface SelectField<Value> extends Omit<Field<Value>, 'input' | 'placeholder'> {
  choices: readonly (readonly [value: Value, text: string])[]
  /** The text for a stored value that isn't among the choices. By default, the value itself. */
  unknown?: string
}

type Tick = Pick<Field<boolean>, 'label' | 'value' | 'name' | 'hint' | 'change'>
type Search = Pick<Field<string>, 'label' | 'value' | 'placeholder' | 'autofocus' | 'input'>

export const textField = (field: TextField): TemplateResult => labelled(field, textInput(field))
export const dateField = (field: DateField & Pick<TextField, 'hint'>): TemplateResult =>
  labelled(field, dateInput(field))
export const timeField = (field: TimeField & Pick<TextField, 'hint'>): TemplateResult =>
  labelled(field, timeInput(field))
export const textArea = (field: TextArea): TemplateResult => labelled(field, textAreaInput(field))
export const selectField = <Value>(field: SelectField<Value>): TemplateResult =>
  labelled(field, selectInput(field))
export const numberField = (field: NumberField): TemplateResult =>
  field.step ? labelled(field, stepper(field, field.step), false) : labelled(field, numberInput(field))
/** Use this for every sum in shekels. */
export const moneyField = (field: Omit<NumberField, 'money'>): TemplateResult =>
  numberField({ ...field, money: true })

/**
 * Binds a field to a value of a record, as in `textField({ label: 'שם', ...bindInput(draft, 'name') })`. At every keystroke
 * it calls `type`, or else stores the value without a render, because the field shows it already.
 */
export const bindInput = <Of extends object, Name extends keyof Of>(
  record: Of,
  name: Name,
  type: (change: Partial<Of>) => unknown = (change) => Object.assign(record, change),
) => ({
  value: record[name],
  input: (value: Of[Name]) => void type({ [name]: value } as object as Partial<Of>),
})

/** The same for selects, dates and checkboxes. They report finished values, on which other parts of the page may depend. */
export function bindChange<Of extends object, Name extends keyof Of>(
  record: Of,
  name: Name,
  type: (change: Partial<Of>) => unknown = (change) => update(record, change),
) {
  const { value, input } = bindInput(record, name, type)
  return { value, change: input }
}

// Inputs without a visible label, for tables and rows. Screen readers still read the label.

export const textInput = (field: TextField): TemplateResult => html`
  <input
    class="input" type=${field.type ?? 'text'} dir=${field.ltr || leftToRight.has(field.type) ? 'ltr' : nothing}
    name=${field.name ?? nothing} placeholder=${field.placeholder ?? nothing} aria-label=${field.label}
    autocomplete=${field.autocomplete ?? 'off'} maxlength=${field.maxLength ?? nothing}
    aria-invalid=${!!field.error} aria-description=${field.error || nothing}
    ?required=${field.required} ?disabled=${field.disabled} ?autofocus=${field.autofocus}
    .value=${shown(field.value, '')} @input=${tellText(field.input)} @change=${tellText(field.change)}
  >`

/** A text area that grows with its text. */
export const textAreaInput = (field: TextArea): TemplateResult => html`
  <textarea
    ${growsWithText()} class="input" rows=${field.rows ?? 3} maxlength=${field.maxLength ?? nothing}
    name=${field.name ?? nothing} placeholder=${field.placeholder ?? nothing} aria-label=${field.label}
    aria-invalid=${!!field.error} aria-description=${field.error || nothing}
    ?required=${field.required} ?disabled=${field.disabled} ?autofocus=${field.autofocus}
    .value=${shown(field.value, '')} @input=${tellText(field.input)} @change=${tellText(field.change)}
  ></textarea>`

export const numberInput = (field: NumberField): TemplateResult => html`
  <span class="number" style=${field.unit ? `--letters: ${field.unit.length}` : nothing}>
    <input
      class="input num" type="text" inputmode=${field.whole ? 'numeric' : 'decimal'} dir="ltr" autocomplete="off"
      name=${field.name ?? nothing} placeholder=${field.placeholder ?? nothing} aria-label=${field.label}
      data-least=${field.min ?? nothing} aria-invalid=${!!field.error} aria-description=${field.error || nothing}
      ?required=${field.required} ?disabled=${field.disabled} ?autofocus=${field.autofocus}
      .value=${numberShown(field.value, readerOf(field))} @focus=${enterNumber}
      @input=${tellNumber(field, field.input)} @change=${tellNumber(field, field.change)}
    >${field.unit ? html`<span class="unit">${field.unit}</span>` : nothing}
  </span>`

export function selectInput<Value>(field: SelectField<Value>): TemplateResult {
  const choices = withShown(field)
  return html`
  <select
    class="input" name=${field.name ?? nothing} aria-label=${field.label}
    aria-invalid=${!!field.error} aria-description=${field.error || nothing}
    ?required=${field.required} ?disabled=${field.disabled}
    @change=${(event: Event) => field.change?.(choices[(event.currentTarget as HTMLSelectElement).selectedIndex]![0])}
  >${choices.map(
    ([value, text]) =>
      html`<option value=${String(value ?? '')} .selected=${shown(field.value === undefined ? undefined : value === field.value, false)}>${text}</option>`,
  )}</select>`
}

/** Adds the field's value to the choices if it isn't one of them. Otherwise the browser would show the first choice. */
const withShown = <Value>({ choices, value, unknown }: SelectField<Value>): SelectField<Value>['choices'] =>
  value === undefined || choices.some(([choice]) => choice === value)
    ? choices
    : [[value as Value, unknown ?? (String(value ?? '') || '— לא נבחר —')], ...choices]

/** A checkbox: agreed, included, chosen. */
export const checkField = (field: Tick): TemplateResult => tick('check', field)

/** A switch, for settings that take effect at once. */
export const switchField = (field: Tick): TemplateResult => tick('switch', field)

export const searchField = (field: Search): TemplateResult => html`
  <label class="search">
    ${searchIcon}
    <input
      class="input" type="search" enterkeyhint="search" autocomplete="off" aria-label=${field.label}
      placeholder=${field.placeholder ?? field.label} ?autofocus=${field.autofocus}
      .value=${shown(field.value, '')} @input=${tellText(field.input)}
    >
  </label>`

/** Input types whose text is written from left to right. */
const leftToRight = new Set<string | undefined>(['email', 'password', 'tel', 'url'])

const shown = <Value>(value: Value | null | undefined, empty: Value) =>
  value === undefined ? noChange : live(value ?? empty)

/** Selects the whole text, so that typing replaces it. */
export const selectAll = (event: Event) => (event.currentTarget as HTMLInputElement).select()

const tellText = (hear?: (value: string) => void) => (event: Event) =>
  hear?.((event.currentTarget as HTMLInputElement).value)

/** Returns the field's parser. */
function readerOf({ money, whole, grouped, read }: NumberField): Reader {
  if (read) return read
  if (!money) return whole ? readWhole : (typed) => readNumber(typed, grouped)
  return (typed) => {
    const sum = readMoney(typed)
    return whole && sum !== null ? Math.trunc(sum) : sum
  }
}

/** The text that each number field had when it got the focus. */
const former = new WeakMap<EventTarget, string>()

const enterNumber = (event: Event) => {
  const input = event.currentTarget as HTMLInputElement
  former.set(input, input.value)
  input.select()
}

/**
 * Marks unreadable text while the user types. When the user leaves the field, it shows the number as it is stored:
 * "72,50" becomes 72.5, and unreadable text is replaced by the former number.
 */
const tellNumber = (field: NumberField, hear?: (value: number | null) => void) => (event: Event) => {
  const input = event.currentTarget as HTMLInputElement
  const isLeft = event.type === 'change'
  const read = readerOf(field)
  const value = read(input.value)
  const readable = !Number.isNaN(value)
  if (!readable && isLeft && field.value !== undefined) {
    rejectInput(input, `${field.money ? 'זה לא סכום' : 'זה לא מספר'}: ${input.value}`)
    input.value = former.get(input) ?? ''
    field.input?.(read(input.value)) // it may have got the readable beginning of the text
  }
  const wrong = Number.isNaN(read(input.value))
  input.setCustomValidity(wrong ? 'מספר לא תקין' : '')
  input.classList.toggle('wrong', wrong)
  if (!readable) return
  if (isLeft) {
    input.value = String(value ?? '')
    former.set(input, input.value)
  }
  hear?.(value)
}

/**
 * With `whole`, a tap on the label focuses the input. If buttons come before the input, it would press them instead.
 */
const labelled = (
  field: Pick<TextField, 'label' | 'hint' | 'error'>,
  input: TemplateResult,
  whole = true,
): TemplateResult => {
  const label = html`<span class="label" aria-hidden="true">${field.label}</span>`
  const below = field.error
    ? html`<p class="error" role="alert">${field.error}</p>`
    : field.hint && html`<p class="hint">${field.hint}</p>`
  return html`<div class="field">${whole ? html`<label>${label}${input}</label>` : [label, input]}${below || nothing}</div>`
}

function stepper(field: NumberField, step: number): TemplateResult {
  const button = (by: number, word: string, icon: TemplateResult) => html`
    <button
      type="button" class="button icon" aria-label=${`${word}: ${field.label}`} ?disabled=${field.disabled}
      @click=${({ currentTarget }: Event) => {
        // A second press may come before the first one is rendered, so the current value is in the input.
        const input = (currentTarget as Element).parentElement!.querySelector('input')!
        const moved = Math.round(((readerOf(field)(input.value) || 0) + by) * 1000) / 1000
        const value = Math.max(field.min ?? -Infinity, Math.min(field.max ?? Infinity, moved))
        input.value = String(value)
        field.input?.(value)
        field.change?.(value)
      }}
    >${icon}</button>`
  return html`<span class="stepper">${button(step, 'עוד', plusIcon)}${numberInput(field)}${button(-step, 'פחות', minusIcon)}</span>`
}

const tick = (kind: 'check' | 'switch', field: Tick) => html`
  <label class=${`tick ${kind}`}>
    <input
      type="checkbox" role=${kind === 'switch' ? 'switch' : nothing} name=${field.name ?? nothing}
      .checked=${shown(field.value, false)}
      @change=${(event: Event) => field.change?.((event.currentTarget as HTMLInputElement).checked)}
    >
    <span>${field.label}${field.hint ? html`<small class="quiet">${field.hint}</small>` : nothing}</span>
  </label>`

/**
 * Renders the end of a form: why it wasn't saved, if it has no other place for that, "ביטול", and the main button. `busy`
 * is that button's label while the form is being saved, when it is too late to cancel.
 */
export const formEnd = (
  cancel: () => unknown,
  submit: string,
  mistake?: string | null,
  busy?: string | false,
): TemplateResult => html`
  ${mistake ? html`<p class="error" role="alert">${mistake}</p>` : nothing}
  <footer class="buttons">
    <button type="button" class="button" ?disabled=${!!busy} @click=${cancel}>ביטול</button>
    <button class="button main">${busy || submit}</button>
  </footer>`
