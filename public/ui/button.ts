/** One press, one action: a button that works does not work twice. */

/** How manieth click of a quick row is under way; 2 is the second one of a double click. */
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

/** A line so close below a button, in pixels, answers it. */
const NEAR = 100

/**
 * A listener for a button's click or a form's submit. Until the work is done, the button shows it and takes
 * no further press. It stays focusable meanwhile, so nobody loses his place on the page.
 *
 * The second click of a double click is no press either: what it hits has only just slid under the finger.
 * Where each press counts (a portion of water, one place up), listen to the click without this.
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

/** The line below a button that says how it went comes into sight, where the button stood at the screen's edge. */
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
