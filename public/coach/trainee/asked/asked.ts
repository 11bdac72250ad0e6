/** The card of somebody who hasn't agreed yet to be this coach's trainee: why nothing else opens, and whom to ask. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { signInHelp } from '../../../shared/profile/sign-in-help.ts'
import { supportLink } from '../../../shared/support-link.ts'
import type { Card } from '../../card.ts'

export const askedNotice = ({ trainee }: Card): TemplateResult => html`
  <section id="asked" class="card stack">
    <h2>⏳ <bdi>${nameOf(trainee)}</bdi> עוד לא אישר שתהיה המאמן שלו</h2>
    <p>הכתובת הזו כבר מוכרת במערכת: היה לה מאמן אחר, או שיש לה פאנל מאמן. לכן השאלה מחכה לו באפליקציית המתאמנים. אחרי שיענה "כן" ייפתחו כאן התוכנית, היומנים והצ׳אט.</p>
    <p class="quiet">${signInHelp}</p>
    <p class="quiet">הוא לא קורא מיילים, או לא מצליח להיכנס? מנהל המערכת יכול לאשר במקומו. ${supportLink()}</p>
  </section>`
