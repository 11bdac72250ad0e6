/** Lets the trainee report an injury. The coach sees it, and the AI's exercise advice considers it. */
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { askText } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { coachOrOwner } from '../../coach.ts'
import { app, changeOwnTrainee, type Trainee } from '../../state.ts'
import { injuryGuidance } from './section.ts'

export async function reportInjury(typed = ''): Promise<void> {
  const answered = await askText(`תאר את הפציעה (${coachOrOwner().the} יראה את זה בכרטיס שלך):`, {
    value: typed,
  })
  const note = answered?.trim()
  if (!note) return
  // The database appends the injury to its current list, because the coach may have changed the list in the meantime.
  const answer = await once(sb.rpc('add_injury', { p_client: app.currentEmail, p_note: note }))
  if (refusal(answer, 'לא נשמר') !== null) {
    toast('שגיאה בשמירה', 'err')
    return reportInjury(note)
  }
  changeOwnTrainee({ injuries: answer.data![0] as Trainee['injuries'] })
  toast(`הפציעה דווחה ${coachOrOwner().to} ✓`)
  await injuryGuidance()
}
