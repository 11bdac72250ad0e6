/** Deleting a trainee, with his plan, his menu and his account: all of it, or nothing. */
import { sb } from '../../backend.ts'
import { ask } from '../../ui/ask.ts'
import { draw } from '../../ui/draw.ts'
import { empty } from '../../ui/loading.ts'
import { toast } from '../../ui/toast.ts'
import { goHome } from '../chrome/home.ts'
import { refusal, requireEdit } from '../edit-rights.ts'
import { rememberOpenClient } from '../start/last-open.ts'
import { panel, type Trainee } from '../state.ts'
import { loadClients } from '../trainees/trainees.ts'
import { leaveCard } from './card.ts'

/** True when he is gone. */
export async function deleteClientCoach({ email, name }: Trainee): Promise<boolean> {
  if (!requireEdit()) return false
  const who = name?.trim() || email
  const warning = 'פעולה זו תמחק את הלקוח ואת כל התוכניות שלו לצמיתות. לא ניתן לשחזר.'
  if (!(await ask(`למחוק את ${who}?\n\n${warning}`, { yes: 'מחק', danger: true }))) return false
  if (!(await ask(`אישור סופי: למחוק את ${who}?`, { yes: 'מחק לצמיתות', danger: true }))) return false

  // What hangs on his row goes with it, in the same statement.
  const refused = refusal(
    await sb
      .from('clients')
      .delete()
      .eq('email', email)
      .eq('coach_email', panel.coachEmail)
      .returning('email'),
  )
  if (refused) {
    toast(`שגיאה במחיקה: ${refused}`, 'err')
    return false
  }
  if (panel.activeEmail === email) {
    leaveCard()
    rememberOpenClient(null)
    draw('card', empty({ text: '← בחר לקוח מהרשימה', action: { label: '🏠 בית', run: goHome } }))
  }
  await loadClients()
  toast(`${who} נמחק בהצלחה`)
  return true
}
