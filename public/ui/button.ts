/** Makes sure that one press starts one action: a busy button ignores further presses. */

/** The click count of the current click event: 2 is the second click of a double click. 0 between clicks. */
let click = 0
globalThis.document?.addEventListener(
  'click',
  ({ detail }) => {
    click = detail
    setTimeout(() => {
      click = 0
    })
  },
  true,
)

/** A status line at most this far below a button, in pixels, counts as its result. */
const NEAR = 100

/**
 * Returns a listener for a button's click or a form's submit. Until `work` is done, the button looks busy and ignores
 * further presses. It isn't disabled, because a disabled button would lose the keyboard focus.
 *
 * It also ignores the second click of a double click, which may hit a button that has only just moved under the finger.
 * Where each press counts (a portion of water, moving a row up), use a plain click listener.
 */
export function press<E extends Event>(work: (event: E) => unknown): (event: E) => Promise<void> {
  return async (event) => {
    const pressed = event.currentTarget as HTMLElement
    if (event.type === 'submit') event.preventDefault()
    const busy = event instanceof SubmitEvent && event.submitter ? [pressed, event.submitter] : [pressed]
    const isOff = busy.some(({ ariaBusy, ariaDisabled }) => ariaBusy === 'true' || ariaDisabled === 'true')
    if (click > 1 || isOff) return
    for (const element of busy) element.setAttribute('aria-busy', 'true')
    try {
      await work(event)
    } finally {
      for (const element of busy) element.removeAttribute('aria-busy')
      showAnswer(pressed)
    }
  }
}

/** Scrolls the status line below a button into view: after a press at the screen's edge it may be hidden. */
function showAnswer(pressed: HTMLElement): void {
  globalThis.requestAnimationFrame?.(() =>
    requestAnimationFrame(() => {
      const { top, bottom } = pressed.getBoundingClientRect()
      if (!pressed.isConnected || bottom < 0 || top > innerHeight) return
      const around = pressed.parentElement?.parentElement ?? pressed
      const answer = [...around.querySelectorAll('.status:not(:empty)')].find((line) => {
        const below = line.getBoundingClientRect().top - bottom
        return below >= 0 && below < NEAR
      })
      answer?.scrollIntoView({ block: 'nearest' })
    }),
  )
}
