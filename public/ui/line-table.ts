/**
 * Renders a table whose rows expand, one at a time, to show details and actions. The table doesn't scroll by itself, so
 * its header can stay visible while the page scrolls.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { orFailed } from './loading.ts'
import { keepUnderThumb, showOpened } from './under-thumb.ts'

interface Column<Row> {
  name: string
  /** The width of the column as a CSS grid track: "92px". By default it shares the remaining space. */
  width?: string
  /** Aligns the digits of numbers. */
  isNumber?: boolean
  /** Hidden on phones. Show the same information in another column there. */
  onlyDesk?: boolean
  cell(row: Row): unknown
}

export interface LineTable<Row, Key> {
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  keyOf(row: Row): Key
  /** The key of the open row, and the function that opens another. Null closes it. */
  opened: Key | null
  open(key: Key | null): void
  /** Called only for the open row. */
  body(row: Row): unknown
  /** Returns the heading of the group that starts with this row, if one does. */
  heading?(row: Row): unknown
  /** Two icon buttons at the end of each row, hidden on phones. Repeat them in `body` for phones. */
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
  const press = (key: Key, isOpen: boolean) => (event: Event) => {
    const row = (event.currentTarget as Element).parentElement!
    keepUnderThumb(() => open(isOpen ? null : key))(event)
    if (!isOpen) void showOpened(() => (row.isConnected ? row : null))
  }
  const line = (row: Row) => {
    const key = keyOf(row)
    const isOpen = key === opened
    const group = heading?.(row)
    return html`
      ${group ? html`<h3>${group}</h3>` : nothing}
      <section class=${isOpen ? 'open' : ''}>
        <button type="button" class="cells" aria-expanded=${isOpen} @click=${press(key, isOpen)}>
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
