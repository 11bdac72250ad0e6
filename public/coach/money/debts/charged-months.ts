/** Asks which months a charge is for. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { periodOf, presentPeriod } from '../../../../domain/coaching-period.ts'
import { COACHING } from '../../../../domain/debts.ts'
import { planMonths } from '../../../../domain/prices.ts'
import { chargeableMonths } from '../../../../domain/schedule.ts'
import { monthYear } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { Card } from '../../card.ts'
import type { Money } from '../../money.ts'
import { chip, chipGroup } from '../chips.ts'

export interface Charge {
  /** The ids of the months. Empty: the next period. Null: something else. Undefined until the coach has said so. */
  forMonths?: number[] | null
}

/** A charge for coaching can ask for months of the schedule. Then nobody is asked for them twice. */
export const asksForMonths = (card: Card, { payments, ledger }: Money, category: string): boolean =>
  category === COACHING &&
  payments.length > 0 &&
  (planMonths(periodOf(card.trainee).plan_type) > 0 ||
    chargeableMonths(payments, ledger, presentPeriod(card.trainee)).length > 0)

/**
 * Changes nothing itself: each chip hands the complete next value to `type`. Taking away the last
 * chosen month gives undefined and not an empty list, because an empty list would mean the next
 * period.
 */
export function chargedMonths(
  card: Card,
  { payments, ledger }: Money,
  draft: Charge,
  type: (change: Charge) => void,
): TemplateResult {
  const { forMonths } = draft
  const answer = (text: string, isChosen: boolean, next: Charge['forMonths']) =>
    chip(text, isChosen, () => type({ forMonths: next }))
  const present = presentPeriod(card.trainee)
  const months = chargeableMonths(payments, ledger, present)
  const period = months.filter((month) => month.period === present).map(({ id }) => id)
  // Compares as sets, since ids are added in the order of the presses. With the period [4, 5, 6],
  // a choice of [5, 4, 6] is whole. [4, 5, 6, 9] is not, as 4 ids differ from 3, and a press on
  // the whole-period chip then replaces it with [4, 5, 6]. Pressing that chip when the choice is
  // whole clears the answer.
  const isWhole = forMonths?.length === period.length && period.every((id) => forMonths.includes(id))
  // Only the first 4 months are shown at first, but the whole-period chip chooses months beyond
  // them too.
  const { shown, more } = firstFew(draft, months, 4, 'חודשים')
  return chipGroup(
    'על מה?',
    html`
      ${period.length > 1 ? answer(`כל התקופה · ${period.length} חודשים`, isWhole, isWhole ? undefined : period) : nothing}
      ${shown.map(({ id, period_start, charge_id, amount }) => {
        const isChosen = !!forMonths?.includes(id)
        const next = isChosen ? forMonths!.filter((month) => month !== id) : [...(forMonths ?? []), id]
        const instead = charge_id === null ? '' : ` · במקום ${inShekels(amount)}`
        return answer(monthYear(period_start) + instead, isChosen, next.length ? next : undefined)
      })}
      ${more}
      ${answer('התקופה הבאה', forMonths?.length === 0, [])}
      ${answer('משהו אחר', forMonths === null, null)}`,
  )
}
