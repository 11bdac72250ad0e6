/**
 * Short questions. Each is a promise of the answer: `if (await ask('למחוק את הרשומה?')) …`
 * The first line of a text is the question; what follows explains it.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { openDialog } from './dialog.ts'
import { type NumberField, numberField, type TextArea, type TextField, textArea, textField } from './field.ts'

interface Buttons {
  yes?: string
  no?: string
  /** Something would be lost: the accent and Enter are on keeping it. */
  danger?: boolean
  /** Once this has happened there is nothing to ask any more, and the question goes. */
  until?: Promise<unknown>
}

/** Says something that must be read, not just noticed. */
export const tell = async (
  text: string,
  button = 'הבנתי',
  { until }: Pick<Buttons, 'until'> = {},
): Promise<void> => {
  await question<true>(
    text,
    (answer) => html`
    <button class="button main" autofocus @click=${() => answer(true)}>${button}</button>`,
    until,
  )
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

/** One of several answers, the last with the accent. Null when the question was closed without one. */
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

/** Before a window closes over what was typed there: `what` says what would be lost, as in "המיתוג לא נשמר". */
export const mayDrop = (what: string): Promise<boolean> =>
  ask(`${what}\nלסגור בלי לשמור?`, { yes: 'סגור', no: 'הישאר', danger: true })

/** Null when it was cancelled, or left empty. */
export function askNumber(
  text: string,
  { yes = 'אישור', no = 'ביטול', value, ...field }: Partial<NumberField> & Buttons = {},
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

/** Null when it was cancelled; an empty text is an answer unless it is `required`. */
export function askText(
  text: string,
  {
    yes = 'אישור',
    no = 'ביטול',
    danger,
    value,
    rows,
    ...field
  }: Partial<TextArea & Pick<TextField, 'type' | 'autocomplete'>> & Buttons = {},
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
  { yes, no, danger }: Buttons,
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
