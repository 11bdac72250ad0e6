/** A window above the page. The ground of sheets and questions: use `openSheet`, `ask`, `tell` and their like. */
import { nothing, render } from 'lit-html'
import { onBack } from './back.ts'
import { drawnWithPage } from './draw.ts'
import { withAge } from './old-data.ts'
import { keepNoticesInFront } from './toast.ts'

export interface Dialog {
  readonly isOpen: boolean
  /** Completes when it was closed, by whatever way. */
  readonly closed: Promise<void>
  draw(view: unknown): void
  close(): Promise<void>
  /** Closes it as ✕ does: asks first where it may be kept open. */
  leave(): Promise<unknown>
}

interface DialogOptions {
  /** Read aloud when it opens. */
  label: string
  kind: string
  /** Asked before Escape, Back, ✕ or a press beside the window closes it. */
  mayClose?(): boolean | Promise<boolean>
}

let usesKeyboard = false
globalThis.addEventListener?.('keydown', () => (usesKeyboard = true), true)
globalThis.addEventListener?.('pointerdown', () => (usesKeyboard = false), true)

/** For so long a window that has just appeared takes no press: it was meant for what stood there before. */
const MOMENT = 350

/**
 * Escape, Back and a press beside it close the window; what had the focus gets it again. A view that is a function
 * is drawn anew with the page, at each `changed()`.
 */
export function openDialog({ label, kind, mayClose }: DialogOptions, view: unknown): Dialog {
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
      field?.blur() // it tells what was typed there only now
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
    if (!isGone) withAge(element, () => render(typeof next === 'function' ? next() : next, element))
  }
  const drawn = () => draw(view)
  drawn()
  const rest = typeof view === 'function' ? drawnWithPage(drawn) : () => {}
  element.style.pointerEvents = 'none'
  setTimeout(() => element.style.removeProperty('pointer-events'), MOMENT)
  document.body.append(element)
  element.showModal()
  // A field that asks for the focus gets it before the title, which stands first.
  const wanted = [...element.querySelectorAll<HTMLElement>('[autofocus]')].at(-1) ?? document.activeElement
  if (wanted instanceof HTMLElement) wanted.focus()
  hideOutline()
  keepNoticesInFront()
  const release = onBack(leave)
  element.addEventListener('close', async () => {
    // Some browsers take no for an answer only once: another Escape closes the window unasked.
    if (!isLet) {
      element.showModal()
      return leave()
    }
    element.ariaHidden = 'true' // it only fades from here on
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
 * Safari outlines what gets the focus from a window that opens or closes, even after a tap. Only keyboard users need
 * that.
 */
function hideOutline(): void {
  const focused = document.activeElement
  if (usesKeyboard || !(focused instanceof HTMLElement) || !focused.matches('button, a, h1')) return
  focused.blur()
  focused.focus({ focusVisible: false, preventScroll: true })
}

/** Both press and release must be beside it: selecting text may end there. */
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
