/**
 * Renders a large view in two steps, so that a phone responds to a press sooner: first the visible part, and all of it
 * after the next paint. `isWhole` is false in the first step. The second step may only add content at the end.
 */
import { AsyncDirective, directive } from 'lit-html/async-directive.js'
import { painted } from './draw.ts'

type View = (isWhole: boolean) => unknown

class InTwoSteps extends AsyncDirective {
  #view?: View
  #isWhole = false

  render(view: View): unknown {
    if (!this.#view) void painted().then(this.#complete)
    this.#view = view
    return view(this.#isWhole)
  }

  #complete = (): void => {
    this.#isWhole = true
    if (this.isConnected) this.setValue(this.#view!(true))
  }
}

export const inTwoSteps = directive(InTwoSteps)
