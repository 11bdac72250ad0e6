/** The coaching period: a trainee is coached until an end date, and can renew. */
import { addDays, addMonths, currentDay, dayOf, daysBetween } from './calendar.ts'
import { planEnd, planMonths } from './prices.ts'

/** What a trainee pays for. Only studio owners choose it; all other coaches' trainees have a period. */
export const CLIENT_TYPES = [
  ['coaching', 'ליווי (תקופה)'],
  ['studio', 'סטודיו (כרטיסייה)'],
  ['both', 'גם וגם'],
] as const

interface Paying {
  client_type: string | null
  /** False until the trainee's present coach has entered a period. Undefined where that makes no difference. */
  has_own_dates?: boolean
  plan_type?: string | null
}

interface Coached extends Paying {
  coaching_end: string
}

/** False for trainees who only have a studio's punch card: they pay per workout. */
export const paysByPeriod = ({ client_type }: Pick<Paying, 'client_type'>): boolean =>
  client_type !== 'studio'

/**
 * Returns whether the dates in a trainee's row mean anything. They don't for holders of a punch card, nor for somebody who came
 * from a self-serve track or a punch card, until the new coach has entered a period.
 */
export const hasPeriod = (trainee: Paying): boolean =>
  paysByPeriod(trainee) && (trainee.has_own_dates !== false || !!trainee.plan_type)

/** Returns the number of the trainee's present period, or null without one. */
export const presentPeriod = (trainee: Pick<Coached, 'client_type'> & { periods: number }): number | null =>
  hasPeriod(trainee) ? trainee.periods : null

/** Returns the plan and the end of a trainee's coaching, for display. */
export const periodOf = <Row extends Coached & { plan_type: string | null }>(trainee: Row) =>
  hasPeriod(trainee)
    ? { plan_type: trainee.plan_type, coaching_end: trainee.coaching_end }
    : { plan_type: null, coaching_end: null }

/** Returns whether a trainee has a running period, or workouts left on a punch card. */
export const isActive = (
  trainee: Paying & { coaching_end: string | null; sessions_remaining: number | null },
  today = currentDay(),
): boolean =>
  (hasPeriod(trainee) && (trainee.coaching_end ?? '') >= today) || (trainee.sessions_remaining ?? 0) > 0

/** Returns the days until the last day of coaching: 0 on that day, negative afterwards, null without a period. */
export const daysToEnd = (trainee: Coached): number | null =>
  hasPeriod(trainee) ? daysBetween(currentDay(), trainee.coaching_end) : null

/**
 * Returns whether the coach wants the trainee's periods to renew by themselves. A manual plan can't, because it has no length. If
 * the period was over when the coach added the trainee (`was_over`), the nights wait until the coach has entered the running one.
 */
export const hasAutoRenewal = (trainee: { auto_renew: boolean | null; plan_type: string | null }): boolean =>
  !!trainee.auto_renew && planMonths(trainee.plan_type) > 0

/**
 * Returns whether the nightly job will renew a trainee once the period is over. A freeze only delays that. The database decides
 * in the same way (`private.renews`), and also asks whether the coach works here.
 */
export const willRenew = (
  trainee: Coached & { auto_renew: boolean; plan_type: string | null; is_asked: boolean; was_over: boolean },
  today = currentDay(),
): boolean =>
  hasAutoRenewal(trainee) &&
  hasPeriod(trainee) &&
  !trainee.is_asked &&
  !(trainee.was_over && trainee.coaching_end < today)

/**
 * Returns the last day of a package. Renewals and freezes move the end of the coaching, but not the package's, so the later
 * one counts. The database sets the package's status in the same way.
 */
export const packageEndOf = ({ end_date }: { end_date: string | null }, trainee: Coached): string | null =>
  end_date && hasPeriod(trainee) && trainee.coaching_end > end_date ? trainee.coaching_end : end_date

interface Period {
  coaching_start: string
  plan_type: string | null
  /** Counts the trainee's periods. */
  periods: number
}

/** What taking the last renewal back restores. */
export interface EarlierPeriod extends Omit<Period, 'periods'> {
  coaching_end: string
  subscription_price: number | null
  period_months: number | null
  /** The day on which the coach entered it, if it was the first period. */
  entered: string | null
}

interface StoredPeriod extends Period, Pick<Coached, 'client_type' | 'coaching_end'> {
  /** The number of months in the schedule. They can be more than the plan has. Null for a manual plan. */
  period_months: number | null
  /** False until the trainee's present coach has entered a start. */
  has_own_dates: boolean
  frozen_until: string | null
  last_auto_renew_at: string | null
  /** Null if no renewal can be taken back. */
  earlier_period: unknown
  /** Whether the period was over when the trainee was added. */
  was_over: boolean
  created_at: string
}

export const earlierPeriod = ({ earlier_period }: Pick<StoredPeriod, 'earlier_period'>) =>
  (earlier_period ?? null) as EarlierPeriod | null

/**
 * Returns what another start can mean, as the number of the period that begins on that day: a correction keeps the number, a
 * renewal adds one, and taking the last renewal back subtracts one. `near` is the day near which people type such a start. Empty
 * if the start isn't another one, or if it begins the first period with a coach or after a punch card.
 */
export function meaningsOf(
  stored: StoredPeriod,
  start: string,
  today = currentDay(),
): { periods: number; near: string }[] {
  const { periods, coaching_start, coaching_end } = stored
  if (!start || start === coaching_start || !hasPeriod(stored) || !stored.has_own_dates) return []
  const earlier = earlierPeriod(stored)
  const mayRenew = coaching_start <= today && coaching_start < start
  return [
    { periods, near: coaching_start },
    ...(mayRenew ? [{ periods: periods + 1, near: coaching_end }] : []),
    ...(earlier ? [{ periods: periods - 1, near: earlier.coaching_start }] : []),
  ]
}

const TWO_WEEKS = 14

/** Returns whether a night has renewed a first period that was entered late, perhaps because its start was mistyped. */
export function mayBeMistyped(stored: StoredPeriod): boolean {
  const earlier = earlierPeriod(stored)
  const wasLate = !!earlier?.entered && daysBetween(earlier.coaching_start, earlier.entered) >= TWO_WEEKS
  return wasLate && (stored.last_auto_renew_at ?? '') >= stored.coaching_start
}

/**
 * Returns what another start means until the coach says otherwise. Together with another plan (`isNew`), it corrects the period
 * in its first two weeks, and renews it later. Null if only the coach can tell: a renewal is plain only from a week before the
 * period ends, and not for somebody who has only just been entered.
 */
export function likelyMeaning(
  stored: StoredPeriod,
  start: string,
  isNew = false,
  today = currentDay(),
): number | null {
  const { periods, coaching_start, coaching_end } = stored
  const meanings = meaningsOf(stored, start, today)
  if (!meanings.length) return periods
  if (mayBeMistyped(stored)) return null
  const distance = ({ near }: { near: string }) => Math.abs(daysBetween(near, start))
  const nearest = meanings.toSorted((one, other) => distance(one) - distance(other))[0]!.periods
  const mayRenew = meanings.some((meaning) => meaning.periods > periods)
  const isLate = mayRenew && daysBetween(coaching_start, start) >= TWO_WEEKS
  const likely = isNew && start > coaching_start ? periods + Number(isLate) : nearest
  const isEntered = stored.was_over || dayOf(new Date(stored.created_at)) === today
  return likely > periods && (isEntered || daysBetween(today, coaching_end) > 7) ? null : likely
}

/**
 * Returns the end of a period for a new start or plan, or null for a manual plan. Unless a new period begins, days that were added
 * are kept, and so are months that have begun, if the new plan is shorter. For a frozen trainee, at least the days that are left
 * of the freeze are added: ending the freeze early subtracts them again.
 */
export function newPeriodEnd(
  stored: StoredPeriod,
  { coaching_start, plan_type, periods }: Period,
  today = currentDay(),
): string | null {
  const planned = planMonths(plan_type)
  if (!planned || !coaching_start) return null
  const before = periods < stored.periods ? { ...stored, ...earlierPeriod(stored) } : stored
  const was = before.period_months ?? planMonths(before.plan_type)
  const isSame = periods <= stored.periods && hasPeriod(before) && before.has_own_dates && was > 0
  const { coaching_end } = before
  const frozen = daysBetween(today, stored.frozen_until ?? today)
  if (isSame && plan_type === before.plan_type) {
    // Somebody who leaves early does so with another start too. But some count the last day: 1 to 31 December is a whole month.
    const leaves = coaching_end < addDays(beginOfMonth(before.coaching_start, was), -1)
    const hasFreeze = periods === stored.periods || frozen <= 0 // an earlier period's end lacks a freeze that began since
    if ((hasFreeze && coaching_start === before.coaching_start) || (leaves && coaching_end > coaching_start))
      return coaching_end
  }
  const months = Array.from({ length: was }, (_, month) => beginOfMonth(coaching_start, month))
  const kept = isSame ? months.filter((begins) => begins <= today).length : 0
  const added = isSame ? daysBetween(addMonths(before.coaching_start, was), coaching_end) : 0
  const days = Math.max(0, added, frozen)
  return addDays(addMonths(coaching_start, Math.max(planned, kept)), days)
}

/**
 * Returns whether a typed end means that the trainee leaves before the period is over. One day too early is the last day of the same
 * period, unless that day has come. Null without an end, or if the plan is manual.
 */
export function leavesEarly(
  stored: StoredPeriod,
  period: Period & Pick<Coached, 'coaching_end'>,
  today = currentDay(),
): boolean | null {
  const { coaching_end } = period
  const end = newPeriodEnd(stored, period, today)
  if (!end || !coaching_end) return null
  // The stored end may itself be that last day.
  const last = addDays(beginOfMonth(period.coaching_start, planMonths(period.plan_type)), -1)
  const isLastDay = coaching_end === addDays(end, -1) && coaching_end > today && coaching_end >= last
  return coaching_end < end && !isLastDay
}

/**
 * Returns when a month of the payment schedule begins. Months are counted as in the database: after 31 January comes 28
 * February, and not 3 March.
 */
function beginOfMonth(start: string, month: number): string {
  const last = addDays(addMonths(`${start.slice(0, 7)}-01`, month + 1), -1)
  const same = last.slice(0, 8) + start.slice(8, 10)
  return [same, last].sort()[0]!
}

/**
 * If a period is over, returns the one that would run today if it had been renewed each time. Null if it isn't over, or if the
 * plan is manual.
 */
export function runningPeriod(
  { start, end, plan }: { start: string; end: string; plan: string | null },
  today = currentDay(),
): { start: string; end: string } | null {
  const months = planMonths(plan)
  if (!months || !start || !end || end >= today) return null
  // Freezes move the end, and with it all later periods.
  const first = planEnd(start, plan) === end ? start : end
  const startOf = (period: number) => addMonths(first, period * months)
  let period = 0
  while (startOf(period + 1) <= today) period++
  return { start: startOf(period), end: startOf(period + 1) }
}
