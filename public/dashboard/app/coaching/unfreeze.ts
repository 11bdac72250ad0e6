/** Lets a trainee end a freeze early. The unused days are taken off the end of the coaching again. */
import type { Picked } from '../../../../backend/client/client.ts'
import { addDays, currentDay, daysBetween, isFrozen } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { app, changeOwnTrainee, type Trainee } from '../../state.ts'
import { writeToCoach } from '../../talk/chat/write.ts'
import { periodWords } from './period.ts'

/** After an early end, the trainee can't be frozen again for this many days, unless the coach insists. */
const BLOCKED_DAYS = 30

const question = (): string => `להפשיר את ${periodWords().the} עכשיו?

הספירה לסיום ${periodWords().the} תמשיך מהרגע הזה.

(הפשרת החשבון מבטלת את האפשרות להקפיא שוב בחודש הקרוב)`

const FREEZE = 'frozen_until,freeze_blocked_until,coaching_end'
type Freeze = Picked<Trainee, typeof FREEZE>

/** Returns the columns for a freeze that ends today. The end of the coaching never moves later. */
export function endedFreeze({ frozen_until, coaching_end }: Freeze, today = currentDay()): Freeze {
  const unused = Math.max(0, daysBetween(today, frozen_until!))
  return {
    frozen_until: null,
    freeze_blocked_until: addDays(today, BLOCKED_DAYS),
    coaching_end: addDays(coaching_end, -unused),
  }
}

export async function clientUnfreeze(): Promise<void> {
  if (!isFrozen(app.clientData?.frozen_until) || !(await ask(question(), { yes: 'הפשר' }))) return
  // Read the row again: the page may be hours old, and its dates would undo a renewal made since.
  const read = await sb.from('clients').select(FREEZE).eq('email', app.currentEmail).one()
  if (!succeeded(read, '')) return
  changeOwnTrainee(read.data)
  const { frozen_until, coaching_end } = read.data
  if (!frozen_until || !isFrozen(frozen_until)) return

  const ended = endedFreeze(read.data)
  const coach = app.clientData?.coach_email
  const told = `☀️ הפשרתי את ${periodWords().the} — חזרתי לפעילות מלאה 💪`
  const answer = await sb.transaction([
    sb
      .from('clients')
      .update(ended)
      .eq('email', app.currentEmail)
      .eq('frozen_until', frozen_until)
      .eq('coaching_end', coaching_end),
    ...(coach ? [writeToCoach(coach, { content: told, is_automatic: true })] : []),
  ])
  if (!succeeded(answer, `תקופת ${periodWords().the} עודכנה בינתיים. נסה שוב`)) return
  changeOwnTrainee(ended)
  toast(`${periodWords().the} הופשר ☀️ — הספירה ממשיכה`, 'ok', { seconds: 4 })
}
