/**
 * Shows toasts, menus and suggestions above everything else on the page. Safari before 17 has no popovers: there
 * `position: fixed` and `z-index` in their styles do the same.
 */
const isSupported = 'showPopover' in (globalThis.HTMLElement?.prototype ?? {})

/** Shows an element until it is removed. Call it again after moving the element: a moved popover is hidden. */
export function showPopover(element: HTMLElement): void {
  if (!isSupported) return
  element.popover = 'manual'
  if (!element.matches(':popover-open')) element.showPopover()
}

/**
 * Shows an element until the user presses Escape or anywhere beside it. Returns a function that closes it.
 * `closed` is called once in every case.
 */
export const showDismissible = (element: HTMLElement, closed: () => void): (() => void) =>
  isSupported ? openNative(element, closed) : openFixed(element, closed)

function openNative(element: HTMLElement, closed: () => void): () => void {
  element.popover = 'auto'
  element.addEventListener('toggle', (event) => {
    if ((event as ToggleEvent).newState === 'closed') closed()
  })
  element.showPopover()
  return () => element.hidePopover()
}

function openFixed(element: HTMLElement, closed: () => void): () => void {
  const focused = document.activeElement as HTMLElement | null
  const end = new AbortController()
  const options = { capture: true, signal: end.signal }
  const close = () => {
    if (end.signal.aborted) return
    end.abort()
    if (element.contains(document.activeElement)) focused?.focus({ preventScroll: true })
    closed()
  }
  const leaveByPress = (event: Event) => {
    if (!element.contains(event.target as Node)) close()
  }
  const leaveByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault() // closes only the menu, not the dialog around it
    close()
  }
  document.addEventListener('pointerdown', leaveByPress, options)
  document.addEventListener('keydown', leaveByKey, options)
  return close
}
