/** Deletes a trainee and everything that belongs to them. */
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { erasedDebts } from '../../shared/money/erased.ts'
import { ask } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'
import { trainees, wholePage } from '../people.ts'
import { freelancers } from '../requests/waiting.ts'
import { show } from '../screen.ts'
import { type Card, traineeRow } from './opening.ts'

export async function deleteClient(card: Card): Promise<void> {
  const { email } = card
  const debts = await erasedDebts(traineeRow.of(card)!.coach_email, email)
  if (debts === null) return
  const question = `למחוק את ${email}? לא ניתן לשחזר.\nהתוכנית, התפריט והחובות שלו נמחקים איתו.${debts}`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const answer = await once(sb.from('clients').delete().eq('email', email))
  if (!succeeded(answer, 'המתאמן כבר נמחק', 'שגיאה במחיקה')) return void traineeRow.load(card)
  trainees.change(wholePage, (all) => all.filter((trainee) => trainee.email !== email))
  void freelancers.load(wholePage)
  if (card.isOpen()) await show(null, true)
  toast('לקוח נמחק')
}
