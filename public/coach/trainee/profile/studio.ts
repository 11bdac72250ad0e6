/** The studio's part of the profile form: whether the trainee is a member, and the workouts on their punch card. */
import { nameOf } from '../../../../domain/address.ts'
import { daysToEnd } from '../../../../domain/coaching-period.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { together } from '../../../rows/reading.ts'
import type { Profile } from '../../../shared/profile/values.ts'
import { ask } from '../../../ui/ask.ts'
import { date } from '../../../ui/dates.ts'
import { toast } from '../../../ui/toast.ts'
import type { Form } from '../../profile-form.ts'
import { panel, type Trainee } from '../../state.ts'

/**
 * Adds the client type to a change when the form says that the trainee is in no studio, but one is still stored: that of
 * an earlier coach, for example. Only a studio's owner sees the field.
 */
export const withLeftStudio = (change: Partial<Profile>, { typed, card }: Form): Partial<Profile> =>
  panel.isStudioOwner && typed.client_type === 'coaching' && card.trainee.studio_owner_email
    ? { ...change, client_type: 'coaching' }
    : change

/** A new client type also decides whether the trainee is a member of the studio. */
export const withStudio = (columns: Partial<Profile>) =>
  columns.client_type
    ? { ...columns, studio_owner_email: columns.client_type === 'coaching' ? null : panel.coachEmail }
    : columns

/** Asks the coach before a trainee pays only for workouts, because their period of coaching ends. */
async function mayEndPeriod(trainee: Trainee): Promise<boolean> {
  const left = daysToEnd(trainee)
  const ends = [
    left !== null && left >= 0 && `תקופת הליווי עד ${date(trainee.coaching_end)}`,
    trainee.auto_renew && 'החידוש האוטומטי',
  ].filter(Boolean)
  return (
    !ends.length ||
    ask(`להשאיר את ${nameOf(trainee)} עם כרטיסייה בלבד?\nמה שמסתיים: ${ends.join(', וגם ')}.`, {
      yes: 'כרטיסייה בלבד',
      no: 'השאר ליווי',
      danger: true,
    })
  )
}

/** Asks the coach before a new client type ends something: the period of coaching, or the membership in the studio. */
export async function mayChangeType(trainee: Trainee, { client_type }: Partial<Profile>): Promise<boolean> {
  if (client_type === 'studio') return mayEndPeriod(trainee)
  if (client_type !== 'coaching' || !trainee.studio_owner_email) return true
  const lost = await placesOf(trainee.email, trainee.studio_owner_email)
  return !!lost && (!lost.length || mayLeaveStudio(nameOf(trainee), lost))
}

/** Returns in words which future places a member loses by leaving the studio. Null if they couldn't be loaded. */
export async function placesOf(email: string, studio: string): Promise<string[] | null> {
  const classes = await sb
    .from('studio_slots')
    .select('id')
    .eq('owner_email', studio)
    .gt('slot_start', new Date().toISOString())
    .neq('status', 'cancelled')
  const ids = classes.data?.map(({ id }) => id) ?? []
  const answer = await together({
    bookings: sb
      .from('studio_bookings')
      .select('id')
      .eq('client_email', email)
      .in('slot_id', ids)
      .neq('status', 'cancelled'),
    waits: sb.from('studio_waitlist').select('id').eq('client_email', email).in('slot_id', ids),
  })
  const error = classes.error ?? answer.error
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return null
  }
  const { bookings, waits } = answer.data!
  return [
    bookings.length && counted(bookings.length, 'שיעור אחד שהוא משובץ אליו', 'שיעורים שהוא משובץ אליהם'),
    waits.length && counted(waits.length, 'מקום אחד ברשימת המתנה', 'מקומות ברשימות המתנה'),
  ].filter((words) => words !== 0)
}

export const mayLeaveStudio = (name: string, lost: readonly string[]): Promise<boolean> =>
  ask(
    `להוציא את ${name} מהסטודיו?\n${lost.length ? `מה שיבוטל: ${lost.join(', ')}. ` : ''}האימונים שנותרו בכרטיסייה נשמרים.`,
    { yes: 'הוצא', no: 'השאר', danger: true },
  )
