/** Saves the changed columns of the profile. Asks before it changes the coach or the address. */
import { nameOf } from '../../../domain/address.ts'
import { creditsText } from '../../../domain/credits.ts'
import { OPEN_MONTHS } from '../../../domain/debts.ts'
import { succeeded } from '../../rows/answers.ts'
import { changePerson } from '../../rows/latest.ts'
import { settings } from '../../settings.ts'
import { debtTo } from '../../shared/money/erased.ts'
import { checkedChanges, type ProfileForm } from '../../shared/profile/form.ts'
import { isTaken, moveTo } from '../../shared/profile/new-address.ts'
import type { Profile } from '../../shared/profile/values.ts'
import { ask } from '../../ui/ask.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import { waitsForItsButton } from '../../ui/unsaved.ts'
import { changeTrainee, coaches, coachList, coachMoved, wholePage } from '../people.ts'
import { freelancers } from '../requests/waiting.ts'
import { type Card, coachSide, formOf, keepTyped, profileEditor, type Row, traineeRow } from './opening.ts'

export async function saveProfile(card: Card, element: HTMLFormElement): Promise<void> {
  const form = formOf(card)
  const change = checkedChanges(form, element)
  if (!change) return
  const { email, ...columns } = change
  if ('coach_email' in columns && !(await mayMove(traineeRow.of(card)!, columns.coach_email ?? null))) return
  if (email) return saveWithAddress(card, form, email, columns)
  if (await saveColumns(card, card.email, form, columns)) toast('פרטים נשמרו ✓')
}

const coachName = (email: string | null): string => {
  const coach = coachList().find((coach) => coach.email === email)
  return coach ? nameOf(coach) : 'ללא מאמן'
}

/** Tells what would be lost by a change of coach, and asks whether to go on. */
async function mayMove(row: Row, to: string | null): Promise<boolean> {
  const { error } = await coaches.answer(wholePage)
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return false
  }
  // The platform's owner still sees everybody.
  const from =
    row.coach_email !== settings.adminEmail && coachList().some(({ email }) => email === row.coach_email)
  const debt = await debtTo(from ? row.coach_email : null, row.email)
  if (!debt) return false
  const { openMonths } = debt
  const lost = [
    from && `${coachName(row.coach_email)} לא יראה אותו יותר, והפגישות שנקבעו לו יבוטלו.`,
    openMonths && `גם ${OPEN_MONTHS} (${inShekels(openMonths)}) לא יוצגו לו יותר.`,
    to && to !== settings.adminEmail && (row.client_type === 'freelancer' || row.freelancer_status)
      ? `המסלול העצמאי שלו מסתיים${row.tokens_balance ? `, ויש בו עוד ${creditsText(row.tokens_balance)}` : ''}.`
      : null,
  ].filter(Boolean)
  if (!lost.length) return true
  return ask(
    `${to ? `להעביר את ${nameOf(row)} אל ${coachName(to)}?` : `להשאיר את ${nameOf(row)} בלי מאמן?`}\n${lost.join('\n')}`,
    {
      yes: 'העבר',
      no: 'השאר',
      danger: true,
    },
  )
}

async function saveColumns(
  card: Card,
  email: string,
  { stored }: ProfileForm,
  columns: Partial<Profile>,
): Promise<boolean> {
  if (!Object.keys(columns).length) return true
  const isMoved = 'coach_email' in columns
  // Move the trainee only from the coach who was shown: they may have got another one since.
  const isStill = (now: Row) => !isMoved || now.coach_email === stored.coach_email
  const answer = await changePerson('clients', email, columns, null, isStill)
  if (!succeeded(answer, isMoved ? 'המאמן שלו השתנה בינתיים' : 'המתאמן לא נמצא', 'שגיאה בשמירה')) {
    if (!answer.error) void traineeRow.load(card)
    return false
  }
  const row = answer.data[0]!
  traineeRow.change(card, () => row)
  changeTrainee(email, row)
  if (isMoved) {
    void coachSide.load(card)
    void freelancers.load(wholePage)
  }
  return true
}

/** Changes the address, then saves the rest, and opens the card again under the new address. */
async function saveWithAddress(
  card: Card,
  form: ProfileForm,
  email: string,
  columns: Partial<Profile>,
): Promise<void> {
  if (waitsForItsButton(profileEditor)) return toast('שמור קודם את שאר השינויים בכרטיס', 'err')
  if (await isTaken(card.email, email)) return toast('כבר קיים לקוח עם המייל הזה', 'err')
  const question = `שינוי מייל מ-\n${card.email}\nל-\n${email}\n\nהשינוי משפיע על ההתחברות. להמשיך?`
  if (!(await ask(question, { yes: 'המשך' }))) return
  const { error } = await moveTo(card.email, email)
  if (error) return toast(`שגיאה בשינוי מייל: ${error.message}`, 'err')

  // If the trainee is also a coach, everything they have as a coach has moved too.
  if (coachList().some((coach) => coach.email === card.email)) void coachMoved(card.email, email)
  changeTrainee(card.email, { email })
  const isSaved = await saveColumns(card, email, form, columns)
  if (isSaved) toast('פרטים נשמרו ✓')
  else keepTyped(email, columns)
  traineeRow.change(card, (row) => ({ ...row, email }))
  form.reset() // nothing is left to save here
  if (card.isOpen()) await card.open(email)
}
