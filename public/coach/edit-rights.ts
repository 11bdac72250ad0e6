/** The panel's one gate before anything that writes a trainee's data. A convenience: row rules are what refuses. */
import type { Answer } from '../../backend/client/client.ts'
import { toast } from '../ui/toast.ts'
import { isDeputyFor, panel } from './state.ts'

export function requireEdit(): boolean {
  if (panel.canEdit) return true
  if (panel.selfMode) {
    toast('הטעינה לא הושלמה — רענן לפני עריכה', 'err')
    return false
  }
  // A deputy's saves become proposals to his senior; the database refuses his direct writes.
  if (isDeputyFor(panel.activeEmail)) return true
  toast('מצב צפייה בלבד — אין הרשאת עריכה', 'err')
  return false
}

/**
 * Why a change was not stored, or null when it was. Row rules turn a forbidden change into "no rows, no
 * error", so the changed rows are asked for (`returning`), and none of them is a refusal.
 */
export function refusal(answer: Answer<readonly unknown[]>): string | null {
  if (answer.error) return answer.error.message
  return answer.data.length ? null : 'אין הרשאה למתאמן הזה'
}
