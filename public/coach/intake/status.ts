/**
 * Where a questionnaire stands. Its payment is checked by hand: pending, then verified, then the work starts,
 * and from that moment on no refund is due.
 */
import type { Tables } from '../../../backend/client/client.ts'

export type Questionnaire = Tables['intake_forms']['row']
type Standing = Pick<Questionnaire, 'payment_status' | 'work_started_at'>

export function statusOf({ payment_status, work_started_at }: Standing): {
  label: string
  tone: string
  /** Said beside the label where there is room for it. */
  more?: string
} {
  if (payment_status === 'refunded') return { label: '🔁 הוחזר', tone: 'bad' }
  if (work_started_at) return { label: '🔒 בעבודה — אין החזר', tone: 'cold' }
  if (payment_status === 'verified') return { label: '✓ תשלום אומת', tone: 'good', more: ' — ניתן להחזר' }
  return { label: '⏳ ממתין לאימות תשלום', tone: 'warn' }
}

export const mayVerify = ({ payment_status }: Standing): boolean => payment_status === 'pending'
export const mayStart = ({ payment_status, work_started_at }: Standing): boolean =>
  payment_status === 'verified' && !work_started_at
export const mayRefund = ({ payment_status, work_started_at }: Standing): boolean =>
  payment_status !== 'refunded' && !work_started_at
