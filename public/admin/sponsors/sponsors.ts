/** What sponsors brought: people, and the payments of each. */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { reading } from '../../rows/reading.ts'
import { coaches, wholePage } from '../people.ts'

export type Person = Tables['presenter_referrals']['row']
export type Payment = Tables['presenter_payments']['row']

/** Oldest first. */
export const referred = reading((_: typeof wholePage) =>
  sb.from('presenter_referrals').select().order('created_at'),
)

/** Latest month first. */
export const payments = reading((_: typeof wholePage) =>
  sb.from('presenter_payments').select().order('pay_month', 'desc').order('id', 'desc'),
)

/** Loads the people once for the page, and returns those known so far. */
export const loadReferredOnce = (): readonly Person[] => {
  referred.begin(wholePage)
  return referred.of(wholePage) ?? []
}

/** Returns whether it worked, and shows the reason if not. A row deleted on another page disappears here too. */
export async function isDone(asked: PromiseLike<Answer<unknown>>): Promise<boolean> {
  const answer = await asked
  if (succeeded(answer, 'הרשומה כבר לא קיימת')) return true
  if (!answer.error) void Promise.all([coaches, referred, payments].map((list) => list.load(wholePage)))
  return false
}
