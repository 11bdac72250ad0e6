/** Sheets: a piece of work above the page. From below on a phone, from the side or in the middle on a desk. */
import { html, nothing } from 'lit-html'
import { type Dialog, openDialog } from './dialog.ts'
import { closeIcon } from './icons.ts'

interface SheetOptions {
  title: string
  /** Before the title: its colour, an emblem. */
  mark?: unknown
  /** A quiet line under the title. */
  note?: unknown
  /** On a desk: `side` leaves the page in view, `middle` is for short work, `wide` for tables and charts. */
  place?: 'side' | 'middle' | 'wide'
  /** Asked before Escape, Back, ✕ or a press beside the sheet closes it: nobody loses a filled form. */
  mayClose?(): boolean | Promise<boolean>
}

/**
 * Opens a sheet with a view in it; `draw` shows a newer one.
 * A `<footer>` at the end of the view stays in sight while the rest scrolls. A view that is a function is drawn anew
 * with the page.
 */
export function openSheet(options: SheetOptions, view: unknown): Dialog {
  const { title, mark, note, place = 'middle', mayClose } = options
  const whole = (content: unknown) => html`
    <header>
      <div class="grow">
        <h2 tabindex="-1" autofocus>${mark ?? nothing}${title}</h2>
        ${note ? html`<p class="quiet">${note}</p>` : nothing}
      </div>
      <button class="button bare icon" aria-label="סגור" @click=${() => dialog.leave()}>${closeIcon}</button>
    </header>
    <div class="body">${content}</div>`
  const drawn = typeof view === 'function' ? () => whole(view()) : whole(view)
  const dialog = openDialog({ label: title, kind: `sheet ${place}`, mayClose }, drawn)
  return {
    ...dialog,
    get isOpen() {
      return dialog.isOpen
    },
    draw: (next) => dialog.draw(whole(next)),
  }
}
