/** One press, one action: a button that works does not work twice. */

/**
 * A listener for a button's click or a form's submit. Until the work is done, the button shows it and takes
 * no further press. It stays focusable meanwhile, so nobody loses his place on the page.
 */
export function press<E extends Event>(work: (event: E) => unknown): (event: E) => Promise<void> {
  return async (event) => {
    const pressed = event.currentTarget as HTMLElement
    if (event.type === 'submit') event.preventDefault()
    if (pressed.ariaBusy === 'true' || pressed.ariaDisabled === 'true') return
    const busy = event instanceof SubmitEvent && event.submitter ? [pressed, event.submitter] : [pressed]
    for (const element of busy) element.setAttribute('aria-busy', 'true')
    try {
      await work(event)
    } finally {
      for (const element of busy) element.removeAttribute('aria-busy')
    }
  }
}
