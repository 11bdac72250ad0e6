/** Deletes a trainee together with their plans and debts: either everything or nothing. */
import { nameOf } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { erasedMoney } from '../../../shared/money/erased.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { leaveCard } from '../../card.ts'
import { accepted } from '../../edit-rights.ts'
import { rememberOpenClient } from '../../last-open.ts'
import { panel, type Trainee } from '../../state.ts'
import { loadClients } from '../../trainees.ts'

/** Asks twice, because a deleted trainee can't be restored. */
export async function isSureToDelete(trainee: Trainee): Promise<boolean> {
  const who = nameOf(trainee)
  const money = await erasedMoney(panel.coachEmail, trainee)
  if (money === null) return false
  const warning = 'פעולה זו תמחק את הלקוח ואת כל התוכניות שלו לצמיתות. לא ניתן לשחזר.'
  return (
    (await ask(`למחוק את ${who}?\n\n${warning}${money}`, { yes: 'מחק', danger: true })) &&
    (await ask(`אישור סופי: למחוק את ${who}?`, { yes: 'מחק לצמיתות', danger: true }))
  )
}

/** Returns true if the trainee was deleted. If their card was open, it closes. */
export async function deleteClientCoach(trainee: Trainee): Promise<boolean> {
  const { email } = trainee
  // Rows that belong to the trainee are deleted by the same statement.
  const deletion = sb.from('clients').delete().eq('email', email).eq('coach_email', panel.coachEmail)
  const answer = await once(deletion)
  if (!accepted(answer, 'שגיאה במחיקה')) return false

  if (panel.activeEmail === email) {
    void leaveCard()
    rememberOpenClient(null)
  }
  await loadClients()
  toast(`${nameOf(trainee)} נמחק בהצלחה`)
  return true
}
