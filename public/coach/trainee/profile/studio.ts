/** The studio's part of the profile form: whether the trainee is a member, and the workouts on their punch card. */
import type { Answer } from '../../../../backend/client/client.ts'
import { nameOf } from '../../../../domain/address.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { sendOnceFor } from '../../../rows/once.ts'
import { together } from '../../../rows/reading.ts'
import type { Profile } from '../../../shared/profile/values.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { panel, type Trainee } from '../../state.ts'

/** A new client type also decides whether the trainee is a member of the studio. */
export const withStudio = (columns: Partial<Profile>) =>
  columns.client_type
    ? { ...columns, studio_owner_email: columns.client_type === 'coaching' ? null : panel.coachEmail }
    : columns

const onceFor = sendOnceFor()

/**
 * Sends only the difference between the number that the form showed (`held`) and the typed one, so that workouts used
 * or bought in the meantime still count.
 */
export const changeSessions = (email: string, held: number, wanted: number): Promise<Answer<number | null>> =>
  onceFor(email)({ held, wanted }, (entry) =>
    sb.rpc('change_sessions', { p_client: email, p_by: wanted - held }, entry),
  )

/** Asks the coach before a trainee leaves the studio, because their bookings for future classes are cancelled. */
export async function mayLeaveStudio(trainee: Trainee, { client_type }: Partial<Profile>): Promise<boolean> {
  if (client_type !== 'coaching' || !trainee.studio_owner_email) return true
  const { email, studio_owner_email: studio } = trainee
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
    toast(`שגיאה בשמירה: ${error.message}`, 'err')
    return false
  }
  const { bookings, waits } = answer.data!
  if (!bookings.length && !waits.length) return true
  const lost = [
    bookings.length === 1
      ? 'שיעור אחד שהוא משובץ אליו'
      : bookings.length && `${bookings.length} שיעורים שהוא משובץ אליהם`,
    waits.length && counted(waits.length, 'מקום אחד ברשימת המתנה', 'מקומות ברשימות המתנה'),
  ]
  return ask(
    `להוציא את ${nameOf(trainee)} מהסטודיו?\nיבוטלו ${lost.filter(Boolean).join(' ו-')}. האימונים שנותרו בכרטיסייה נשמרים.`,
    { yes: 'הוצא', no: 'השאר', danger: true },
  )
}
