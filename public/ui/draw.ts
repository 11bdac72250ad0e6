/** How features put what they draw on the page: each into a place of its own. */
import { html, render, type TemplateResult } from 'lit-html'

const drawn = new WeakSet<Element>()

/** A place that a feature fills later, by its name. Until then it says that it loads, or stays empty. */
export const slot = (name: string, empty = false): TemplateResult =>
  empty
    ? html`<div id=${name} class="slot"></div>`
    : html`<div id=${name} class="slot"><p class="loading" role="status">טוען...</p></div>`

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
