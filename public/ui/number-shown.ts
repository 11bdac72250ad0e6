/** Shows a number in its input, but doesn't overwrite what the user is typing, even if the page renders meanwhile. */
import { noChange } from 'lit-html'
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js'

/** Parses the typed text. Returns null for an empty text, and NaN for one that isn't a number. */
export type Reader = (typed: string) => number | null

/** The input that the user is typing into. */
let unfinished: EventTarget | null = null
const finish = () => (unfinished = null)
globalThis.addEventListener?.('input', ({ target }) => (unfinished = target), true)
globalThis.addEventListener?.('change', finish, true)
globalThis.addEventListener?.('click', finish, true) // on an iPhone, an input keeps the focus when a button is pressed

class NumberShown extends Directive {
  render(value: number | null | undefined, _read: Reader): unknown {
    return value ?? ''
  }

  override update(part: PropertyPart, [value, read]: [value: number | null | undefined, read: Reader]) {
    const input = part.element as HTMLInputElement
    const isTyping = unfinished === input && document.activeElement === input
    if (value !== undefined && !isTyping && read(input.value) !== value)
      input.value = value === null ? '' : String(value)
    return noChange
  }
}

export const numberShown = directive(NumberShown)
