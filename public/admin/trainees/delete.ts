/** Deletes a trainee: only from the lists, or with the account and everything that was ever stored about them. */
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { adminCall } from '../../session/session.ts'
import { erasedMoney } from '../../shared/money/erased.ts'
import { choose } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'
import { coachList, trainees, wholePage } from '../people.ts'
import { freelancers } from '../requests/waiting.ts'
import { show } from '../screen.ts'
import { type Card, traineeRow } from './opening.ts'

/**
 * Used both on the button and in the sentence that refers to it, so the two can't drift apart.
 */
const EVERYTHING = 'מחק הכול לצמיתות'

export async function deleteClient(card: Card): Promise<void> {
  const { email } = card
  // The row is there because the menu that calls this is drawn only with a loaded row.
  const row = traineeRow.of(card)!
  // Null ends the deletion before any question. Otherwise the text becomes part of the question.
  const money = await erasedMoney(row.coach_email, row)
  if (money === null) return
  // The account of somebody who is also a coach opens the coach panel too.
  const mayDeleteAll = !coachList().some((coach) => coach.email === email)
  const rest = mayDeleteAll
    ? `\n\nמה שתיעד, הצ׳אט, הצהרת הבריאות וחשבון הכניסה נשארים, אלא אם תבחר "${EVERYTHING}".`
    : ''
  const what = await choose<'row' | 'all' | null>(
    `למחוק את ${email}? לא ניתן לשחזר.\nהתוכנית, התפריט והחובות שלו נמחקים איתו.${money}${rest}`,
    [
      ['row', 'מחק לקוח', 'danger'],
      ...(mayDeleteAll ? [['all', EVERYTHING, 'danger'] as const] : []),
      [null, 'השאר'],
    ],
  )
  if (!what) return
  // Both helpers show their own error, so only the card is reloaded here. The lists below change
  // only after a real deletion.
  if (!(await (what === 'all' ? deleteAll(email) : deleteRow(email)))) return void traineeRow.load(card)
  trainees.change(wholePage, (all) => all.filter((trainee) => trainee.email !== email))
  void freelancers.load(wholePage)
  // The owner may have gone elsewhere while the deletion ran. Only a card that is still open is
  // left.
  if (card.isOpen()) await show(null, true)
  toast(what === 'all' ? 'הלקוח וכל מה שנשמר עליו נמחקו' : 'לקוח נמחק')
}

async function deleteRow(email: string): Promise<boolean> {
  const answer = await once(sb.from('clients').delete().eq('email', email))
  return succeeded(answer, 'המתאמן כבר נמחק', 'שגיאה במחיקה')
}

/**
 * Goes through the admin call, because the sign-in account has to go too, not just the row in
 * `clients`.
 */
async function deleteAll(email: string): Promise<boolean> {
  const { error } = await adminCall({ action: 'delete_account', email })
  if (error) toast(`שגיאה במחיקה: ${error}`, 'err')
  return !error
}
