/**
 * Shows a screen's sections in two columns on wide screens, each surface right below the one before it in its column. CSS
 * can do that only in another document order, and the keyboard and screen readers follow the document.
 *
 * `.sections` in `fold.css` sets the widths. On narrow screens it ignores what is set here.
 */
import { html, noChange, type TemplateResult } from 'lit-html'
import { Directive, directive, type ElementPart, type PartInfo } from 'lit-html/directive.js'
import { recordOf, type Shown, surfaces } from './sections.ts'
import { contentMoved } from './when-page-grows.ts'

/** Renders the groups in one column, or in two on wide screens. */
export const inColumns = <Of extends object>(groups: readonly (readonly Shown<Of>[])[]): TemplateResult =>
  html`<div class="sections">${surfaces(groups, placed())}</div>`

/** Runs before the next paint, so that a surface is never seen in its old place. */
const sizes = new ResizeObserver(() => {
  for (const screen of document.querySelectorAll('.sections')) place(screen)
})

const placed = directive(
  class extends Directive {
    constructor(part: PartInfo) {
      super(part)
      sizes.observe((part as ElementPart).element)
    }

    render = () => noChange
  },
)

/**
 * The columns of the surfaces below an element: the screen, or a surface with an open editor, which takes the width of
 * both columns. A surface keeps its column, so nothing changes sides when another section opens.
 */
const columnsBelow = recordOf((_above: Element) => new WeakMap<Element, 0 | 1>())
const wasWide = new WeakMap<Element, boolean>()

/**
 * Columns count as equally long if they differ by less, in px. The next surface then goes to the second one, so that
 * there is something beside the screen's first section when that is long.
 */
const SLACK = 24

function place(screen: Element): void {
  const gap = Number.parseFloat(getComputedStyle(screen).rowGap)
  const shown = [...screen.children] as HTMLElement[]
  const boxes = shown.map((surface) => surface.getBoundingClientRect())
  let held = boxes.findIndex(({ bottom }) => bottom > 0)
  let hasMoved = false
  let columns = columnsBelow(screen)
  let top = 0
  const ends: [number, number] = [top, top]
  for (const [index, surface] of shown.entries()) {
    const height = boxes[index]!.height + gap
    const isWide = !!surface.querySelector(':scope > .editor.open')
    const column = columns.get(surface) ?? (ends[0] > top && ends[1] < ends[0] + SLACK ? 1 : 0)
    const start = isWide ? Math.max(...ends) : ends[column]
    if (isWide) {
      columns = columnsBelow(surface)
      top = start + height
      ends.fill(top)
    } else {
      columns.set(surface, column)
      ends[column] += height
    }

    if (wasWide.get(surface) === !isWide) held = index
    wasWide.set(surface, isWide)
    hasMoved ||= surface.style.getPropertyValue('--start') !== `${start}px`
    surface.style.setProperty('--start', `${start}px`)
    surface.classList.toggle('second', column === 1)
  }
  if (!hasMoved) return
  // A pressed line stays under the pointer, and what the user reads stays where it is.
  const shift = shown[held]!.getBoundingClientRect().top - boxes[held]!.top
  if (shift) scrollBy({ top: shift, behavior: 'instant' })
  contentMoved()
}
