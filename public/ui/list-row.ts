/** Renders the rows of lists. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'

/** Renders each row with `view`. Its element stays the same when other rows come or go. */
export const eachRow = <Row extends { id: number | string }>(
  rows: readonly Row[],
  view: (row: Row, index: number) => unknown,
): unknown => repeat(rows, ({ id }) => id, view)

interface ListRow {
  title: unknown
  /** Small text below the title: when, how. */
  note?: unknown
  /** More small text below, such as a note that somebody wrote. */
  more?: unknown
  /** The row's number, such as a sum. */
  value?: unknown
  /** Small text below the number. */
  left?: unknown
  /** The number's colour (good, warn, bad, …), if it needs attention. White by default. */
  tone?: string
  /** One or two buttons. */
  actions?: unknown
  /** No longer valid: shown faded and struck through. */
  gone?: boolean
}

/**
 * Renders something that happened, with its actions: a receipt, a payment, a request. Put it into a `<ul class="list">`.
 */
export const listRow = ({
  title,
  note,
  more,
  value,
  left,
  tone,
  actions,
  gone,
}: ListRow): TemplateResult => html`
  <li class=${`entry ${gone ? 'gone' : ''}`}>
    <div class="text">
      <b>${title}</b>
      ${note ? html`<small>${note}</small>` : nothing}
      ${more ? html`<small class="more">${more}</small>` : nothing}
    </div>
    ${
      value === undefined
        ? nothing
        : html`<div class="sum"><b class=${`num ${tone ? `tone ${tone}` : ''}`}>${value}</b>${left ? html`<small>${left}</small>` : nothing}</div>`
    }
    ${actions ? html`<div class="actions">${actions}</div>` : nothing}
  </li>`
