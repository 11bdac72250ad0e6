/** Renders a trainee's card: the header, the quick navigation and the sections. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { inColumns } from '../../../ui/columns.ts'
import { inTwoSteps } from '../../../ui/in-two-steps.ts'
import { areSettled, heldBack, settled, shownSections, viewsOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { marks, quickButtons, sections } from '../../sections.ts'
import { askedNotice } from '../../trainee/asked/asked.ts'
import './card.css'
import { cardHead } from './head.ts'
import { quickNav } from './quick-nav.ts'
import { notListedWarning } from './still-listed.ts'

/** The number of groups that fill a phone's screen. */
const SHOWN_FIRST = 2

export function cardView(card: Card): TemplateResult {
  if (card.trainee.is_asked)
    return html`${cardHead(card, nothing)}${notListedWarning(card)}${askedNotice(card)}`
  const head = shownSections(marks, card)
  const groups = sections.map((group) => shownSections(group, card))
  const below = () => html`
    ${quickNav(card, quickButtons, groups.flat())}
    ${notListedWarning(card)}
    ${inTwoSteps((isWhole) => inColumns(settled(isWhole ? groups : groups.slice(0, SHOWN_FIRST), card)))}`
  return html`
    ${cardHead(card, viewsOf(head))}
    ${areSettled(head, card) ? below() : nothing}
    ${heldBack([...head, ...groups.flat()], card)}`
}
