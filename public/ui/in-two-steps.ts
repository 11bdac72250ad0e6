/**
 * A press is answered with the next picture, and a phone takes long to draw much: what is in sight comes first, the rest
 * with the picture after that. `view` hears whether it is the whole that it draws; what it adds stands below.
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
