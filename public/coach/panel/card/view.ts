/** The open trainee's card: who he is and how he is doing, the ways to its parts, and then these. */
import { html, type TemplateResult } from 'lit-html'
import { inTwoSteps } from '../../../ui/in-two-steps.ts'
import { inColumns, shownSections, viewsOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { marks, quickButtons, sections } from '../../sections.ts'
import './card.css'
import { cardHead } from './head.ts'
import { quickNav } from './quick-nav.ts'
import { leftNote } from './still-his.ts'

/** So many groups fill a phone's screen. */
const IN_SIGHT = 2

export const cardView = (card: Card): TemplateResult =>
  html`${inTwoSteps((isWhole) => {
    const groups = (isWhole ? sections : sections.slice(0, IN_SIGHT)).map((group) =>
      shownSections(group, card),
    )
    return html`
    ${cardHead(card, viewsOf(shownSections(marks, card)))}
    ${quickNav(card, quickButtons, groups.flat())}
    ${leftNote(card)}
    ${inColumns(groups)}`
  })}`
