/**
 * Renders the page from its records. After changing a record, a feature calls `changed()`, and the whole page renders
 * again. lit-html updates only the parts of the DOM that differ.
 */
import { render } from 'lit-html'
import { renderWithAge } from './old-data.ts'

let drawPage: () => unknown = () => {}
const above = new Set<() => unknown>()
let frame = 0
let isDrawing = false

/** Sets the page's render function and renders for the first time. The page's `main.ts` calls it once. */
export function drawnBy(draw: () => unknown): void {
  drawPage = draw
  redraw()
}

/** Renders an overlay, such as a dialog, whenever the page renders. Returns a function that stops this. */
export function drawnWithPage(draw: () => unknown): () => void {
  above.add(draw)
  return () => void above.delete(draw)
}

/** Call after any change to a record. Several calls share one render, before the next paint. */
export function changed(): void {
  frame ||= requestAnimationFrame(redrawUnlessHeld)
}

/** How long rendering waits for a button to be released, in ms. Some releases are never reported. */
const LONGEST_PRESS = 1000

/** When rendering no longer waits for the button that the mouse holds down. */
let heldUntil = -Infinity

globalThis.addEventListener?.(
  'mousedown',
  ({ button, target }) => {
    if (button || !(target instanceof Element) || target.matches('[type="range"]')) return // a slider is dragged
    if (target.closest('button, a, summary, label')) heldUntil = performance.now() + LONGEST_PRESS
  },
  true,
)
globalThis.addEventListener?.('mouseup', () => (heldUntil = -Infinity), true)

/**
 * Pressing a button also leaves a field, whose new value may change the page. If that moved or replaced the button before
 * the mouse is released, there would be no click.
 */
function redrawUnlessHeld(): void {
  if (performance.now() < heldUntil) frame = requestAnimationFrame(redrawUnlessHeld)
  else redraw()
}

/** Changes values of a record that only one feature shows, and renders the page. */
export function update<Of extends object>(record: Of, change: Partial<Of>): void {
  Object.assign(record, change)
  changed()
}

/** Renders at once. Use it before focusing or scrolling to something new. */
export function redraw(): void {
  cancelAnimationFrame(frame)
  frame = 0
  if (isDrawing) {
    changed() // a view changed a record while it was rendering: render again afterwards
    return
  }
  isDrawing = true
  try {
    renderWithAge(document.body, drawPage)
    for (const draw of above) draw()
  } finally {
    isDrawing = false
  }
}

/** Renders at once if something has changed. Use it when the fields on the screen are now for something else. */
export function drawChanges(): void {
  if (frame) redraw()
}

/**
 * Resolves after the next paint. Requests for content that isn't visible yet should wait for it: sent earlier, dozens
 * of them delay a phone's paint by a quarter of a second. Pages in the background never paint, hence the timeout.
 */
export const painted = (): Promise<void> =>
  new Promise((done) => {
    requestAnimationFrame(() => setTimeout(done))
    setTimeout(done, document.hidden ? 0 : 1000)
  })

/** Polls until `find` returns an element, whose code or data may still be loading. Undefined after `seconds`. */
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
 * Renders a view into an element, given directly or by its id. The first render replaces the element's content. Returns
 * false if the element doesn't exist, for instance because the user has left the screen.
 */
export function draw(container: Element | string, view: unknown): boolean {
  const element = typeof container === 'string' ? document.getElementById(container) : container
  if (!element) return false
  if (!drawn.has(element)) {
    element.replaceChildren()
    drawn.add(element)
  }
  render(view, element as HTMLElement)
  return true
}
