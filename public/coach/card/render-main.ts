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
  const shown: Section[] = []
  const viewOf = (section: Section): unknown => {
    const view = isWaiting(section, card) ? wait(section) : safely(section, card)
    if (view) shown.push(section)
    return view ?? nothing
  }
  draw('card', keyed(card, panel.selfMode ? ownSections().map(viewOf) : wholeCard(card, viewOf, shown)))
  startLoads(card, shown)
}

const isWaiting = ({ afterReading }: Section, card: Card): boolean => !!afterReading && !isRead(card)

/** The plan keeps the place of all that is read with it: the others may have nothing to show. */
const wait = (section: Section): TemplateResult | null =>
  section === trainingSection ? html`<section id=${section.id} class="card">${loading()}</section>` : null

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
  return html`${quickNav(shown)} ${cardHead(card, marks)} ${views}`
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
