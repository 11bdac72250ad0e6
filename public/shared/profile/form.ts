/** The state of a profile form: the trainee's stored row, and what the user has typed since it was opened. */
import { addDays, addMonths, currentDay, dayOf, daysBetween } from '../../../domain/calendar.ts'
import { newPeriodEnd, startMeans, TWO_WEEKS } from '../../../domain/coaching-period.ts'
import { planMonths } from '../../../domain/prices.ts'
import { sb } from '../../backend.ts'
import { editing } from '../../rows/editing.ts'
import { choose } from '../../ui/ask.ts'
import { date } from '../../ui/dates.ts'
import { redraw } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { mayStoreTarget } from './target-question.ts'
import { asStored, endsByPlan, followRow, mistakes, type Profile, profileOf } from './values.ts'

export interface ProfileForm<Card = object> {
  /** The opening of the trainee's card that the form is on. */
  readonly card: Card
  /** The values in the form. Ask for them in event handlers: the row may have changed since the last rendering. */
  readonly typed: Profile
  readonly stored: Profile
  /** Error messages by field. */
  mistakes: Partial<Record<keyof Profile, string>>
  /** The start of the running period, if the user has put it in place of one that was over when the trainee was added. */
  taken?: string
  type(change: Partial<Profile>): void
  /** The columns that the user has changed, with the values to store. */
  changes(): Partial<Profile>
  isChanged(): boolean
  /** Call after a save of these columns that got no answer. */
  isUnknown(sent: Partial<Profile>): void
  /** Drops the user's changes. */
  reset(): void
}

/** Returns the function that finds a card's form. `rowOf` returns the trainee's row, which must have loaded. */
export function profileForms<Card extends object>(
  rowOf: (card: Card) => Profile,
): (card: Card) => ProfileForm<Card> {
  const form = editing({ of: rowOf }, profileOf, { asStored, merge: followRow })
  return recordOf(
    (card): ProfileForm<Card> => ({
      card,
      get typed() {
        return form.draft(card)!.typed
      },
      get stored() {
        return form.draft(card)!.opened
      },
      mistakes: {},
      type(change) {
        for (const field of Object.keys(change)) delete this.mistakes[field as keyof Profile]
        form.type(card, change)
      },
      changes: () => form.changes(card),
      isChanged: () => form.isTyped(card),
      isUnknown: (sent) => form.isUnknown(card, sent),
      reset: () => form.reset(card),
    }),
  )
}

/**
 * Sets the start or the plan of the period, and computes its end. The end stays if the plan is manual or there is no start. A
 * typed start begins a new period if it is an ordinary renewal.
 */
export function changePeriod(
  form: ProfileForm,
  change: Partial<Pick<Profile, 'coaching_start' | 'plan_type' | 'periods'>>,
): void {
  const { stored } = form
  const { coaching_start: start } = change
  const isNew = !!start && startMeans(stored, start) === 'new period'
  const typed = {
    ...form.typed,
    ...(start !== undefined && { periods: stored.periods + Number(isNew) }),
    ...change,
  }
  const { periods, coaching_end } = typed
  form.type({ ...change, periods, coaching_end: newPeriodEnd(stored, typed) ?? coaching_end })
}

export function renewFromToday(form: ProfileForm): void {
  if (planMonths(form.typed.plan_type)) {
    changePeriod(form, { coaching_start: currentDay(), periods: form.stored.periods + 1 })
    toast('התאריכים עודכנו לחידוש מהיום — לחץ שמור פרטים', 'info', { seconds: 5 })
  } else {
    toast('בחר סוג מנוי קודם', 'err')
  }
}

/**
 * Puts the running period in place of a past one. A past period that was over when the trainee was added may only have been typed
 * too early. Any other is renewed, like by a typed start.
 */
export function takeRunning(form: ProfileForm, { start, end }: { start: string; end: string }): void {
  const { stored } = form
  form.taken = stored.was_over ? start : undefined
  const isNew = !stored.was_over && startMeans(stored, start) === 'new period'
  form.type({ coaching_start: start, coaching_end: end, periods: stored.periods + Number(isNew) })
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
 * If a night has renewed the trainee's first period, and the coach had entered that one late, returns its start, which may have been
 * typed too early, and the days that a freeze has added to it. Undefined if it wasn't so, and null if that couldn't be loaded.
 */
async function renewedPeriod({
  typed,
  stored,
}: ProfileForm): Promise<{ start: string; added: number } | null | undefined> {
  const { email, coach_email, periods, coaching_start, last_auto_renew_at } = stored
  if (typed.coaching_start === coaching_start || (last_auto_renew_at ?? '') < coaching_start) return
  const { data, error } = await sb
    .from('client_payments')
    .select('period,period_start,created_at')
    .eq('client_email', email)
    .eq('coach_email', coach_email ?? '')
    .lt('period', periods)
    .order('period_start')
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return null
  }
  const first = data[0]
  if (first?.period !== periods - 1) return
  const start = first.period_start
  const isFar = (day: string) => daysBetween(start, day) >= TWO_WEEKS
  if (!isFar(dayOf(new Date(first.created_at))) || !isFar(typed.coaching_start)) return
  // The renewal began on the last day, unless a night was missed.
  const isNext = last_auto_renew_at === addDays(coaching_start, 1)
  const added = isNext ? daysBetween(addMonths(start, data.length), coaching_start) : 0
  return { start, added: Math.max(0, added) }
}

/**
 * If only the coach knows whether the typed start corrects the period, begins a new one, or is that of the whole coaching, asks.
 * Returns false if the coach closes the question.
 */
async function isPeriodClear(form: ProfileForm): Promise<boolean> {
  const { stored, typed } = form
  const { coaching_start: start } = typed
  // The first dates of a new coach always begin a period.
  if (typed.periods !== stored.periods || typed.coach_email !== stored.coach_email) return true
  const meaning = startMeans(stored, start)
  // The start of a period without any money was only typed too early.
  const isOpen =
    form.taken === start
      ? meaning !== 'same period' && (await hasMoney(stored)) !== false
      : meaning === 'either'
  const first = await renewedPeriod(form)
  if (first === null) return false
  if (!isOpen && !first) return true
  const history = first
    ? `\nלפי הכרטיס, הליווי התחיל ב-${date(first.start)} והתחדש ב-${date(stored.coaching_start)}.`
    : ''
  const periods = await choose<number>(`מה מתחיל ב-${date(start)}?${history}`, [
    ...(first ? [[stored.periods - 1, `הליווי כולו, במקום ב-${date(first.start)}`] as const] : []),
    [stored.periods, `אותה תקופה, במקום ב-${date(stored.coaching_start)}`],
    ...(isOpen ? [[stored.periods + 1, 'תקופה חדשה'] as const] : []),
    [0, 'ביטול'],
  ])
  if (!periods) return false
  if (periods === stored.periods) return true
  if (!endsByPlan(typed, stored)) form.type({ periods })
  else {
    changePeriod(form, { periods })
    if (first && periods < stored.periods)
      form.type({ coaching_end: addDays(form.typed.coaching_end, first.added) })
  }
  return true
}

/**
 * Returns the columns to save. If one is invalid, shows the error, focuses its field and returns null. Also returns null
 * if the user closes a question about them. `load` loads the trainee's row: the end of the period follows the start, which
 * another device may have changed.
 */
export async function checkedChanges(
  form: ProfileForm,
  element: HTMLFormElement,
  load: () => Promise<unknown>,
): Promise<Partial<Profile> | null> {
  const { email, coaching_end } = form.changes()
  if (coaching_end && !email) await load() // under a new address, an earlier press may have moved the row already
  const change = form.changes()
  form.mistakes = mistakes(change)
  redraw()
  const wrong = element.querySelector<HTMLInputElement>('[aria-invalid="true"], input:invalid')
  const why = Object.values(form.mistakes)[0] ?? wrong?.validationMessage
  const isMeant = () =>
    mayStoreTarget({ calories: change.target_calories, last: form.stored.target_calories })
  if (!why) return (await isMeant()) && (await isPeriodClear(form)) ? form.changes() : null
  wrong?.focus()
  toast(why, 'err')
  return null
}

/**
 * Looks up a trainee's new address. Returns 'taken' if it is another trainee's. Returns this trainee's row if an earlier
 * press has changed the address, but its answer got lost.
 */
export async function rowAt(to: string, from: string): Promise<Profile | 'taken' | undefined> {
  const { data } = await sb.from('clients').select().in('email', [from, to])
  return data?.length === 2 ? 'taken' : data?.find(({ email }) => email === to)
}
