/** A trainee's payment schedule by month. Marking a month as paid issues its receipt. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { daysToEnd, presentPeriod, willRenew } from '../../../../domain/coaching-period.ts'
import { number } from '../../../../domain/numbers.ts'
import { planMonths } from '../../../../domain/prices.ts'
import { scheduleSums, splitMonths } from '../../../../domain/schedule.ts'
import { press } from '../../../ui/button.ts'
import { dayMonth, monthName, monthYear, shortDate } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { listRow } from '../../../ui/list-row.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { dateRange } from '../../../ui/range.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import { type Money, money, moneyLine, type Payment } from '../../money.ts'
import { offerReceipt } from '../receipts/issue.ts'
import { missingDetails } from '../receipts/missing-details.ts'
import { dropMonths, togglePayment } from './mark.ts'
import './payments.css'

export const paymentsSection: Section<Card> = {
  id: 'payments',
  load: money.load, // once, for all sections about the trainee's money
  follows: true,
  waitsForData: true,
  view(card) {
    const read = money.of(card)
    // A plan without months has no schedule, unless months of an earlier plan were paid.
    const isEmpty = read
      ? !Object.values(monthsOf(card, read)).flat().length
      : !planMonths(card.trainee.plan_type)
    if (isEmpty) return nothing
    return moneyLine(card, {
      id: 'payments',
      icon: '💳',
      title: 'לוח תשלומים',
      summary: (known) => summary(card, known),
      body: (known) => schedule(card, known),
    })
  },
}

const monthsOf = ({ trainee }: Card, { payments }: Money) => splitMonths(payments, presentPeriod(trainee))

function summary(card: Card, read: Money): TemplateResult {
  const { paidCount, count, paid, total } = scheduleSums(monthsOf(card, read).current)
  return html`<b><bdi dir="ltr">${paidCount}/${count}</bdi></b><span class="only-desk"> · ${number(paid)} מתוך ${inShekels(total)}</span>`
}

/** How many paid months are shown before the first unpaid one. A press shows the earlier ones. */
const PAID_IN_SIGHT = 5

/** The first month shown. It is set once each time the card opens, so that marking a month doesn't hide another. */
const shownFrom = recordOf((_card: Card): { day?: string } => ({}))

function schedule(card: Card, read: Money): TemplateResult {
  const months = monthsOf(card, read).current
  if (!months.length) return html`${earlierLine(card, read)}`
  const { paidCount, count, paid, total } = scheduleSums(months)
  const next = months.find((month) => !month.paid && !month.is_dropped)
  const from = shownFrom(card)
  from.day ??= months.at(
    Math.max(0, (next ? months.indexOf(next) : months.length) - PAID_IN_SIGHT),
  )!.period_start
  const earlier = months.filter(({ period_start }) => period_start < from.day!)
  const whole = firstFew(from, earlier, 0, 'תשלומים קודמים')
  return html`
    <p class="row"><span class="grow"><b class="num">${paidCount}/${count}</b> <small class="quiet">שולמו</small></span><span><b class="num">${number(paid)}</b> <small class="quiet">מתוך ${inShekels(total)}</small></span></p>
    <div class="payment-months" aria-hidden="true">${months.map((month) => html`<i class=${month.paid ? 'paid' : ''}></i>`)}</div>
    ${next && mayEdit() && !card.isDeputy ? missingDetails() : nothing}
    ${earlierLine(card, read)}
    ${whole.more}
    <ul class="list">
      ${[...whole.shown, ...months.filter(({ period_start }) => period_start >= from.day!)].map((month) =>
        line(card, read, month, month === next),
      )}
    </ul>
    ${hasLeft(card) ? dropButton(card, months, 'מחק מהלוח את מה שלא חויב') : nothing}
    <small class="quiet">סימון "שולם" מנפיק קבלה אוטומטית עם תיאור החודש ומספר התשלום, מקזז מהחוב, ומחלק לסגן אם הוגדרה חלוקה.</small>`
}

/** Whether the coaching ends today or has ended, and no night renews it: some of its months may have been without coaching. */
const hasLeft = ({ trainee }: Card): boolean => (daysToEnd(trainee) ?? 1) <= 0 && !willRenew(trainee)

/** Drops the open months that nobody has charged. */
function dropButton(card: Card, months: readonly Payment[], text: string): unknown {
  const uncharged = months.filter(
    ({ paid, is_dropped, charge_id }) => !paid && !is_dropped && charge_id === null,
  )
  return mayEdit() && !card.isDeputy && uncharged.length
    ? html`<button class="button bare" @click=${press(() => dropMonths(card, uncharged))}>${text}</button>`
    : nothing
}

/** The open months of earlier periods, in a line of their own. Some coaches never use the schedule, so they can drop them all. */
function earlierLine(card: Card, read: Money): unknown {
  const months = monthsOf(card, read).earlier
  if (!months.length) return nothing
  const { count, total } = scheduleSums(months)
  const isCharged = months.some(({ charge_id }) => charge_id !== null)
  return html`
    <details class="earlier-months">
      <summary>${count === 1 ? 'חודש קודם אחד לא סומן' : `${count} חודשים קודמים לא סומנו`} · <b class="num">${inShekels(total)}</b></summary>
      <ul class="list">${months.map((month) => line(card, read, month, false))}</ul>
      ${dropButton(card, months, isCharged ? 'מחק מהלוח את מה שלא חויב' : 'מחק את כולם מהלוח')}
    </details>`
}

/** The list includes other years' months. Only their dates show the year. */
const isThisYear = (day: string): boolean => day.startsWith(currentDay().slice(0, 4))

function line(card: Card, read: Money, month: Payment, isNext: boolean): unknown {
  const { seq, total, period_start, period_end, amount, paid, paid_at } = month
  const paidOn =
    paid && paid_at ? ` · שולם ${(isThisYear(paid_at) ? dayMonth : shortDate)(paid_at)}` : nothing
  return listRow({
    title: html`<span class=${paid ? 'quiet' : ''}>תשלום ${seq} מתוך ${total} · ${(isThisYear(period_start) ? monthName : monthYear)(period_start)}</span>`,
    note: html`${dateRange(dayMonth(period_start), dayMonth(period_end), ' — ')}${month.is_dropped ? ' · לא לגבייה' : paidOn}`,
    more: withoutReceipt(card, read, month),
    value: html`<span class=${paid ? 'quiet' : ''}>${inShekels(Math.round(amount))}</span>`,
    actions: mark(card, month, isNext),
  })
}

/** Offers the receipt for a payment that has paid the month, if it has none. */
const withoutReceipt = (card: Card, { ledger }: Money, { id, paid }: Payment): unknown =>
  ledger
    .filter(({ for_months }) => paid && for_months?.includes(id))
    .map((row) => offerReceipt(card, row))
    .find(Boolean)

/** Renders the button that marks a month as paid or unpaid. Deputies can mark a month, but not undo it. */
function mark(card: Card, month: Payment, isNext: boolean): TemplateResult {
  const isLocked = !mayEdit() || (month.paid && card.isDeputy)
  return html`<button
    class=${`button small payment-mark ${month.paid ? 'bare paid' : isNext ? 'main' : ''}`} ?disabled=${isLocked}
    @click=${press(() => togglePayment(card, month, !month.paid))}
  >${month.paid ? '✓ שולם' : 'סמן שולם'}</button>`
}
