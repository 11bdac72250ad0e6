/**
 * Asks the user short questions in a dialog. Each function resolves with the answer: `if (await ask('למחוק את
 * הרשומה?')) …` The first line of the text is the question; the other lines explain it.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { openDialog } from './dialog.ts'
import { type NumberField, numberField, type TextArea, type TextField, textArea, textField } from './field.ts'

interface Opening {
  /** Closes the question when it resolves, because there is nothing left to ask. */
  until?: Promise<unknown>
  /**
   * The question opens by itself. No key may answer it, even if the user happened to press a button just before, and no touch
   * within its first second.
   */
  unexpected?: boolean
}

interface Buttons extends Opening {
  yes?: string
  no?: string
  /** "Yes" would lose something, so the accent colour and the focus are on "no". */
  danger?: boolean
}

/** Shows a message that the user must confirm. For less important ones use `toast`. */
export async function tell(text: string, opening: Opening = {}): Promise<void> {
  const button = (answer: Answer<true>, takesFocus: boolean) => html`
    <button class="button main" ?autofocus=${takesFocus} @click=${() => answer(true)}>הבנתי</button>`
  await question(text, button, opening)
}

export const ask = async (
  text: string,
  { yes = 'אישור', no = 'ביטול', danger = false, ...opening }: Buttons = {},
): Promise<boolean> =>
  (await question<boolean>(
    text,
    (answer, takesFocus) => html`
    <button class=${`button ${danger ? 'main' : ''}`} ?autofocus=${takesFocus && danger} @click=${() => answer(false)}>${no}</button>
    <button class=${`button ${danger ? 'danger' : 'main'}`} ?autofocus=${takesFocus && !danger} @click=${() => answer(true)}>${yes}</button>`,
    opening,
  )) ?? false

/**
 * Lets the user choose one of several answers, the last in the accent colour, and those that lose something in red. If the last
 * is `plain`, no answer stands out, and no key gives one. Null if the user closes the dialog.
 */
export const choose = <Value>(
  text: string,
  answers: readonly (readonly [value: Value, text: string, look?: 'danger' | 'plain'])[],
  opening: Opening = {},
): Promise<Value | null> =>
  question<Value>(
    text,
    (answer, takesFocus) =>
      answers.map(([value, words, look], i) => {
        const isLast = i === answers.length - 1 && look !== 'plain'
        return html`<button class=${`button ${isLast ? 'main' : look === 'danger' ? look : ''}`} ?autofocus=${takesFocus && isLast} @click=${() => answer(value)}>${words}</button>`
      }),
    opening,
  )

/** Asks before a dialog closes and loses unsaved input. `what` says what would be lost, as in "המיתוג לא נשמר". */
export const mayDrop = (what: string): Promise<boolean> =>
  ask(`${what}\nלסגור בלי לשמור?`, { yes: 'סגור', no: 'הישאר', danger: true })

/** Asks for a number. Null if the user cancels or, unless `required` is set, leaves the field empty. */
export function askNumber(
  text: string,
  { yes, no, value, ...field }: Partial<NumberField> & Buttons = {},
): Promise<number | null> {
  let typed = value ?? null
  const { min = -Infinity, max = Infinity } = field
  const check = () => {
    if (typed === null) return field.required ? 'צריך למלא' : null
    return typed < min || typed > max ? rangeText(min, max) : null
  }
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

/** A question that opens within this time after a press is the answer to it, in ms. */
const SOON = 1000
/** The same while the pressed button is busy, because its work may wait for a slow line. */
const LATE = 10_000
/** The same while a button pressed before it is busy too: a later question could be that one's. */
const AT_ONCE = 100
/** A question that opens by itself waits until the user has typed nothing for this time, in ms. */
const PAUSE = 1500

let pressedAt = -Infinity
let pressed: Element | null = null
/** The last button that was still busy when something else was pressed. */
let earlier: Element | null = null
let earlierAt = -Infinity
let typedAt = -Infinity
let touchedAt = -Infinity

const isInField = (): boolean =>
  !!document.activeElement?.matches('textarea, select, input:not([type=checkbox], [type=radio])')

const notePress = ({ target, detail, isTrusted }: MouseEvent): void => {
  if (!isTrusted || !(target instanceof Element)) return
  // A press on the dialog itself is one beside it, which closes it.
  const button = target.closest('button, a, summary, label, [type=checkbox], [type=radio]')
  // Enter in a field also clicks the form's button, with a count of 0.
  if (!(button || target.matches('dialog')) || (!detail && isInField())) return
  // A busy button ignores further presses. The second click of a double click belongs to the first.
  if (detail < 2 && button?.ariaBusy === 'true') return
  // After the answer to a question, the work that asked it goes on.
  if (!target.closest('dialog.ask') && button !== pressed) {
    if (pressed?.ariaBusy === 'true') {
      earlier = pressed
      earlierAt = pressedAt
    }
    pressed = button
  }
  pressedAt = performance.now()
}
const noteTouch = ({ isTrusted }: Event): void => {
  if (isTrusted) touchedAt = performance.now()
}
const noteTyping = (event: Event): void => {
  noteTouch(event)
  // Escape closes something, which may bring up the question whether to save it.
  if (event.isTrusted) typedAt = 'key' in event && event.key === 'Escape' ? -Infinity : performance.now()
}
globalThis.addEventListener?.('click', notePress, true)
globalThis.addEventListener?.('pointerdown', noteTouch, true)
globalThis.addEventListener?.('keydown', noteTyping, true)
// Dictation presses no keys. Choosing a date or an option is no typing, and has no `inputType`.
globalThis.addEventListener?.('input', (event) => 'inputType' in event && noteTyping(event), true)

/** Tells whether a question that opens now is the answer to the last press. */
function isAnswer(): boolean {
  const now = performance.now()
  const mayBeEarlier = earlier !== pressed && earlier?.ariaBusy === 'true' && now - earlierAt < LATE
  const time = mayBeEarlier ? AT_ONCE : pressed?.ariaBusy === 'true' ? LATE : SOON
  return now - pressedAt < time && touchedAt <= pressedAt && !isInField()
}

async function untilTyped(): Promise<void> {
  for (let left = PAUSE; left > 0; ) {
    left = typedAt + PAUSE - performance.now()
    if (left > 0) await new Promise((done) => setTimeout(done, left))
  }
}

/** Enter, held down on the button that led to the question, would answer it too. */
const ignoreHeldKey = (event: KeyboardEvent): void => {
  if (event.repeat) event.preventDefault()
}

/**
 * A key answers only a question that the user has just asked for: a button has the focus if the question follows a press.
 * Otherwise the user may be scrolling with the space bar, or typing. The question then waits for a pause, and its words
 * get the focus.
 */
async function question<Value>(
  text: string,
  buttons: (answer: Answer<Value>, takesFocus: boolean) => TemplateResult | TemplateResult[],
  { until, unexpected }: Opening,
): Promise<Value | null> {
  const followsPress = !unexpected && isAnswer()
  if (!followsPress) {
    let isOver = false
    const over = until?.then(() => {
      isOver = true
    })
    await Promise.race([untilTyped(), ...(over ? [over] : [])])
    if (isOver) return null
  }
  let given: Value | null = null
  const dialog = openDialog(
    { label: text, kind: 'ask', unexpected: !followsPress },
    html`
    ${words(text)}
    <div class="buttons" @keydown=${ignoreHeldKey}>${buttons((value) => {
      given = value
      dialog.close()
    }, followsPress)}</div>`,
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
  return html`<h2 tabindex="-1" autofocus>${first}</h2>${more ? html`<p class="quiet lines">${more}</p>` : nothing}`
}
