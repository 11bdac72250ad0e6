/** Tells what a trainee will be asked for after a change of their profile: before it is saved, and afterwards. */
import { isSameSum } from '../../../domain/debts.ts'
import { changedFields } from '../../../domain/draft.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { inShekels } from '../../ui/numbers.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import type { ProfileForm } from './form.ts'
import { mistakes, type Profile } from './values.ts'

/** The payment schedule is calculated from these columns. */
export const scheduled = [
  'plan_type',
  'coaching_start',
  'coaching_end',
  'periods',
  'subscription_price',
  'client_type',
] as const

type Change = Partial<Pick<Profile, (typeof scheduled)[number]>>

/** What the trainee would owe in all after each of these changes, also for months to come. Below 0: a credit. */
const owedAfter = (email: string, changes: readonly Change[]) =>
  sb.rpc('owed_after', { p_client: email, p_changes: changes })

interface Question {
  form: ProfileForm
  changes: readonly Change[]
}

/** Prices are typed digit by digit. In ms. */
const PAUSE = 250

const sums = reading(async (question: Question) => {
  await new Promise((done) => setTimeout(done, PAUSE))
  const { form, changes } = question
  return lastOf(form).question === question
    ? owedAfter(form.stored.email, changes)
    : { data: null, error: null }
})

const lastOf = recordOf(
  (_form: ProfileForm): { key?: string; account?: unknown; question?: Question } => ({}),
)

/**
 * Returns what the trainee would owe with each of these values in the form, and asks for it if necessary. Undefined until that is
 * known. `retry` is set if it couldn't be loaded.
 */
export function owedWith(
  form: ProfileForm,
  values: Readonly<Record<string, Partial<Profile>>>,
): { owed?: Readonly<Record<string, number>>; retry?: () => unknown } {
  const { stored, account } = form
  if (Object.keys(mistakes(form.changes())).length) return {}
  const names = Object.keys(values)
  const changes = names.map((name) => {
    const changed = changedFields(stored, values[name]!)
    return Object.fromEntries(
      scheduled.flatMap((column) => (column in changed ? [[column, changed[column]]] : [])),
    )
  })
  const last = lastOf(form)
  const key = JSON.stringify([stored.updated_at, names, changes])
  if (key !== last.key || account !== last.account)
    Object.assign(last, { key, account, question: { form, changes } })
  const question = last.question!
  sums.begin(question)
  const found = sums.of(question)
  if (sums.failure(question)) return { retry: () => sums.load(question) }
  if (!found || found.some((sum) => sum === null)) return {}
  return {
    owed: Object.fromEntries(names.map((name, place) => [name, found[place]!])),
  }
}

/** Names what is to be collected, if a change has changed that. */
export function difference(before: number, after: number): string | null {
  const [was, is] = [Math.round(before), Math.round(after)]
  const [asked, now] = [Math.max(0, was), Math.max(0, is)]
  const change = now === asked ? null : `לגבייה: ${inShekels(now)} במקום ${inShekels(asked)}`
  const credit = is < 0 && is !== was ? `זכות: ${inShekels(-is)}` : null
  return [change, credit].filter(Boolean).join(' · ') || null
}

/** Returns what the trainee owes today, without the months to come. Null if that couldn't be loaded. */
async function dueNow(email: string): Promise<number | null> {
  const sums = (await sb.rpc('account_sums', { p_client: email })).data?.[0]
  return sums ? Math.max(0, sums.balance ?? 0) + (sums.open_months ?? 0) : null
}

/** Call before saving a change. Call the returned function once it is stored: it tells what has changed. */
export async function confirmSaved(
  { stored, renews }: ProfileForm,
  change: Partial<Profile>,
): Promise<() => Promise<unknown>> {
  const { email } = stored
  // A new coach has an account of their own with the trainee.
  const isScheduled = scheduled.some((column) => column in change) && !('coach_email' in change)
  const owed = async (address: string) => (await owedAfter(address, [{}])).data?.[0] ?? null
  const before = isScheduled ? await owed(email) : null
  const stops = change.auto_renew === false || (renews(stored) && !renews({ ...stored, ...change }))
  return async () => {
    const address = change.email ?? email
    const after = before === null ? null : await owed(address)
    const sum = before === null || after === null ? null : difference(before, after)
    const due = sum && after! >= 1 ? await dueNow(address) : null
    const texts = [
      'פרטים נשמרו ✓',
      stops && 'לא יתחדש',
      sum,
      due !== null && !isSameSum(due, after!) && `עכשיו: ${inShekels(Math.round(due))}`,
    ].filter(Boolean)
    toast(texts.join(' · '), 'ok', texts.length > 1 ? { seconds: 8 } : {})
  }
}
