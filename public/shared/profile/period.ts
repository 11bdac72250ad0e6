/**
 * The period in a profile form. Its end follows the start and the plan. Another start can correct the period, renew it, or take the
 * last renewal back: the form says which, and what will be asked for then, before it is saved.
 */
import { currentDay, daysBetween } from '../../../domain/calendar.ts'
import {
  earlierPeriod,
  leavesEarly,
  likelyMeaning,
  mayBeMistyped,
  meaningsOf,
  paysByPeriod,
} from '../../../domain/coaching-period.ts'
import { changedFields } from '../../../domain/draft.ts'
import { planMonths } from '../../../domain/prices.ts'
import { sb } from '../../backend.ts'
import { drawnWithPage } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import type { ProfileForm } from './form.ts'
import { type Profile, withPlannedEnd } from './values.ts'

/** What the typed start means. The number itself is in the form, as `periods`. */
interface Meaning {
  /** Who has set it. Null: only the user can tell, and hasn't yet. */
  by: 'page' | 'user' | null
  /** The number of the stored period when the page showed this. Undefined until it has. */
  shownIn?: number
  /** The form's values before and after taking the last renewal back. */
  back?: { own: Profile; restored: Profile }
}

export const meaningIn = recordOf((_form: ProfileForm): Meaning => ({ by: 'page' }))

/** Returns what the user has typed, without the values of the earlier period that taking a renewal back has restored. */
export function ownValues(form: ProfileForm): Profile {
  const { typed, stored } = form
  const { back } = meaningIn(form)
  return back && typed.periods < stored.periods
    ? { ...back.own, ...changedFields(back.restored, typed) }
    : typed
}

/**
 * Returns what the typed start can mean. Empty if that is no question: the first start with a coach begins a period, also while the
 * platform's owner gives the trainee to another one.
 */
export function meaningsFor(form: ProfileForm): number[] {
  const own = ownValues(form)
  if (own.coach_email !== form.stored.coach_email) return []
  return meaningsOf(form.stored, own.coaching_start).map(({ periods }) => periods)
}

const likely = (stored: Profile, { coaching_start, plan_type }: Profile): number | null =>
  likelyMeaning(stored, coaching_start, plan_type !== stored.plan_type)

/**
 * Returns whether a start that takes the last renewal back may also correct that of the earlier period. Two weeks or more away from
 * it, the start is mistyped: it would put the earlier months on the days of others that are paid. But a night may have renewed a
 * period because its start was entered too early.
 */
function mayCorrectEarlier(stored: Profile, start: string): boolean {
  const days = daysBetween(earlierPeriod(stored)!.coaching_start, start)
  return days > -14 && (days < 14 || (stored.last_auto_renew_at ?? '') >= stored.coaching_start)
}

/**
 * Returns the form's values if the typed start means this. An end that was typed after it stays. Taking a renewal back restores all
 * that the user hasn't changed.
 */
export function valuesAs(form: ProfileForm, periods: number, own = ownValues(form)): Profile {
  const { stored } = form
  const earlier = periods < stored.periods ? earlierPeriod(stored) : null
  if (!earlier) {
    const values = withPlannedEnd(stored, { ...own, periods })
    const { ownEnd = '' } = stoppedIn(form).typedEnd ?? {}
    return ownEnd > values.coaching_start ? { ...values, coaching_end: ownEnd } : values
  }
  // A start that means this by itself, or that was perhaps mistyped, is a correction of the earlier one.
  const isOwnStart =
    mayBeMistyped(stored) ||
    (likely(stored, own) === periods && mayCorrectEarlier(stored, own.coaching_start))
  const { coaching_start, plan_type, subscription_price } = earlier
  const restored = {
    periods,
    ...(!isOwnStart && { coaching_start }),
    ...(own.plan_type === stored.plan_type && { plan_type }),
    ...(own.subscription_price === stored.subscription_price && { subscription_price }),
  }
  return withPlannedEnd(stored, { ...own, coaching_end: earlier.coaching_end, ...restored })
}

function setMeaning(form: ProfileForm, periods: number | null, by: 'page' | 'user', own: Profile): void {
  const { stored, typed } = form
  const values = withRenewal(form, valuesAs(form, periods ?? stored.periods, own))
  const meaning = meaningIn(form)
  meaning.by = periods === null ? null : by
  meaning.back = values.periods < stored.periods ? { own, restored: values } : undefined
  meaning.shownIn = undefined
  const stop = drawnWithPage(() => {
    stop()
    meaning.shownIn = form.stored.periods
  })
  form.type(changedFields(typed, values))
}

/** Takes the user's answer to what the typed start means. */
export const chooseMeaning = (form: ProfileForm, periods: number): void =>
  setMeaning(form, periods, 'user', ownValues(form))

/** Sets the start or the plan. The end stays if the plan is manual or there is no start. */
export function changePeriod(
  form: ProfileForm,
  change: Partial<Pick<Profile, 'coaching_start' | 'plan_type'>>,
): void {
  const { stored, typed } = form
  const isAnswered = meaningIn(form).by === 'user' || typed.periods < stored.periods
  stoppedIn(form).typedEnd = undefined
  if (change.coaching_start === undefined && isAnswered) {
    form.type(changedFields(typed, withRenewal(form, withPlannedEnd(stored, { ...typed, ...change }))))
  } else {
    const own = { ...ownValues(form), ...change }
    setMeaning(form, likely(stored, own), 'page', own)
  }
}

export function changeEnd(form: ProfileForm, coaching_end: string): void {
  const { stored, typed } = form
  const values = { ...typed, coaching_end }
  stoppedIn(form).typedEnd = {
    periods: stored.periods,
    leaves: leavesEarly(stored, values),
    ...(typed.periods >= stored.periods && { ownEnd: coaching_end }),
  }
  form.type(changedFields(typed, withRenewal(form, values)))
}

/** Turns the automatic renewal on or off, as the user wants it. The end that is typed now doesn't change that any more. */
export function changeRenewal(form: ProfileForm, auto_renew: boolean): void {
  stoppedIn(form).stored = undefined
  form.type({ auto_renew })
}

/** What the form remembers about turning the automatic renewal off. */
interface Stopped {
  /** The stored tick when the form has taken the tick away. Undefined if it hasn't, or if the user has decided. */
  stored?: boolean
  /** What the typed end meant when the user typed it, and in which stored period. Undefined if the end follows another field. */
  typedEnd?: {
    periods: number
    leaves: boolean | null
    /** The end itself, unless it was typed for the earlier period. */
    ownEnd?: string
  }
}

const stoppedIn = recordOf((_form: ProfileForm): Stopped => ({}))

/**
 * Returns the new values of the period, with the automatic renewal turned off if the trainee leaves early by them, or if they take a
 * renewal back after the earlier period has ended: the next night would renew that again. It is turned on again when that is
 * corrected before a save.
 */
function withRenewal(form: ProfileForm, values: Profile): Profile {
  const { stored, typed } = form
  const stopped = stoppedIn(form)
  const isSaved = (['coaching_start', 'coaching_end', 'plan_type'] as const).every(
    (column) => typed[column] === stored[column],
  )
  if (isSaved || stored.auto_renew !== stopped.stored) stopped.stored = undefined
  const stops = (row: Profile) =>
    (row.periods < stored.periods && row.coaching_end < currentDay()) || leavesEarly(stored, row)
  let { auto_renew } = typed
  if (auto_renew && stops(values) && !stops(typed)) {
    auto_renew = false
    stopped.stored = stored.auto_renew
  } else if (stopped.stored !== undefined && stops(values) === false) {
    auto_renew = true
    stopped.stored = undefined
  }
  return { ...values, auto_renew }
}

export function renewFromToday(form: ProfileForm): void {
  const { stored, typed } = form
  const today = currentDay()
  if (!planMonths(typed.plan_type)) {
    toast('בחר סוג מנוי קודם', 'err')
  } else if (stored.coaching_start === today && stored.has_own_dates && paysByPeriod(stored)) {
    changePeriod(form, { coaching_start: today })
    toast('התקופה הזו כבר התחילה היום', 'info')
  } else {
    const own = { ...ownValues(form), coaching_start: today }
    const periods = likelyMeaning(stored, today, true)
    stoppedIn(form).typedEnd = undefined
    setMeaning(form, periods, 'user', own)
    const isRenewal = form.typed.periods > stored.periods || !meaningsFor(form).length
    const text = isRenewal
      ? 'התאריכים עודכנו לחידוש מהיום — לחץ שמור פרטים'
      : `התאריכים עודכנו מהיום. ${periods === null ? 'בחר' : 'בדוק'} מה זה אומר, ולחץ שמור פרטים`
    toast(text, 'info', { seconds: 5 })
  }
}

/**
 * Puts the running period in place of a past one. If that was over when the trainee was added, it may only have been entered too
 * early: then it is corrected, unless it has a payment or a charge.
 */
export async function takeRunning(form: ProfileForm, coaching_start: string): Promise<void> {
  const { stored } = form
  if (!stored.was_over || !meaningsOf(stored, coaching_start).length)
    return changePeriod(form, { coaching_start })
  const isUsed = await hasMoney(stored)
  const periods = isUsed === null ? null : stored.periods + Number(isUsed)
  stoppedIn(form).typedEnd = undefined
  setMeaning(form, periods, 'page', { ...ownValues(form), coaching_start })
}

/** Returns whether the present period has a payment or a charge, or null if that couldn't be loaded. */
async function hasMoney({ email, coach_email, periods, coaching_start }: Profile): Promise<boolean | null> {
  const answers = await Promise.all([
    sb
      .from('client_payments')
      .select('id')
      .eq('client_email', email)
      .eq('coach_email', coach_email ?? '')
      .eq('period', periods)
      .any(['paid', 'eq', true], ['charge_id', 'not', null])
      .limit(1),
    sb
      .from('client_debt_transactions')
      .select('id')
      .eq('client_email', email)
      .eq('coach_email', coach_email ?? '')
      .gte('txn_date', coaching_start)
      .limit(1),
  ])
  return answers.some(({ error }) => error) ? null : answers.some(({ data }) => data!.length > 0)
}

/**
 * Returns the condition under which a changed period may be stored: the trainee hasn't been renewed since the form has shown what
 * the start means.
 */
export const ifNotRenewed = (change: Partial<Profile>, { periods }: Profile): Partial<Profile> =>
  'coaching_start' in change || 'coaching_end' in change || 'periods' in change ? { periods } : {}

/**
 * Returns why the period can't be saved yet, or null. `shownIn`: that of `meaningIn` at the press. A start that is typed right
 * before the press, or before a renewal by the night or another device, may mean something that the user hasn't seen.
 */
export function unseenMeaning(form: ProfileForm, shownIn: number | undefined): string | null {
  const { stored } = form
  if (meaningsFor(form).length < 2) return unseenEnd(form)
  const isOther = shownIn !== undefined && shownIn !== stored.periods
  if (isOther) setMeaning(form, likely(stored, ownValues(form)), 'page', ownValues(form))
  const look = 'בדוק מה אומר תאריך ההתחלה החדש, ולחץ שוב על שמור פרטים'
  if (isOther) return `${sinceThen(shownIn, stored)} ${look}`
  if (meaningIn(form).by === null) return 'בחר קודם מה אומר תאריך ההתחלה החדש'
  return shownIn === undefined ? look : null
}

/**
 * Returns why a typed end can't be saved yet, or null. In a period that the night or another device has changed since, it can mean
 * that the trainee leaves early: then the automatic renewal is turned off now.
 */
function unseenEnd(form: ProfileForm): string | null {
  const { stored, typed } = form
  const { coaching_end } = typed
  const { typedEnd } = stoppedIn(form)
  if (!typedEnd || coaching_end === stored.coaching_end) return null
  const { periods, leaves } = typedEnd
  if (periods === stored.periods && leaves === leavesEarly(stored, typed)) return null
  form.type({ coaching_end: stored.coaching_end })
  changeEnd(form, coaching_end)
  const look = 'בדוק את תאריך הסיום, ולחץ שוב על שמור פרטים'
  return periods === stored.periods ? look : `${sinceThen(periods, stored)} ${look}`
}

const sinceThen = (shownIn: number, { periods }: Profile): string =>
  `${shownIn < periods ? 'המנוי התחדש' : 'החידוש בוטל'} בינתיים.`

/** Tells the user if the period can't be saved yet, and returns whether that is so. */
export function tellUnseenMeaning(form: ProfileForm, shownIn: number | undefined): boolean {
  const unseen = unseenMeaning(form, shownIn)
  if (unseen) toast(unseen, 'info', { seconds: 6 })
  return !!unseen
}
