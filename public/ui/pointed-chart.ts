/**
 * The base of charts that show the values of one chosen point as numbers. The last point is chosen until the user
 * slides a finger to another one or uses the arrow keys.
 */
import { nothing, type TemplateResult } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'

export abstract class PointedChart<Chart> extends AsyncDirective {
  #chart!: Chart
  #chosen?: number

  /** Returns the labels below the points, oldest first. */
  abstract names(chart: Chart): readonly string[]
  /** Returns the index of the touched point. `part` is the finger's position across the chart, from 0 to 1. */
  abstract pointAt(part: number, count: number): number
  abstract view(chart: Chart, chosen: number): TemplateResult

  render(chart: Chart): TemplateResult | typeof nothing {
    if (this.#chart && this.names(this.#chart).join() !== this.names(chart).join()) this.#chosen = undefined
    this.#chart = chart
    return this.#drawn()
  }

  get #last(): number {
    return this.names(this.#chart).length - 1
  }

  #drawn(): TemplateResult | typeof nothing {
    return this.#last < 0 ? nothing : this.view(this.#chart, this.#chosen ?? this.#last)
  }

  #choose(index: number): void {
    this.#chosen = Math.max(0, Math.min(this.#last, index))
    this.setValue(this.#drawn())
  }

  touch = (event: PointerEvent): void => {
    if (!event.isPrimary) return
    const box = (event.currentTarget as HTMLElement).getBoundingClientRect()
    this.#choose(this.pointAt((event.clientX - box.left) / box.width, this.#last + 1))
  }

  key = (event: KeyboardEvent): void => {
    const at = this.#chosen ?? this.#last
    const to = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: this.#last }[event.key]
    if (to === undefined) return
    event.preventDefault()
    this.#choose(to)
  }
}
