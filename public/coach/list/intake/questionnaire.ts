/** The status and content of an intake questionnaire. */
import type { Tables } from '../../../../backend/client/client.ts'
import { recordIn, textOf } from '../../../../domain/json.ts'
import { date, time } from '../../../ui/dates.ts'

export type Questionnaire = Tables['intake_forms']['row']
type Progress = Pick<Questionnaire, 'payment_status' | 'work_started_at'>

/** A coach verifies the payment by hand, and then starts to work. From that moment on, no refund is due. */
export function statusOf({ payment_status, work_started_at }: Progress): {
  label: string
  tone: string
  /** Added to the label where there is room for it. */
  more?: string
} {
  if (payment_status === 'refunded') return { label: '🔁 הוחזר', tone: 'bad' }
  if (work_started_at) return { label: '🔒 בעבודה — אין החזר', tone: 'cold' }
  if (payment_status === 'verified') return { label: '✓ תשלום אומת', tone: 'good', more: ' — ניתן להחזר' }
  return { label: '⏳ ממתין לאימות תשלום', tone: 'warn' }
}

export const mayVerify = ({ payment_status }: Progress): boolean => payment_status === 'pending'
export const mayStart = ({ payment_status, work_started_at }: Progress): boolean =>
  payment_status === 'verified' && !work_started_at
export const mayRefund = ({ payment_status, work_started_at }: Progress): boolean =>
  payment_status !== 'refunded' && !work_started_at

export const arrivedAt = ({ created_at }: Questionnaire): string => `${date(created_at)}, ${time(created_at)}`

/** The sender's details with their labels. Missing ones are left out. */
export function factsOf({ phone, email, plan_label, payment_ref }: Questionnaire): [string, string][] {
  const facts: [string, string | null][] = [
    ['טלפון', phone],
    ['אימייל', email],
    ['מסלול', plan_label],
    ['אסמכתא', payment_ref],
  ]
  return facts.filter((fact): fact is [string, string] => !!fact[1])
}

export type Answer = [question: string, answer: string]

/** In the order in which they are stored. */
export const answersOf = ({ answers }: Questionnaire): Answer[] =>
  Object.entries(recordIn(answers)).map(([question, answer]) => [question, textOf(answer).trim() || '—'])
