/** Shows a number in its input, but doesn't overwrite what the user is typing: "72," already means 72. */
import { noChange } from 'lit-html'
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js'

/** Parses the typed text. Returns null for an empty text, and NaN for one that isn't a number. */
export type Reader = (typed: string) => number | null

class NumberShown extends Directive {
  render(value: number | null | undefined, _read: Reader): unknown {
    return value ?? ''
  }

  override update(part: PropertyPart, [value, read]: [value: number | null | undefined, read: Reader]) {
    const input = part.element as HTMLInputElement
    const typed = read(input.value)
    // The user may still be typing the rest ("72.5."). After that, the field shows the stored number again.
    const typing = Number.isNaN(typed) && document.activeElement === input
    if (value !== undefined && !typing && typed !== value) input.value = value === null ? '' : String(value)
    return noChange
  }
}

export const numberShown = directive(NumberShown)
