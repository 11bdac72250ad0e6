/** Renders a trainee's card: the header, the quick navigation and the sections. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { signInHelp } from '../../../shared/profile/sign-in-help.ts'
import { supportLink } from '../../../shared/support-link.ts'
import { inColumns } from '../../../ui/columns.ts'
import { inTwoSteps } from '../../../ui/in-two-steps.ts'
import { areSettled, heldBack, settled, shownSections, viewsOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { marks, quickButtons, sections } from '../../sections.ts'
import './card.css'
import { cardHead } from './head.ts'
import { quickNav } from './quick-nav.ts'
import { deletedCard, notListedWarning } from './still-listed.ts'

/** The number of groups that fill a phone's screen. */
const SHOWN_FIRST = 2

export function cardView(card: Card): TemplateResult {
  const deleted = deletedCard(card)
  if (deleted) return deleted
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

/** Says why the card of somebody who hasn't agreed yet to be this coach's trainee is empty, and whom to ask. */
const askedNotice = ({ trainee }: Card): TemplateResult => html`
  <section id="asked" class="card stack">
    <h2>⏳ <bdi>${nameOf(trainee)}</bdi> עוד לא אישר שתהיה המאמן שלו</h2>
    <p>הכתובת הזו כבר מוכרת במערכת: היה לה מאמן אחר, או שיש לה פאנל מאמן. לכן השאלה מחכה לו באפליקציית המתאמנים. אחרי שיענה "כן" ייפתחו כאן התוכנית, היומנים והצ׳אט.</p>
    <p class="quiet">${signInHelp}</p>
    <p class="quiet">הוא לא קורא מיילים, או לא מצליח להיכנס? מנהל המערכת יכול לאשר במקומו. ${supportLink()}</p>
  </section>`
