/**
 * Asks the user short questions in a dialog. Each function resolves with the answer: `if (await ask('למחוק את
 * הרשומה?')) …` The first line of the text is the question; the other lines explain it.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { openDialog } from './dialog.ts'
import { type NumberField, numberField, type TextArea, type TextField, textArea, textField } from './field.ts'

interface Buttons {
  yes?: string
  no?: string
  /** "Yes" would lose something, so the accent colour and the focus are on "no". */
  danger?: boolean
  /** Closes the question when it resolves, because there is nothing left to ask. */
  until?: Promise<unknown>
}

/** Shows a message that the user must confirm. For less important ones use `toast`. */
export async function tell(text: string, { until }: Pick<Buttons, 'until'> = {}): Promise<void> {
  const button = (answer: Answer<true>) => html`
    <button class="button main" autofocus @click=${() => answer(true)}>הבנתי</button>`
  await question(text, button, until)
}

export const ask = async (
  text: string,
  { yes = 'אישור', no = 'ביטול', danger, until }: Buttons = {},
): Promise<boolean> =>
  (await question<boolean>(
    text,
    (answer) => html`
    <button class=${`button ${danger ? 'main' : ''}`} ?autofocus=${danger} @click=${() => answer(false)}>${no}</button>
    <button class=${`button ${danger ? 'danger' : 'main'}`} ?autofocus=${!danger} @click=${() => answer(true)}>${yes}</button>`,
    until,
  )) ?? false

/** Lets the user choose one of several answers, the last in the accent colour. Null if the user closes the dialog. */
export const choose = <Value>(
  text: string,
  answers: readonly (readonly [value: Value, text: string])[],
): Promise<Value | null> =>
  question<Value>(text, (answer) =>
    answers.map(([value, words], i) => {
      const isLast = i === answers.length - 1
      return html`<button class=${`button ${isLast ? 'main' : ''}`} ?autofocus=${isLast} @click=${() => answer(value)}>${words}</button>`
    }),
  )

/** Asks before a dialog closes and loses unsaved input. `what` says what would be lost, as in "המיתוג לא נשמר". */
export const mayDrop = (what: string): Promise<boolean> =>
  ask(`${what}\nלסגור בלי לשמור?`, { yes: 'סגור', no: 'הישאר', danger: true })

/** Asks for a number. Null if the user cancels or leaves the field empty. */
export function askNumber(
  text: string,
  { yes, no, value, ...field }: Partial<NumberField> & Buttons = {},
): Promise<number | null> {
  let typed = value ?? null
  const { min = -Infinity, max = Infinity } = field
  const check = () => (typed !== null && (typed < min || typed > max) ? rangeText(min, max) : null)
  return form<number>(
    text,
    { yes, no },
    () => typed,
    check,
    (error, redraw) =>
      numberField({
        ...field,
        label: text,
        value: typed,
        error,
        autofocus: true,
        input: (number) => {
          typed = number
          if (field.step) redraw()
        },
      }),
  )
}

/** Asks for a text. Null if the user cancels. An empty text counts as an answer unless `required` is set. */
export function askText(
  text: string,
  { yes, no, danger, value, rows, ...field }: Partial<TextArea & TextField> & Buttons = {},
): Promise<string | null> {
  let typed = value ?? ''
  const check = () => (field.required && !typed.trim() ? 'צריך למלא' : null)
  return form<string>(
    text,
    { yes, no, danger },
    () => typed,
    check,
    (error) => {
      const whole = {
        ...field,
        label: text,
        value: typed,
        error,
        autofocus: true,
        input: (next: string) => {
          typed = next
        },
      }
      return rows ? textArea({ ...whole, rows }) : textField(whole)
    },
  )
}

const rangeText = (min: number, max: number) =>
  max === Infinity ? `לפחות ${min}` : min === -Infinity ? `עד ${max}` : `בין ${min} ל-${max}`

type Answer<Value> = (value: Value | null) => void

async function question<Value>(
  text: string,
  buttons: (answer: Answer<Value>) => TemplateResult | TemplateResult[],
  until?: Promise<unknown>,
): Promise<Value | null> {
  let given: Value | null = null
  const dialog = openDialog(
    { label: text, kind: 'ask' },
    html`
    ${words(text)}
    <div class="buttons">${buttons((value) => {
      given = value
      dialog.close()
    })}</div>`,
  )
  void until?.then(() => dialog.close())
  await dialog.closed
  return given
}

async function form<Value>(
  text: string,
  { yes = 'אישור', no = 'ביטול', danger }: Buttons,
  value: () => Value | null,
  check: () => string | null,
  field: (error: string | null, redraw: () => void) => TemplateResult,
): Promise<Value | null> {
  let given: Value | null = null
  const submit = (event: Event) => {
    event.preventDefault()
    const error = check()
    if (error) return dialog.draw(view(error))
    given = value()
    dialog.close()
  }
  const view = (error: string | null): TemplateResult => html`
    <form class="stack" novalidate @submit=${submit}>
      ${words(text)}
      ${field(error, () => dialog.draw(view(null)))}
      <div class="buttons">
        <button type="button" class=${`button ${danger ? 'main' : ''}`} @click=${() => dialog.close()}>${no}</button>
        <button class=${`button ${danger ? 'danger' : 'main'}`}>${yes}</button>
      </div>
    </form>`
  const dialog = openDialog({ label: text, kind: 'ask' }, view(null))
  await dialog.closed
  return given
}

const words = (text: string) => {
  const [first, ...rest] = text.trim().split('\n')
  const more = rest.join('\n').trim()
  return html`<h2>${first}</h2>${more ? html`<p class="quiet lines">${more}</p>` : nothing}`
}
