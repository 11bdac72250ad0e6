/** Opens a sheet: a dialog with a title bar. It comes from below on phones, from the side or centre on wide screens. */
import { html, nothing } from 'lit-html'
import { type Dialog, openDialog } from './dialog.ts'
import { closeIcon } from './icons.ts'

interface SheetOptions {
  title: string
  /** Shown before the title: a colour dot or an emblem. */
  mark?: unknown
  /** Small text under the title. */
  note?: unknown
  /** On wide screens: `side` keeps the page visible, `middle` suits short tasks, `wide` suits tables and charts. */
  layout?: 'side' | 'middle' | 'wide'
  /** Called before Escape, Back, ✕ or a press outside closes the sheet. Return false to protect a filled form. */
  mayClose?(): boolean | Promise<boolean>
}

/**
 * Opens a sheet with a view, which `draw` can replace. A `<footer>` at the end of the view stays visible while the rest
 * scrolls. If `view` is a function, it renders again with the page.
 */
export function openSheet(options: SheetOptions, view: unknown): Dialog {
  const { title, mark, note, layout = 'middle', mayClose } = options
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
  const dialog = openDialog({ label: title, kind: `sheet ${layout}`, mayClose }, drawn)
  return {
    ...dialog,
    get isOpen() {
      return dialog.isOpen
    },
    draw: (next) => dialog.draw(whole(next)),
  }
}
