/** Renders one cell of the status row at the top of every tab. Pressing it shows its details below the row. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { changed } from '../ui/draw.ts'
import { orFailed } from '../ui/loading.ts'
import './head-cell.css'

interface HeadCell {
  id: string
  /** An emoji. */
  icon: string
  title: string
  /** The current state or amount. */
  value: unknown
  /** What the trainee should do, in one line. It is shown until any cell is pressed. */
  asks?: unknown
  details(): unknown
}

/** The id of the open cell. Empty after a press that closed it, undefined before the first press. */
let openId: string | undefined

export function headCell({ id, icon, title, value, asks, details }: HeadCell): TemplateResult {
  const isOpen = openId === id
  const hint = openId === undefined && asks
  return html`
    <div id=${id} class="head-cell">
      <button type="button" aria-expanded=${isOpen} @click=${() => openHeadCell(isOpen ? '' : id)}>
        <small>${icon} ${title}</small> <b>${value}</b>
      </button>
      ${isOpen ? html`<div class="details">${orFailed(details)}</div>` : hint ? html`<div class="asks">${hint}</div>` : nothing}
    </div>`
}

/** Opens a cell. If it isn't on the screen yet, it is open when it appears. */
export function openHeadCell(id: string): void {
  openId = id
  changed()
}
