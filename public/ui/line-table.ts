/**
 * A table whose lines open, one of them at a time: names above, a line for each row, and below the open one what
 * there is to do with it. It does not scroll by itself, so its names stay in sight while the page does.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { orFailed } from './loading.ts'
import { underThumb } from './under-thumb.ts'

interface Column<Row> {
  name: string
  /** Of the column, as a grid takes it: "92px". What is left, unless given. */
  width?: string
  /** Numbers stand below each other. */
  isNumber?: boolean
  /** A phone has no room for it: there another column tells it. */
  onlyDesk?: boolean
  cell(row: Row): unknown
}

export interface LineTable<Row, Key> {
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  keyOf(row: Row): Key
  /** Which line is open, and what a press on one makes of it: null closes it. */
  opened: Key | null
  open(key: Key | null): void
  /** Built only while its line is open. */
  body(row: Row): unknown
  /** Of the group that begins with this row. */
  heading?(row: Row): unknown
  /** Two icons at the end of each line, where there is room; on a phone they belong into its body. */
  tools?(row: Row): unknown
}

export function lineTable<Row, Key>({
  columns,
  rows,
  keyOf,
  opened,
  open,
  body,
  heading,
  tools,
}: LineTable<Row, Key>): TemplateResult {
  const widths = (shown: readonly Column<Row>[]) =>
    shown.map(({ width = 'minmax(0, 1fr)' }) => width).join(' ')
  const kind = ({ isNumber, onlyDesk }: Column<Row>) =>
    `${isNumber ? 'num' : ''} ${onlyDesk ? 'only-desk' : ''}`
  const line = (row: Row) => {
    const key = keyOf(row)
    const isOpen = key === opened
    const group = heading?.(row)
    return html`
      ${group ? html`<h3>${group}</h3>` : nothing}
      <section class=${isOpen ? 'open' : ''}>
        <button type="button" class="cells" aria-expanded=${isOpen} @click=${underThumb(() => open(isOpen ? null : key))}>
          ${columns.map((column) => html`<span class=${kind(column)}>${column.cell(row)}</span>`)}
        </button>
        ${tools ? html`<div class="tools only-desk">${tools(row)}</div>` : nothing}
        ${isOpen ? html`<div class="body">${orFailed(() => body(row))}</div>` : nothing}
      </section>`
  }
  return html`
    <div
      class=${`line-table ${tools ? 'with-tools' : ''}`}
      style=${`--desk: ${widths(columns)}; --phone: ${widths(columns.filter(({ onlyDesk }) => !onlyDesk))}`}
    >
      <header class="cells">${columns.map((column) => html`<span class=${kind(column)}>${column.name}</span>`)}</header>
      ${repeat(rows, keyOf, line)}
    </div>`
}
