/** The coaching period: a trainee is coached until an end date, and can renew. */
import { addDays, currentDay, daysBetween } from './calendar.ts'
import { planEnd, planMonths } from './prices.ts'

/** What a trainee pays for. Only studio owners choose it; all other coaches' trainees have a period. */
export const CLIENT_TYPES = [
  ['coaching', 'ליווי (תקופה)'],
  ['studio', 'סטודיו (כרטיסייה)'],
  ['both', 'גם וגם'],
] as const

interface Coached {
  client_type: string | null
  coaching_end: string
}

/** False for trainees who only have a studio's punch card: they pay per workout. Ignore the dates in their row. */
export const hasPeriod = ({ client_type }: Pick<Coached, 'client_type'>): boolean => client_type !== 'studio'

/** Returns the plan and the end of a trainee's coaching, for display. */
export const periodOf = <Row extends Coached & { plan_type: string | null }>(trainee: Row) =>
  hasPeriod(trainee)
    ? { plan_type: trainee.plan_type, coaching_end: trainee.coaching_end }
    : { plan_type: null, coaching_end: null }

/** Returns whether a trainee has a running period, or workouts left on a punch card. */
export const isActive = (
  trainee: Pick<Coached, 'client_type'> & { coaching_end: string | null; sessions_remaining: number | null },
  today = currentDay(),
): boolean =>
  (hasPeriod(trainee) && (trainee.coaching_end ?? '') >= today) || (trainee.sessions_remaining ?? 0) > 0

/** Returns the days until the last day of coaching: 0 on that day, negative afterwards, null without a period. */
export const daysToEnd = (trainee: Coached): number | null =>
  hasPeriod(trainee) ? daysBetween(currentDay(), trainee.coaching_end) : null

/** A manual plan never renews by itself, because it has no length. */
export const hasAutoRenewal = (trainee: { auto_renew: boolean | null; plan_type: string | null }): boolean =>
  !!trainee.auto_renew && planMonths(trainee.plan_type) > 0

/**
 * Returns the last day of a package. Renewals and freezes move the end of the coaching, but not the package's, so the later
 * one counts. The database sets the package's status in the same way.
 */
export const packageEndOf = ({ end_date }: { end_date: string | null }, trainee: Coached): string | null =>
  end_date && hasPeriod(trainee) && trainee.coaching_end > end_date ? trainee.coaching_end : end_date

interface Period {
  coaching_start: string
  plan_type: string | null
}

/** A start that moves by fewer days corrects the same period. The payment schedule counts in the same way. */
const CORRECTION = 14

/**
 * Returns the end of a period for a new start or plan, or null for a manual plan. Days that were added to the same period
 * are kept. For a frozen trainee, it includes at least the days that are left of the freeze: ending the freeze early
 * subtracts them again.
 */
export function newPeriodEnd(
  stored: Period & { coaching_end: string; frozen_until: string | null },
  { coaching_start, plan_type }: Period,
  today = currentDay(),
): string | null {
  const end = planEnd(coaching_start, plan_type)
  if (!end) return null
  const isSame = Math.abs(daysBetween(stored.coaching_start, coaching_start)) < CORRECTION
  const storedEnd = isSame && planEnd(stored.coaching_start, stored.plan_type)
  const added = storedEnd ? daysBetween(storedEnd, stored.coaching_end) : 0
  return addDays(end, Math.max(0, added, daysBetween(today, stored.frozen_until ?? today)))
}
