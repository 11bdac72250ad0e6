/** The balance of a member's punch card, which the studio's owner can correct by hand. */
import { counted } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { askNumber } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'
import { changeTrainee } from '../state.ts'
import { loadStudioPeople, personOf, studioPersonName, updatePeople } from './people.ts'

/** Asks how many workouts the card holds, for example to return one that the rules don't. */
export async function correctBalance(email: string): Promise<void> {
  const holds = personOf(email).sessions_remaining ?? 0
  const question = `כמה אימונים נשארו בכרטיסייה של ${studioPersonName(email)}?`
  const wanted = await askNumber(question, { value: holds, whole: true, min: 0, step: 1, yes: 'עדכן' })
  if (wanted === null || wanted === holds) return
  const answer = await sb.rpc('correct_sessions', { p_client: email, p_shown: holds, p_holds: wanted })
  if (!succeeded(answer)) return void loadStudioPeople() // the card may have changed
  updatePeople([{ ...personOf(email), email, sessions_remaining: wanted }])
  changeTrainee(email, { sessions_remaining: wanted })
  toast(`הכרטיסייה עודכנה: ${counted(wanted, 'נשאר אימון אחד', 'אימונים נשארו')}`)
}
