/**
 * Calls `then` at once, and whenever the page's height has changed, before that is painted. Returns a function that
 * ends it.
 *
 * It looks only once a frame: when `then` scrolls, lines come into view and the page grows again, which browsers would
 * report as an error of the observer.
 */
export function whenPageGrows(then: () => void): () => void {
  let height = Number.NaN
  let frame = 0
  const page = new ResizeObserver(([body]) => {
    const next = body!.contentRect.height
    if (next === height) return
    height = next
    page.disconnect()
    frame = requestAnimationFrame(() => page.observe(document.body))
    then()
  })
  page.observe(document.body)
  return () => {
    cancelAnimationFrame(frame)
    page.disconnect()
  }
}
