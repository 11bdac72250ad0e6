/** Shows a number in its input without disturbing whoever types it: "72," already means 72. */
import { noChange } from 'lit-html'
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js'

/** Null: nothing typed; NaN: no number. */
export type Reader = (typed: string) => number | null

class NumberShown extends Directive {
  render(value: number | null | undefined, _read: Reader): unknown {
    return value ?? ''
  }

  override update(part: PropertyPart, [value, read]: [value: number | null | undefined, read: Reader]) {
    const input = part.element as HTMLInputElement
    const typed = read(input.value)
    // Half a number ("72.5.") may still be finished; once left, the field shows what is stored again.
    const typing = Number.isNaN(typed) && document.activeElement === input
    if (value !== undefined && !typing && typed !== value) input.value = value === null ? '' : String(value)
    return noChange
  }
}

export const numberShown = directive(NumberShown)
