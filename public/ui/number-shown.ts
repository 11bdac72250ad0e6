/** Shows a number in its input without disturbing whoever types it: "72," already means 72. */
import { noChange } from 'lit-html'
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js'
import { readNumber } from './numbers.ts'

class NumberShown extends Directive {
  render(value: number | null | undefined, _whole?: boolean): unknown {
    return value ?? ''
  }

  override update(part: PropertyPart, [value, whole]: [value?: number | null, whole?: boolean]) {
    const input = part.element as HTMLInputElement
    const typed = readNumber(input.value, whole)
    // Half a number ("72.5.") may still be finished; once left, the field shows what is stored again.
    const typing = Number.isNaN(typed) && document.activeElement === input
    if (value !== undefined && !typing && typed !== value) input.value = value === null ? '' : String(value)
    return noChange
  }
}

export const numberShown = directive(NumberShown)
