/** Shows the first rows of a long list, with a button for more. A single remaining row is shown without a button. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../domain/numbers.ts'
import { changed } from './draw.ts'

/** How many more rows the user asked to see, by list. The key is an object that belongs to that list alone. */
const asked = new WeakMap<object, number>()

/** The number of rows that a press adds. Thousands at once would slow down every keystroke on the page. */
const PORTION = 200

interface FirstFew<Row> {
  shown: readonly Row[]
  /** The button, to be shown below the rows. */
  more: TemplateResult | typeof nothing
}

/** `what` names the rows on the button: "עוד 7 הערות". */
export function firstFew<Row>(of: object, rows: readonly Row[], count: number, what = ''): FirstFew<Row> {
  const further = asked.get(of) ?? 0
  const inSight = count + further
  if (rows.length <= inSight + 1) return { shown: rows, more: nothing }
  const showMore = () => {
    asked.set(of, further + PORTION)
    changed()
  }
  const more = html`<button type="button" class="button bare" @click=${showMore}>עוד ${number(rows.length - inSight)} ${what}</button>`
  return { shown: rows.slice(0, inSight), more }
}
