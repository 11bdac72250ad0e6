/**
 * A page is drawn from its records: whoever changes one says `changed()`, and the page, which alone knows its
 * features, is drawn anew. Only what differs is touched.
 */
import { render } from 'lit-html'
import { withAge } from './old-data.ts'

let drawPage: () => unknown = () => {}
const above = new Set<() => unknown>()
let frame = 0
let isDrawing = false

/** Said once, by the page's `main.ts`: how all of it is drawn. Draws it for the first time. */
export function drawnBy(draw: () => unknown): void {
  drawPage = draw
  redraw()
}

/** What stands above the page, a window, is drawn whenever the page is. Returns the end of that. */
export function drawnWithPage(draw: () => unknown): () => void {
  above.add(draw)
  return () => void above.delete(draw)
}

/** After any change of a record. However often it is said, one drawing follows, before the next picture. */
export function changed(): void {
  frame ||= requestAnimationFrame(redraw)
}

/** Draws at once, for who goes on to focus or scroll to what is new. */
export function redraw(): void {
  cancelAnimationFrame(frame)
  frame = 0
  if (isDrawing) {
    changed() // a view changed a record while it was drawn: once more, afterwards
    return
  }
  isDrawing = true
  try {
    withAge(document.body, drawPage)
    for (const draw of above) draw()
  } finally {
    isDrawing = false
  }
}

/**
 * Once what was drawn is on the screen. What nobody sees yet waits for it: dozens of questions sent before the next
 * picture hold that up by a quarter of a second on a phone. A page in the background has no pictures.
 */
export const painted = (): Promise<void> =>
  new Promise((done) => {
    requestAnimationFrame(() => setTimeout(done))
    setTimeout(done, document.hidden ? 0 : 1000)
  })

/** What the page shows once its code or its data has come; undefined when it does not within some seconds. */
export async function untilShown<Found>(
  find: () => Found | null | undefined,
  seconds = 10,
): Promise<Found | undefined> {
  const end = performance.now() + seconds * 1000
  for (;;) {
    const found = find()
    if (found) return found
    if (performance.now() > end) return undefined
    await new Promise((done) => setTimeout(done, 50))
  }
}

const drawn = new WeakSet<Element>()

/**
 * Draws a view into a place, replacing what was there; drawn again, only what changed is touched.
 * False when the page has no such place (any more): the answer came after its screen was left.
 */
export function draw(place: Element | string, view: unknown): boolean {
  const element = typeof place === 'string' ? document.getElementById(place) : place
  if (!element) return false
  if (!drawn.has(element)) {
    element.replaceChildren()
    drawn.add(element)
  }
  render(view, element as HTMLElement)
  return true
}
