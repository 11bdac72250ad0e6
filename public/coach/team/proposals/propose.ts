/** Sends a deputy's changes to a plan or menu to the trainee's senior coach, who approves or rejects them. */
import { nameOf } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

interface Proposal {
  kind: 'training_plan' | 'nutrition_plan'
  /** The whole document, as it would be stored if the senior coach saved it. */
  payload: unknown
  /** The version that the deputy has changed: `updated_at` of the stored plan or menu, or null if there was none. */
  plan_seen: string | null
  /** The content in a few words, such as "4 ימי אימון". */
  summary: string
  /** The ids of the charges for AI results in it. */
  charges?: number[]
  /** A menu that replaces the whole old one, and its targets. */
  is_new?: boolean
  /** What the trainee doesn't eat, if the menu changes it. */
  avoid?: string[]
  /** Shows no message, neither on success nor on failure. */
  silent?: boolean
}

/** True when the proposal was sent. */
export async function proposeChange(card: Card, { summary, silent, ...change }: Proposal): Promise<boolean> {
  const { email } = card
  // The senior coach may have changed their email address since the list loaded.
  const now = await sb.from('clients').select('coach_email').eq('email', email).maybeOne()
  const senior = now.data?.coach_email ?? card.trainee.coach_email
  if (!senior) return false
  const proposal = {
    senior_email: senior,
    deputy_email: panel.coachEmail,
    client_email: email,
    ...change,
    summary: `${summary} · ${nameOf(card.trainee)}`,
    status: 'pending',
  }
  const answer = await once(sb.from('pending_changes').insert(proposal))
  if (silent) return !answer.error
  const isSent = accepted(answer, 'שגיאה בשליחה')
  if (isSent) toast('ההצעה נשלחה לאישור המאמן הבכיר ✓')
  return isSent
}
