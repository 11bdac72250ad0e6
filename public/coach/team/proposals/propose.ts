/** A deputy's change of a plan or menu goes to the trainee's senior coach, who decides. */
import { nameOf } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { sendOnce } from '../../../rows/once.ts'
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

const once = sendOnce()

/** True when the proposal was sent. */
export async function proposeChange(
  card: Card,
  { kind, payload, summary, charges, silent }: Proposal,
): Promise<boolean> {
  const { email } = card
  // His senior may have moved to another address since the list was read.
  const now = await sb.from('clients').select('coach_email').eq('email', email).maybeOne()
  const senior = now.data?.coach_email ?? card.trainee.coach_email
  if (!senior) return false
  const proposal = {
    senior_email: senior,
    deputy_email: panel.coachEmail,
    client_email: email,
    kind,
    payload,
    charges,
    summary: `${summary} · ${nameOf(card.trainee)}`,
    status: 'pending',
  }
  const answer = await once(proposal, (entry) => sb.from('pending_changes').insert({ ...proposal, entry }))
  if (silent) return !answer.error
  const isSent = succeeded(answer, 'שגיאה בשליחה')
  if (isSent) toast('ההצעה נשלחה לאישור המאמן הבכיר ✓')
  return isSent
}
