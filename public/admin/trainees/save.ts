/** Saves the changed columns of the profile. Asks before it changes the coach or the address. */
import type { Change } from '../../../backend/client/client.ts'
import { nameOf } from '../../../domain/address.ts'
import { creditsText } from '../../../domain/credits.ts'
import { OPEN_MONTHS } from '../../../domain/debts.ts'
import { readPrices } from '../../../domain/prices.ts'
import { sb } from '../../backend.ts'
import { isUnanswered, succeeded } from '../../rows/answers.ts'
import { storeRow } from '../../rows/latest.ts'
import { storedBefore } from '../../rows/once.ts'
import { settings } from '../../settings.ts'
import { debtTo } from '../../shared/money/erased.ts'
import { confirmSaved } from '../../shared/profile/asked-for.ts'
import { checkedChanges, rowAt } from '../../shared/profile/check.ts'
import type { ProfileForm } from '../../shared/profile/form.ts'
import { repricedMonths } from '../../shared/profile/paid-months.ts'
import { ifNotRenewed, tellUnseenMeaning } from '../../shared/profile/period.ts'
import type { Profile } from '../../shared/profile/values.ts'
import { ask } from '../../ui/ask.ts'
import { withLocked } from '../../ui/lock.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import { waitsForItsButton } from '../../ui/unsaved.ts'
import { coachNamed } from '../find.ts'
import { changeTrainee, coaches, coachList, coachMoved, wholePage } from '../people.ts'
import { freelancers } from '../requests/waiting.ts'
import { type Card, coachSide, formOf, profileEditor, type Row, traineeRow } from './opening.ts'

/**
 * Checks, asks and only then stores. Each step that fails or is declined returns before anything
 * is written, and what was typed stays in the form.
 */
export async function saveProfile(card: Card, element: HTMLFormElement): Promise<void> {
  const form = formOf(card)
  const change = await checkedChanges(form, element, () => traineeRow.load(card))
  if (!change) return
  const { stored } = form // first: a night may renew the trainee during the questions
  // Tests for the key, not the value: a change to null means that the trainee is left without a
  // coach, which needs the question too.
  if ('coach_email' in change && !(await mayMove(traineeRow.of(card)!, change.coach_email ?? null))) return
  // An empty list means that no month gets another price, and the saving goes on. Only a missing
  // result stops it.
  const repriced = await repricedMonths(form, readPrices(coachSide.of(card)?.coach?.plan_prices))
  if (!repriced) return
  // Called without a row, it takes the card's row as it is at that moment. Only the change of
  // address passes another.
  const save = (row?: Row) => saveChange(card, stored, change, repriced, row)
  const { email } = change
  if (email) return withLocked(element, () => saveWithAddress(card, form, email, change, save))
  // Prepared before the saving but called only after it has succeeded.
  const confirm = await confirmSaved(form, change)
  if (await save()) await confirm()
}

/** Tells what would be lost by a change of coach, and asks whether to go on. */
async function mayMove(row: Row, to: string | null): Promise<boolean> {
  // The questions name coaches, so the list must have loaded. A failure stops the move rather than
  // asking without names.
  const { error } = await coaches.answer(wholePage)
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return false
  }
  // The platform's owner still sees everybody.
  const from = row.coach_email !== settings.adminEmail && coachNamed(row.coach_email)
  // Without a coach to lose the trainee, the debt is asked for with null. A missing answer stops
  // the move, because the question couldn't tell what is lost.
  const debt = await debtTo(from ? row.coach_email : null, row.email)
  if (!debt) return false
  const { openMonths } = debt
  // Parts that don't apply are false, null, an empty text or 0 and are filtered out. With a coach
  // who leaves and 0 in open months, one line remains. The last part applies when an independent
  // trainee goes to a coach other than the owner.
  const lost = [
    from && `${from} לא יראה אותו יותר, והפגישות שנקבעו לו יבוטלו.`,
    openMonths && `גם ${OPEN_MONTHS} (${inShekels(openMonths)}) לא יוצגו לו יותר.`,
    to && to !== settings.adminEmail && (row.client_type === 'freelancer' || row.freelancer_status)
      ? `המסלול העצמאי שלו מסתיים${row.tokens_balance ? `, ויש בו עוד ${creditsText(row.tokens_balance)}` : ''}.`
      : null,
  ].filter(Boolean)
  if (!lost.length) return true
  const who = nameOf(row)
  const question = to ? `להעביר את ${who} אל ${coachNamed(to)}?` : `להשאיר את ${who} בלי מאמן?`
  return ask(`${question}\n${lost.join('\n')}`, { yes: 'העבר', no: 'השאר', danger: true })
}

/** Saves everything in one transaction. */
async function saveChange(
  card: Card,
  stored: Profile,
  change: Partial<Profile>,
  repriced: readonly Change[],
  row = traineeRow.of(card)!,
): Promise<boolean> {
  const { email } = card
  // The address is kept out of the columns, because it changes through rename_client_email, stored
  // together with them.
  const { email: address, ...columns } = change
  const isMoved = 'coach_email' in columns
  // Move the trainee only from the coach who was shown: they may have got another one since.
  const key = {
    email: row.email,
    ...ifNotRenewed(columns, stored),
    ...(isMoved && { coach_email: stored.coach_email }),
  }
  // The key also carries the conditions, so a trainee who was moved or renewed meanwhile matches
  // no row. That arrives as empty data without an error.
  const answer = await storeRow('clients', key, columns, {
    follows: row,
    also: [
      ...repriced,
      ...(address ? [sb.rpc('rename_client_email', { p_old: email, p_new: address })] : []),
    ],
    id: `profile ${email}`,
  })
  // Tries again with a freshly loaded row. With a new address the given row is kept, because the
  // load looks for the card's old address.
  if (storedBefore(answer))
    return saveChange(card, stored, change, repriced, address ? row : await traineeRow.load(card))
  if (isUnanswered(answer)) formOf(card).isUnknown(change)
  // No row matched, so the card first loads what is stored now. If the form has then explained the
  // changed period itself, the general message is left out.
  if (!answer.error && !answer.data.length) {
    await traineeRow.load(card)
    if (tellUnseenMeaning(formOf(card), stored.periods)) return false
  }
  const failed = address ? 'שגיאה בשינוי מייל' : 'שגיאה בשמירה'
  if (!succeeded(answer, isMoved ? 'המאמן שלו השתנה בינתיים' : 'המתאמן לא נמצא', failed)) return false
  // The rename is a separate statement, so the new address is put over the returned row.
  const now = { ...answer.data[0]!, email: address ?? email }
  traineeRow.change(card, () => now)
  // Goes by the old address, under which the list still holds the trainee.
  changeTrainee(email, now)
  // Must follow the change of the row above, since coachSide reads the coach from it.
  if (isMoved) {
    void coachSide.load(card)
    void freelancers.load(wholePage)
  }
  return true
}

/** Saves the changes with a new address, and opens the card again under it. */
async function saveWithAddress(
  card: Card,
  form: ProfileForm,
  email: string,
  change: Partial<Profile>,
  save: (moved?: Row) => Promise<boolean>,
): Promise<void> {
  // The card is opened anew at the end, so unsaved changes elsewhere on it have to be dealt with
  // first.
  if (waitsForItsButton(profileEditor)) return toast('שמור קודם את שאר השינויים בכרטיס', 'err')
  const moved = await rowAt(email, card.email)
  if (moved === 'taken') return toast('כבר קיים לקוח עם המייל הזה', 'err')
  const question = `שינוי מייל מ-\n${card.email}\nל-\n${email}\n\nהשינוי משפיע על ההתחברות. להמשיך?`
  if (!(await ask(question, { yes: 'המשך' }))) return
  const confirm = await confirmSaved(form, change)
  if (!(await save(moved))) return
  // If the trainee is also a coach, everything they have as a coach has moved too.
  if (coachList().some((coach) => coach.email === card.email)) void coachMoved(card.email, email)
  await confirm()
  form.reset() // nothing is left to save here
  // An owner who has gone to another screen meanwhile isn't pulled back.
  if (card.isOpen()) await card.open(email)
}
