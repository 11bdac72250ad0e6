/** Asks which months a charge is for. */
import { html, type TemplateResult } from 'lit-html'
import { hasPeriod, periodOf } from '../../../../domain/coaching-period.ts'
import { COACHING } from '../../../../domain/debts.ts'
import { planMonths } from '../../../../domain/prices.ts'
import { chargeableMonths } from '../../../../domain/schedule.ts'
import { monthYear } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { Card } from '../../card.ts'
import type { Money } from '../../money.ts'

export interface Charge {
  /** The ids of the months. Empty: the next period. Null: something else. Undefined until the coach has said so. */
  forMonths?: number[] | null
}

const periodStart = ({ trainee }: Card) => (hasPeriod(trainee) ? trainee.coaching_start : null)

/** A charge for coaching can ask for months of the schedule. Then nobody is asked for them twice. */
export const asksForMonths = (card: Card, { payments, ledger }: Money, category: string): boolean =>
  category === COACHING &&
  payments.length > 0 &&
  (planMonths(periodOf(card.trainee).plan_type) > 0 ||
    chargeableMonths(payments, ledger, periodStart(card)).length > 0)

export function chargedMonths(
  card: Card,
  { payments, ledger }: Money,
  draft: Charge,
  type: (change: Charge) => void,
): TemplateResult {
  const { forMonths } = draft
  const chip = (text: string, isChosen: boolean, next: Charge['forMonths']) => html`
    <button type="button" class="chip" aria-pressed=${isChosen} @click=${() => type({ forMonths: next })}>${text}</button>`
  const months = chargeableMonths(payments, ledger, periodStart(card))
  const { shown, more } = firstFew(draft, months, 4, 'חודשים')
  return html`
    <div class="choice" role="group" aria-label="על מה?">
      <span class="label" aria-hidden="true">על מה?</span>
      <div class="chips">
        ${shown.map(({ id, period_start, charge_id, amount }) => {
          const isChosen = !!forMonths?.includes(id)
          const next = isChosen ? forMonths!.filter((month) => month !== id) : [...(forMonths ?? []), id]
          const instead = charge_id === null ? '' : ` · במקום ${inShekels(amount)}`
          return chip(monthYear(period_start) + instead, isChosen, next.length ? next : undefined)
        })}
        ${more}
        ${chip('התקופה הבאה', forMonths?.length === 0, [])}
        ${chip('משהו אחר', forMonths === null, null)}
      </div>
    </div>`
}
