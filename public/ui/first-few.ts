/** The first few of a long list, and one line that brings the rest. A single one more is shown at once. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { changed } from './draw.ts'

/** How many more somebody asked to see, for each list: it is known by what belongs to it alone, a record or a screen. */
const asked = new WeakMap<object, number>()

/** So many come with a press: with thousands at once, each key typed beside them would wait for all. */
const PORTION = 200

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
  const further = asked.get(of) ?? 0
  const inSight = count + further
  if (rows.length <= inSight + 1) return { shown: rows, more: nothing }
  const showMore = () => {
    asked.set(of, further + PORTION)
    changed()
  }
  const more = html`<button type="button" class="button bare" @click=${showMore}>${rest(rows.length - inSight)}</button>`
  return { shown: rows.slice(0, inSight), more }
}
