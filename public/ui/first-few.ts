/** The first few of a long list, and one line that brings the rest. A single one more is shown at once. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { changed } from './draw.ts'

/** Lists that somebody asked to see whole: each is known by what belongs to it alone, a record or a screen. */
const whole = new WeakSet<object>()

interface FirstFew<Row> {
  shown: readonly Row[]
  /** Stands below them. */
  more: TemplateResult | typeof nothing
}

/** `rest` names what is still to come: "עוד 7 הערות" */
export function firstFew<Row>(
  of: object,
  rows: readonly Row[],
  count: number,
  rest: (left: number) => string,
): FirstFew<Row> {
  if (whole.has(of) || rows.length <= count + 1) return { shown: rows, more: nothing }
  const showAll = () => {
    whole.add(of)
    changed()
  }
  const more = html`<button type="button" class="button bare" @click=${showAll}>${rest(rows.length - count)}</button>`
  return { shown: rows.slice(0, count), more }
}
