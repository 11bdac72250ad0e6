/** A sticky row on the card: it opens the most used tools, jumps to sections, and highlights the one in view. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { redraw } from '../../../ui/draw.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { countMark } from '../../../ui/nav.ts'
import type { Section, Shown } from '../../../ui/sections.ts'
import { whenPageGrows } from '../../../ui/when-page-grows.ts'
import type { Card } from '../../card.ts'
import { sectionIsThere } from '../../select-client.ts'

/** A button that opens something instead of jumping to a section. */
export interface QuickButton {
  label: string
  run(card: Card): unknown
}

export function quickNav(
  card: Card,
  own: readonly QuickButton[],
  shown: readonly Shown<Card>[],
): TemplateResult | typeof nothing {
  const jumps = shown.filter(({ section, view }) => section.jump && view !== nothing)
  if (!own.length && !jumps.length) return nothing
  const jumpButton = ({ section }: Shown<Card>) => {
    const { id, jump, news } = section
    return html`
      <button data-to=${id} aria-current=${id === here ? 'location' : nothing} @click=${() => go(card, section)}>${jump} ${countMark(news?.(card))}</button>`
  }
  // A button with news comes first: a phone shows only the start of the row.
  const hasNews = ({ section: { id, news } }: Shown<Card>) => id !== here && !!news?.(card)
  return html`
    <nav class="quick-nav" aria-label="ניווט בכרטיס" ${ref(watch)}>
      ${jumps.filter(hasNews).map(jumpButton)}
      ${own.map(({ label, run }) => html`<button @click=${() => run(card)}>${label}</button>`)}
      ${jumps.filter((one) => !hasNews(one)).map(jumpButton)}
    </nav>`
}

let nav: HTMLElement | undefined
/** The id of the current section: the one below the row, or the one that a button has just jumped to. */
let here: string | undefined
/** Until this time, the page is still scrolling to the pressed button's section, and `highlightCurrent` does nothing. */
let arrives = 0
/** How long the page scrolls after a press, in ms. */
const SCROLL_TIME = 900

/** Stops watching the page's height. Loading content moves the sections, just as scrolling does. */
let unwatch = () => {}

/** Called with the row when it appears, and with undefined when it is removed, for instance with the card. */
function watch(element?: Element): void {
  nav = element as HTMLElement | undefined
  here = undefined
  unwatch()
  if (nav) {
    addEventListener('scroll', highlightCurrent, { passive: true })
    unwatch = whenPageGrows(highlightCurrent)
  } else removeEventListener('scroll', highlightCurrent)
}

async function go(card: Card, { id, entered }: Section<Card>): Promise<void> {
  arrives = performance.now() + SCROLL_TIME
  show(id)
  // Doesn't wait if the section is there: an iPhone opens its keyboard only during the press.
  if (!document.getElementById(id) && !(await sectionIsThere(card, id))) return
  jumpTo(id)
  entered?.()
}

function highlightCurrent(): void {
  if (!nav || performance.now() < arrives) return
  const edge = nav.getBoundingClientRect().bottom + 16
  let nearest = Number.NEGATIVE_INFINITY
  let found: string | undefined
  for (const { dataset } of nav.querySelectorAll<HTMLElement>('[data-to]')) {
    const section = document.getElementById(dataset.to!)?.getBoundingClientRect()
    if (!section || section.top > edge || section.bottom < edge || section.top < nearest) continue
    nearest = section.top
    found = dataset.to
  }
  if (found !== here) show(found)
}

/** Highlights the section's button and scrolls it to the middle of the row. */
function show(id: string | undefined): void {
  here = id
  redraw()
  const button = nav?.querySelector('[aria-current]')
  if (!nav || !button) return
  const middle = (element: Element) => {
    const { left, width } = element.getBoundingClientRect()
    return left + width / 2
  }
  nav.scrollBy({ left: middle(button) - middle(nav), behavior: 'smooth' })
}
