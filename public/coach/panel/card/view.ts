/** The open trainee's card: who he is and how he is doing, the ways to its parts, and then these. */
import { html, type TemplateResult } from 'lit-html'
import { inColumns, shownSections, viewsOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import './card.css'
import { marks, quickButtons, sections } from '../../sections.ts'
import { cardHead } from './head.ts'
import { quickNav } from './quick-nav.ts'

export function cardView(card: Card): TemplateResult {
  const groups = sections.map((group) => shownSections(group, card))
  return html`
    ${cardHead(card, viewsOf(shownSections(marks, card)))}
    ${quickNav(card, quickButtons, groups.flat())}
    ${inColumns(groups)}`
}
