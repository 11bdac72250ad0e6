/**
 * Knows whether somebody is at this device. A page can stay open and visible for hours while nobody is there to read it.
 */

/** In ms. */
const LATELY = 60_000

/** Opening the page counts as its first use. */
let usedAt = Date.now()
const waiting = new Set<() => unknown>()

/** Returns whether the page was opened, brought to the front, touched, scrolled or typed in within the last minute. */
export const isInUse = (): boolean => Date.now() - usedAt < LATELY

/** Calls `run` whenever somebody is back after a pause. */
export const whenUsedAgain = (run: () => unknown): unknown => waiting.add(run)

function noteUse(): void {
  const isBack = !isInUse()
  usedAt = Date.now()
  if (isBack) for (const run of waiting) run()
}

/** The browser repeats the last movement when the page changes under a resting mouse. */
let restsAt = ''
const noteMove = ({ screenX, screenY }: MouseEvent): void => {
  const place = `${screenX} ${screenY}`
  if (place === restsAt) return
  if (restsAt) noteUse()
  restsAt = place
}

// Not `scroll`: lists also scroll by themselves, to show a new message.
for (const event of ['pointerdown', 'touchmove', 'wheel', 'keydown', 'input'])
  globalThis.addEventListener?.(event, ({ isTrusted }) => isTrusted && noteUse(), {
    capture: true,
    passive: true,
  })
globalThis.addEventListener?.('pointermove', noteMove, { capture: true, passive: true })
globalThis.addEventListener?.('focus', ({ target }) => target === window && noteUse())
globalThis.document?.addEventListener('visibilitychange', () => !document.hidden && noteUse())
