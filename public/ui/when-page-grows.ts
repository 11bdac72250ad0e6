/**
 * Calls `then` at once and whenever the page's height changes, before the next paint. Returns a function that ends it.
 *
 * It runs at most once per frame. `then` may scroll, and the lines that come into view make the page grow again:
 * without the limit, browsers would report a ResizeObserver error.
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
