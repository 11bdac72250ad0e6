/** Draws the open trainee's card. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { draw } from '../../ui/draw.ts'
import { loadFailed, loading } from '../../ui/loading.ts'
import { panel } from '../state.ts'
import { trainingSection } from '../training/section.ts'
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
  const views = (list: readonly Section[]) => new Map(list.map((section) => [section, viewOf(section, card)]))
  const marks = views(panel.selfMode ? [] : chips())
  const parts = views(panel.selfMode ? ownSections() : sections())
  const shown = [...marks, ...parts].flatMap(([section, view]) => (view ? [section] : []))
  const head = panel.selfMode ? nothing : [quickNav(shown), cardHead(card, [...marks.values()])]
  draw('card', keyed(card, [head, [...parts.values()]]))
  startLoads(card, shown)
}

const isWaiting = ({ afterReading }: Section, card: Card): boolean => !!afterReading && !isRead(card)

function viewOf(section: Section, card: Card): TemplateResult | null {
  // The plan keeps the place of all that is read with it: the others may have nothing to show.
  if (isWaiting(section, card))
    return section === trainingSection
      ? html`<section id=${section.id} class="card">${loading()}</section>`
      : null
  try {
    return section.view(card)
  } catch (error) {
    // A section that can't make sense of what is stored leaves the rest of the card usable.
    console.error(error)
    return html`<section id=${section.id} class="card">${loadFailed(renderMain, 'החלק הזה לא נטען')}</section>`
  }
}

function startLoads(card: Card, shown: readonly Section[]): void {
  const known = begun.get(card) ?? new Set()
  begun.set(card, known)
  for (const section of shown) {
    if (known.has(section) || isWaiting(section, card)) continue
    known.add(section)
    void section.load?.(card)
  }
}
