/**
 * Calls `then` at once and whenever the page's height changes, before the next paint. Returns a function that ends it.
 *
 * It runs at most once per frame, except after `contentMoved`. `then` may scroll, and the lines that come into view make
 * the page grow again: without the limit, browsers would report a ResizeObserver error.
 */
export function whenPageGrows(then: () => void): () => void {
  let height = Number.NaN
  let frame = 0
  const now = () => document.body.getBoundingClientRect().height
  const page = new ResizeObserver(() => {
    if (now() !== height) run()
  })
  const run = () => {
    height = now()
    page.disconnect()
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => page.observe(document.body))
    then()
  }
  page.observe(document.body)
  watching.add(run)
  return () => {
    cancelAnimationFrame(frame)
    page.disconnect()
    watching.delete(run)
  }
}

const watching = new Set<() => void>()

/**
 * A ResizeObserver that moves content calls this afterwards. Browsers would tell the observers of the whole page only in
 * the next frame, and report an error.
 */
export function contentMoved(): void {
  for (const run of watching) run()
}
