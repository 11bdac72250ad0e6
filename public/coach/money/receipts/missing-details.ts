/** Warns a coach without business details: receipts would call them a VAT-exempt business, without its number. */
import { html, nothing } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { panel } from '../../state.ts'

export function missingDetails(): unknown {
  if (panel.coachBizNumber) return nothing
  const open = async () => (await import('../accounting/business-details.ts')).openBusinessDetails()
  return html`
    <p class="row wrap">
      <span class="grow tone warn">על הקבלה יודפס "עוסק פטור", בלי מספר עוסק.</span>
      <button type="button" class="button small" @click=${press(open)}>פרטי העסק</button>
    </p>`
}
