/**
 * Shows short messages at the bottom of the page: `toast('נשמר ✓')`. A new toast replaces the last one. A toast with an
 * action stays for its full time, and the next one is shown together with it.
 */
import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { drawnWithPage } from './draw.ts'
import { showPopover } from './popover.ts'

export type ToastKind = 'ok' | 'err' | 'info'

interface Action {
  label: string
  run(): void
  /** Returns false when the action's target has left the screen. The toast then disappears too. */
  stillApplies?(): boolean
}

interface ToastOptions {
  action?: Action
  /** How long the toast stays. By default 2.5 s, or 6 s with an action. */
  seconds?: number
}

interface Toast {
  text: string
  kind: ToastKind
  action?: Action
}

let toasts: Toast[] = []
let region: HTMLElement | undefined

export function toast(text: string, kind: ToastKind = 'ok', options: ToastOptions = {}): void {
  const { action, seconds = action ? 6 : 2.5 } = options
  const next = { text, kind, action }
  toasts = [...toasts.filter((other) => other.action && other.text !== text), next]
  show()
  setTimeout(() => removeToast(next), seconds * 1000)
}

const stillApplies = ({ action }: Toast): boolean => action?.stillApplies?.() !== false

drawnWithPage(() => {
  for (const toast of toasts) if (!stillApplies(toast)) removeToast(toast)
})

function removeToast(toast: Toast): void {
  if (!toasts.includes(toast)) return
  toasts = toasts.filter((other) => other !== toast)
  show()
}

function show(): void {
  const box = region ?? makeRegion()
  bringToFront(box)
  render(
    // Each toast is a new element: it slides in and is read aloud, even if it says the same as the last one.
    repeat(
      toasts,
      (toast) => toast,
      (toast) => html`
      <p class=${`toast ${toast.kind}`}>
        <span class="grow">${toast.text.replaceAll(' ₪', '\u00a0₪')}</span>
        ${
          toast.action
            ? html`<button class="button small" @click=${() => {
                removeToast(toast)
                if (stillApplies(toast)) toast.action!.run()
              }}>${toast.action.label}</button>`
            : nothing
        }
      </p>`,
    ),
    box,
  )
}

function makeRegion(): HTMLElement {
  region = document.createElement('div')
  region.className = 'toasts'
  region.role = 'status'
  document.addEventListener('close', keepNoticesInFront, true)
  return region
}

/**
 * Moves toasts into a dialog that opens, and out of one that closes. Nothing outside an open dialog can be seen,
 * pressed or read by a screen reader.
 */
export function keepNoticesInFront(): void {
  if (region && toasts.length) bringToFront(region)
}

/**
 * Returns the distance from the screen's lower edge to the top of what toasts must not cover: a question, or a sheet's last
 * buttons. It ignores the dialog's opening animation. Elsewhere the styles decide.
 */
function footOf(host: Element): string | null {
  const kept = host.matches('.ask') ? host : host.querySelector('.sheet footer')
  if (!(host instanceof HTMLDialogElement && kept)) return null
  const inDialog = kept.getBoundingClientRect().top - host.getBoundingClientRect().top
  return `min(${innerHeight - host.offsetTop - inDialog}px, 100dvh - 96px)`
}

function bringToFront(box: HTMLElement): void {
  const host = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body
  const isMoved = box.parentElement !== host
  if (isMoved) host.prepend(box) // prepend: a dialog that renders another view removes what comes after it
  box.style.setProperty('--foot', footOf(host))
  showPopover(box)
  // Only new toasts slide in, not those that were moved.
  if (isMoved) for (const animation of box.getAnimations({ subtree: true })) animation.finish()
}
