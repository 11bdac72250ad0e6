/** Shows on the home screen what the trainee owes, with a link to the details and payment. */
import { html } from 'lit-html'
import { inShekels } from '../../../ui/numbers.ts'
import { hasCoach } from '../../coach.ts'
import { goDebts } from '../../go.ts'
import type { AppSection } from '../../parts.ts'
import { debts } from './debts.ts'

export const homeDebtCard: AppSection = {
  id: 'hl-debt',
  view() {
    const balance = debts.balance()
    if (!balance || balance <= 0) return null
    // A coach who was removed can't approve payments.
    if (!hasCoach() && !debts.former()) return null
    return html`
      <button type="button" id="hl-debt" class="card" @click=${goDebts}>
        <span class="row wrap">
          <span class="grow">💳 יתרת חוב פתוחה <b class="num">${inShekels(balance)}</b></span>
          <span class="chip">פרטים ותשלום ←</span>
        </span>
      </button>`
  },
}
