/**
 * The assistant's commands, each for one trainee. The database's row rules decide whether the coach may run them, so a
 * command has worked only if the changed row came back.
 */
import { html } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { shownName } from '../../../../domain/address.ts'
import { addDays, currentDay, isFrozen } from '../../../../domain/calendar.ts'
import { hasPeriod } from '../../../../domain/coaching-period.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { date } from '../../../ui/dates.ts'
import { NO_ACCESS } from '../../edit-rights.ts'
import { reloadMoneyOf } from '../../money.ts'
import { changeTrainee, type Trainee } from '../../state.ts'
import { forDays, mayFreeze, storeFreeze, WRONG_DAYS } from '../../trainee/freeze/freeze.ts'
import { notifyInChat } from '../../write-to-trainee.ts'
import { notice, type Said, success } from './answers.ts'

const REMINDER = '👋 היי! רק בודק מה שלומך ואיך האימונים. כאן בשבילך לכל שאלה 💪'

export async function remind(trainee: Trainee): Promise<Said> {
  const name = shownName(trainee)
  stopIfRefused(await notifyInChat(trainee.email, REMINDER))
  return { markup: success(html`נשלחה תזכורת ל<b>${name}</b> בצ׳אט ✓`), answer: `תזכורת → ${name}` }
}

/** Freezes a trainee as their card does. Asks first if the trainee has recently ended a freeze themselves. */
export async function freeze(trainee: Trainee, days: number): Promise<Said> {
  const name = shownName(trainee)
  if (days < 1 || days > 365) return { markup: notice(WRONG_DAYS), answer: WRONG_DAYS }
  if (!(await mayFreeze(trainee.email))) return { markup: notice('לא הוקפא'), answer: 'לא הוקפא' }
  const answer = await storeFreeze(trainee.email, addDays(currentDay(), days))
  stopIfRefused(answer)
  changeTrainee(trainee.email, answer.data![0]!)
  void reloadMoneyOf(trainee.email) // the package ends later
  return {
    markup: success(html`<b>${name}</b> הוקפא ${forDays(days)} ❄️${endOf(answer.data![0]!)}`),
    answer: `הקפאה → ${name} (${days}י)`,
  }
}

/** Ends a freeze. The coaching period keeps the later end that the freeze gave it. */
export async function unfreeze(trainee: Trainee): Promise<Said> {
  const name = shownName(trainee)
  const wasFrozen = isFrozen(trainee.frozen_until)
  const answer = await sb
    .from('clients')
    .update({ frozen_until: null })
    .eq('email', trainee.email)
    .returning()
  stopIfRefused(answer)
  changeTrainee(trainee.email, answer.data![0]!)
  return {
    markup: success(
      html`<b>${name}</b> הופשר ☀️${endOf(answer.data![0]!)}${
        wasFrozen && hasPeriod(trainee) ? ', כולל הימים שההקפאה הוסיפה' : ''
      }`,
    ),
    answer: `הפשרה → ${name}`,
  }
}

/** A freeze moves this day, and ending it through the assistant doesn't move it back. */
const endOf = (trainee: Trainee): string =>
  hasPeriod(trainee) ? ` · הליווי עד ${date(trainee.coaching_end)}` : ''

function stopIfRefused(answer: Answer<unknown>): void {
  const why = refusal(answer, NO_ACCESS)
  if (why !== null) throw new Error(why)
}
