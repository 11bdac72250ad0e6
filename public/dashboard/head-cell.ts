/** A cell of the row on top of every tab: how one thing stands, in a word. Pressed, its details open below the row. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { changed } from '../ui/draw.ts'
import { orFailed } from '../ui/loading.ts'
import './head-cell.css'

interface HeadCell {
  id: string
  /** An emoji. */
  icon: string
  title: string
  /** How it stands: a state or a sum. */
  value: unknown
  /** What is wanted from the trainee, in one line. It is shown until a cell is pressed. */
  asks?: unknown
  details(): unknown
}

/** The id of the open cell, '' after a press that closed it. */
let pressed: string | undefined

export function headCell({ id, icon, title, value, asks, details }: HeadCell): TemplateResult {
  const isOpen = pressed === id
  const asked = pressed === undefined && asks
  return html`
    <div id=${id} class="head-cell">
      <button type="button" aria-expanded=${isOpen} @click=${() => openHeadCell(isOpen ? '' : id)}>
        <small>${icon} ${title}</small> <b>${value}</b>
      </button>
      ${isOpen ? html`<div class="details">${orFailed(details)}</div>` : asked ? html`<div class="asks">${asked}</div>` : nothing}
    </div>`
}

/** A cell that isn't on the screen yet is open as soon as it comes. */
export function openHeadCell(id: string): void {
  pressed = id
  changed()
}
