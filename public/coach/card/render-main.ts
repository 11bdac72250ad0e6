/** Draws the open trainee's card. */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { draw } from '../../ui/draw.ts'
import { loadFailed, loading } from '../../ui/loading.ts'
import { panel } from '../state.ts'
import { type Card, cardIsOpen, openCard } from './card.ts'
import './card.css'
import { cardHead } from './head.ts'
import { quickNav } from './quick-nav.ts'
import { isRead } from './reading.ts'
import type { Section } from './section.ts'
import { chips, ownSections, sections } from './sections.ts'

/** The sections whose loads have begun, by card: a card drawn again keeps what they filled in. */
const begun = new WeakMap<Card, Set<Section>>()

/** Call it when something that the card shows has changed. Without an open card it does nothing. */
export function renderMain(): void {
  if (!cardIsOpen()) return
  const card = openCard()
  const shown: Section[] = []
  const viewOf = (section: Section): unknown => {
    const view = section.afterReading && !isRead(card) ? null : safely(section, card)
    if (view) shown.push(section)
    return view ?? nothing
  }
  draw('card', keyed(card, panel.selfMode ? ownSections().map(viewOf) : wholeCard(card, viewOf, shown)))
  startLoads(card, shown)
}

/** A section that can't make sense of what is stored leaves the rest of the card usable. */
function safely(section: Section, card: Card): unknown {
  try {
    return section.view(card)
  } catch (error) {
    console.error(error)
    return html`<section id=${section.id} class="card">${loadFailed(renderMain, 'החלק הזה לא נטען')}</section>`
  }
}

function wholeCard(card: Card, viewOf: (section: Section) => unknown, shown: readonly Section[]) {
  const marks = chips().map(viewOf)
  const views = sections().map(viewOf)
  return html`
    ${quickNav(shown)} ${cardHead(card, marks)} ${views}
    ${isRead(card) ? nothing : html`<section class="card">${loading()}</section>`}`
}

function startLoads(card: Card, shown: readonly Section[]): void {
  const known = begun.get(card) ?? new Set()
  begun.set(card, known)
  for (const section of shown) {
    if (known.has(section)) continue
    known.add(section)
    void section.load?.(card)
  }
}
