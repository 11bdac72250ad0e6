/** Starts and ends deloads, which are weeks of lighter training, and starts a new training cycle. */
import { currentDay } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireChange, requireEdit } from '../../edit-rights.ts'
import { changeTrainee } from '../../state.ts'
import { workouts } from './log.ts'

/**
 * Wording for the coach only. No code here reads the percentages: the start_deload function in the
 * database does the work, so editing 76% or 40% in this text changes no calculation.
 */
const START = `להפעיל שבוע דילאוד?

· שבוע קלנדרי אחד: 76% מהמשקל, 40% מסטי העבודה, אותן חזרות.
· אחריו חזרה אוטומטית לנפח מלא: 85% → 90% → 95% → 100%.
· משקלי השיא מצולמים עכשיו — הם הבסיס לכל החישוב.`

/**
 * Both rights are settled before the question, so nobody confirms a deload that would then be
 * refused. The panel's copy of the trainee changes only after the database has agreed, and the
 * workouts are read again last.
 */
export async function startDeload(card: Card): Promise<void> {
  const { email } = card
  if (!requireEdit()) return
  if (card.isDeputy) return toast('דילאוד הוא פעולה של המאמן הראשי', 'err')
  if (!(await ask(START, { yes: 'הפעל' }))) return
  const answer = await sb.rpc('start_deload', { p_client: email })
  if (!succeeded(answer, undefined, 'ההפעלה נכשלה')) return
  const { start_date, exercises } = answer.data as { start_date: string; exercises: number }
  // Uses the start date that the database returned, not one worked out in the browser, so the
  // panel and the stored deload agree.
  changeTrainee(email, { deload: { start_date } })
  // With 0 exercises recorded the deload is still on, but the message takes the error style
  // because there are no past weights to base it on.
  if (exercises) toast(`דילאוד הופעל · ${counted(exercises, 'תרגיל אחד צולם', 'תרגילים צולמו')}`)
  else toast('דילאוד הופעל — אין עדיין היסטוריה לצילום', 'err')
  await workouts.load(card)
}

export async function cancelDeload(card: Card): Promise<void> {
  const { email } = card
  const question = 'לבטל את הדילאוד? המתאמן יחזור מיד לתוכנית ולמשקלים הרגילים.'
  if (!requireEdit() || !(await ask(question, { yes: 'בטל דילאוד', no: 'השאר', danger: true }))) return
  if (!succeeded(await sb.rpc('cancel_deload', { p_client: email }), undefined, 'הביטול נכשל')) return
  // Null marks the trainee as having no deload; a refused or failed cancellation returns above and
  // leaves the panel as it was.
  changeTrainee(email, { deload: null })
  toast('הדילאוד בוטל')
  await workouts.load(card)
}

export async function resetTrainingCycle(card: Card): Promise<void> {
  const { email } = card
  const question = 'להתחיל מחזור אימון חדש? ספירת השבועות תתאפס ל-1 (בצע לאחר שבוע דילאוד).'
  if (!requireChange(email) || !(await ask(question, { yes: 'התחל מחזור' }))) return
  // Taken after the confirmation, so a question left open past midnight gives the day of the
  // answer. The same value goes to the row and to the panel.
  const training_cycle_start = currentDay()
  const change = sb.from('clients').update({ training_cycle_start }).eq('email', email)
  if (!accepted(await change.returning('email'))) return
  changeTrainee(email, { training_cycle_start })
  toast('מחזור אימון חדש התחיל ✅')
  await workouts.load(card)
}
