/** What sponsors brought: people, and the money that came in from each of them. */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { reading } from '../../rows/reading.ts'
import { coaches, desk } from '../people.ts'

export type Person = Tables['presenter_referrals']['row']
export type Payment = Tables['presenter_payments']['row']

/** In the order in which they came. */
export const brought = reading((_: typeof desk) =>
  sb.from('presenter_referrals').select().order('created_at'),
)

/** The latest month first. */
export const payments = reading((_: typeof desk) =>
  sb.from('presenter_payments').select().order('pay_month', 'desc').order('id', 'desc'),
)

/** Once for the page, for whoever asks how somebody came. */
export const broughtOnce = (): readonly Person[] => {
  brought.begin(desk)
  return brought.of(desk) ?? []
}

/** Says why it failed; true when it was done. What another page has removed leaves this one too. */
export async function isDone(asked: PromiseLike<Answer<unknown>>): Promise<boolean> {
  const answer = await asked
  if (succeeded(answer, 'הרשומה כבר לא קיימת')) return true
  if (!answer.error) void Promise.all([coaches, brought, payments].map((list) => list.load(desk)))
  return false
}
