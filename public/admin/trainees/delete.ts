/** Deletes a trainee and everything that belongs to them. */
import { OPEN_MONTHS } from '../../../domain/debts.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { storeOnce } from '../../rows/store-once.ts'
import { ask } from '../../ui/ask.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import { trainees, wholePage } from '../people.ts'
import { freelancers } from '../requests/waiting.ts'
import { show } from '../screen.ts'
import { type Card, openMonthsOf, traineeRow } from './opening.ts'

export async function deleteClient(card: Card): Promise<void> {
  const { email } = card
  const openMonths = await openMonthsOf(traineeRow.of(card)!)
  if (openMonths === null) return
  const monthsToo = openMonths ? `\nגם ${OPEN_MONTHS} (${inShekels(openMonths)}) יימחקו.` : ''
  const question = `למחוק את ${email}? לא ניתן לשחזר.\nהתוכנית, התפריט והחובות שלו נמחקים איתו.${monthsToo}`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const answer = await storeOnce(sb.from('clients').delete().eq('email', email))
  if (!succeeded(answer, 'המתאמן כבר נמחק', 'שגיאה במחיקה')) return void traineeRow.load(card)
  trainees.change(wholePage, (all) => all.filter((trainee) => trainee.email !== email))
  void freelancers.load(wholePage)
  if (card.isOpen()) await show(null, true)
  toast('לקוח נמחק')
}
