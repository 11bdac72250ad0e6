/** A deputy's change of a plan or menu goes to the trainee's senior coach, who decides. */

import { nameOf } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { succeeded } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

interface Proposal {
  kind: 'training_plan' | 'nutrition_plan'
  /** The whole document, as a save of the senior would write it. */
  payload: unknown
  /** "4 ימי אימון" */
  summary: string
  /** What the AI's work in it cost. */
  charges?: number[]
  /** Says nothing, neither on success nor on failure. */
  silent?: boolean
}

/** True when the proposal was sent. */
export async function proposeChange(
  card: Card,
  { kind, payload, summary, charges, silent }: Proposal,
): Promise<boolean> {
  const { email, coach_email } = card.trainee
  if (!coach_email) return false
  const answer = await sb.from('pending_changes').insert({
    senior_email: coach_email,
    deputy_email: panel.coachEmail,
    client_email: email,
    kind,
    payload,
    charges,
    summary: `${summary} · ${nameOf(card.trainee)}`,
    status: 'pending',
  })
  if (silent) return !answer.error
  const isSent = succeeded(answer, 'שגיאה בשליחה')
  if (isSent) toast('ההצעה נשלחה לאישור המאמן הבכיר ✓')
  return isSent
}
