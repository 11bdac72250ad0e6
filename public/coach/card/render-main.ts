/** Draws the open trainee's card. */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { draw } from '../../ui/draw.ts'
import { loading } from '../../ui/loading.ts'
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
  const listed = panel.selfMode ? ownSections : [...chips, ...sections]
  const ready = listed.filter((section) => !section.afterReading || isRead(card))
  const shown = new Map(ready.map((section) => [section, section.view(card)] as const))
  for (const [section, view] of shown) if (!view) shown.delete(section)
  const viewOf = (section: Section) => shown.get(section) ?? nothing

  draw(
    'card',
    keyed(
      card,
      panel.selfMode
        ? ownSections.map(viewOf)
        : html`
          ${quickNav([...shown.keys()])}
          ${cardHead(card, chips.map(viewOf))}
          ${sections.map(viewOf)}
          ${isRead(card) ? nothing : html`<section class="card">${loading()}</section>`}`,
    ),
  )
  startLoads(card, [...shown.keys()])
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
