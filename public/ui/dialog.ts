/** Opens a dialog above the page. Sheets and questions build on it: use `openSheet`, `ask` or `tell` where they fit. */
import { nothing, render } from 'lit-html'
import { onBack } from './back.ts'
import { drawnWithPage } from './draw.ts'
import { renderWithAge } from './old-data.ts'
import { keepNoticesInFront } from './toast.ts'

export interface Dialog {
  readonly isOpen: boolean
  /** Resolves when the dialog has closed, in whatever way. */
  readonly closed: Promise<void>
  draw(view: unknown): void
  close(): Promise<void>
  /** Closes the dialog as ✕ does: `mayClose` can prevent it. */
  leave(): Promise<unknown>
}

interface DialogOptions {
  /** Read by screen readers when the dialog opens. */
  label: string
  kind: string
  /** Called before Escape, Back, ✕ or a press outside closes the dialog. False keeps it open. */
  mayClose?(): boolean | Promise<boolean>
  /** The dialog opens by itself, perhaps right under a finger. */
  unexpected?: boolean
}

let usesKeyboard = false
globalThis.addEventListener?.('keydown', () => (usesKeyboard = true), true)
globalThis.addEventListener?.('pointerdown', () => (usesKeyboard = false), true)

/** How long a new dialog ignores presses, in ms: they were meant for what was there before. */
const MOMENT = 350
/** The same for a dialog that opens by itself: nobody expects it, so nobody stops in time. */
const SECOND = 1000

/** Calls `run` after the next paint: later on a slow phone, and on a hidden page not until the user is back. */
const whenSeen = (run: () => unknown) => requestAnimationFrame(() => requestAnimationFrame(run))

/** Stops the second click of a double click that has closed a dialog: it would hit the page below. */
function stopSecondClick(): void {
  const stop = (event: MouseEvent) => {
    if (event.detail < 2) return
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('click', stop, true)
  setTimeout(() => removeEventListener('click', stop, true), MOMENT)
}

/**
 * Opens a dialog that Escape, Back or a press outside closes. The focus then returns to where it was. If `view` is a
 * function, it renders again with the page, at each `changed()`.
 */
export function openDialog({ label, kind, mayClose, unexpected }: DialogOptions, view: unknown): Dialog {
  const element = document.createElement('dialog')
  element.className = kind
  element.ariaLabel = label

  let end: () => void
  const closed = new Promise<void>((done) => {
    end = done
  })
  const leave = async () => {
    if (element.open && mayClose) {
      const field = document.activeElement as HTMLElement | null
      field?.blur() // fields report their finished value only on blur
      if (!(await mayClose())) {
        if (element.contains(field)) field?.focus()
        return false
      }
    }
    await close()
  }
  let isLet = false
  const close = async () => {
    isLet = true
    if (element.open) {
      stopSecondClick()
      element.close()
      hideOutline()
    }
    return closed
  }

  element.addEventListener('cancel', (event) => {
    if (event.target !== element) return // a file picker in it was cancelled
    if (!event.cancelable) return // the browser closes it in any case, and `close` follows
    event.preventDefault()
    leave()
  })
  pressBeside(element, leave)

  let isGone = false
  const draw = (next: unknown) => {
    if (!isGone) renderWithAge(element, () => render(typeof next === 'function' ? next() : next, element))
  }
  const drawn = () => draw(view)
  drawn()
  const rest = typeof view === 'function' ? drawnWithPage(drawn) : () => {}
  element.style.pointerEvents = 'none'
  const takeTouches = () => element.style.removeProperty('pointer-events')
  document.body.append(element)
  element.showModal()
  if (unexpected) whenSeen(() => setTimeout(takeTouches, SECOND))
  else setTimeout(takeTouches, MOMENT)
  // The title has `autofocus` too, and comes first: a field with `autofocus` takes precedence.
  const wanted = [...element.querySelectorAll<HTMLElement>('[autofocus]')].at(-1) ?? document.activeElement
  if (wanted instanceof HTMLElement) wanted.focus()
  hideOutline()
  keepNoticesInFront()
  const release = onBack(leave)
  element.addEventListener('close', async () => {
    // Some browsers let a page refuse to close only once: a second Escape closes the dialog without asking.
    if (!isLet) {
      element.showModal()
      return leave()
    }
    element.ariaHidden = 'true' // from here on it only fades out
    rest()
    await release()
    end()
    await Promise.allSettled(element.getAnimations().map((animation) => animation.finished))
    isGone = true
    render(nothing, element) // ends the timers of its views, which would keep all of it in memory
    element.remove()
  })

  return {
    get isOpen() {
      return element.open
    },
    closed,
    close,
    leave,
    draw,
  }
}

/**
 * Removes the outline that Safari draws around the focused element when a dialog opens or closes, even after a tap.
 * Only keyboard users need it.
 */
function hideOutline(): void {
  const focused = document.activeElement
  if (usesKeyboard || !(focused instanceof HTMLElement) || !focused.matches('button, a, h1')) return
  focused.blur()
  focused.focus({ focusVisible: false, preventScroll: true })
}

/** Calls `leave` on a press outside. Both press and release must be outside: a text selection may end there. */
function pressBeside(element: HTMLDialogElement, leave: () => void): void {
  let began = false
  const beside = (event: MouseEvent) => {
    const box = element.getBoundingClientRect()
    const inside =
      event.clientX >= box.left &&
      event.clientX <= box.right &&
      event.clientY >= box.top &&
      event.clientY <= box.bottom
    return event.target === element && !inside
  }
  element.addEventListener('pointerdown', (event) => {
    began = beside(event)
  })
  element.addEventListener('click', (event) => {
    if (began && beside(event)) leave()
  })
}
