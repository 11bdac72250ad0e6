/**
 * Books and cancels seats in classes, and joins and leaves waiting lists. Another trainee may press at the same
 * moment, so the database decides. After each answer, even an error, the classes reload.
 */
import type { Failure } from '../../../../backend/client/client.ts'
import { isPunchedSoon } from '../../../../domain/studio/cancelling.ts'
import { sb } from '../../../backend.ts'
import { isByRules, isThereAlready } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { keepPosition } from '../../../ui/under-thumb.ts'
import { app, type Today } from '../../state.ts'
import { syncCalendar } from '../../talk/meetings/sync.ts'
import { type Booking, type Classes, classes, hasWorkoutFor, type Slot } from './classes.ts'

export async function studioBook(today: Today, slot: Slot, coach: string | null): Promise<void> {
  const booking = { ...ownRow(slot), coach_email: coach }
  const isPaid = classes.of(today)?.paid.includes(slot.id)
  const { error } = await once(sb.from('studio_bookings').insert(booking))
  await show(today)
  if (error) return toast(words(error, 'כבר שובצת לשעה', 'שגיאה בשיבוץ'), 'err', { seconds: 4 })
  const punch = isPaid
    ? 'האימון כבר ירד מהכרטיסייה'
    : `האימון יינוקב ${isPunchedSoon(slot.slot_start) ? 'תוך שעה' : '24 שעות לפני'}`
  toast(`שובצת ✓ · ${punch}`, 'ok', { seconds: 4 })
  void syncCalendar()
}

export async function studioJoinWaitlist(today: Today, slot: Slot): Promise<void> {
  const { error } = await once(sb.from('studio_waitlist').insert(ownRow(slot)))
  await show(today)
  if (error) return toast(words(error, 'כבר ברשימת המתנה', 'שגיאה'), 'err', { seconds: 4 })
  const read = classes.of(today)
  if (!read || hasWorkoutFor(read, slot))
    return toast('נרשמת לרשימת המתנה 📋 · נשבץ אותך אוטומטית אם יתפנה מקום', 'ok', { seconds: 4 })
  toast('נרשמת לרשימת המתנה 📋 · כדי שנשבץ אותך חסר אימון פנוי בכרטיסייה', 'info', { seconds: 6 })
}

export async function studioLeaveWaitlist(today: Today, slot: Slot): Promise<void> {
  const { data, error } = await sb
    .from('studio_waitlist')
    .delete()
    .eq('slot_id', slot.id)
    .eq('client_email', app.currentEmail)
    .returning('id')
  const now = await show(today)
  if (error) return toast(words(error, '', 'שגיאה'), 'err')
  if (data.length) return toast('הוסרת מרשימת ההמתנה')
  // The trainee wasn't on the list any more: a seat may have become free.
  if (!now) return toast('אתה כבר לא ברשימת ההמתנה. ייתכן ששובצת לשיעור.', 'info', { seconds: 5 })
  const isBooked = now.mine.some((booking) => booking.slot.id === slot.id)
  if (isBooked) return toast('בינתיים התפנה מקום ושובצת לשיעור', 'info', { seconds: 5 })
  toast('הוסרת מרשימת ההמתנה')
}

const PUNCHED = {
  question: 'לבטל?\nהאימון כבר נוקב (בתוך 24 שעות) ולא יוחזר.',
  done: 'בוטל · האימון נשרף (נוקב בתוך 24 שעות)',
}
const NOT_PUNCHED = {
  question: 'לבטל את השיבוץ?\nהאימון עדיין לא נוקב — לא יגרע מהכרטיסייה.',
  done: 'בוטל · לא נגרע מהכרטיסייה ✓',
}

/** Loads the booking first: it may have been punched in the meantime, and then the workout isn't refunded. */
export async function studioCancel(today: Today, booking: Booking): Promise<void> {
  const { id } = booking
  const now = await sb.from('studio_bookings').select('status,punched').eq('id', id).maybeOne()
  if (now.error) return toast(words(now.error, '', 'שגיאה'), 'err')
  if (now.data?.status !== 'booked') return alreadyCancelled(today)
  const { punched } = now.data
  const cost = punched ? PUNCHED : NOT_PUNCHED
  if (!(await ask(cost.question, { yes: 'בטל שיבוץ', no: 'השאר', danger: true }))) return

  const { error } = await once(
    sb
      .from('studio_bookings')
      .update({ status: 'cancelled', cancelled_at: 'now' })
      .eq('id', id)
      .eq('client_email', app.currentEmail)
      .eq('status', 'booked')
      .eq('punched', punched),
  )
  // It was punched while the question was open, so the workout is now lost: ask again.
  if (error && isByRules(error)) return studioCancel(today, booking)
  if (error) toast(error.message, 'err')
  else {
    toast(cost.done, 'ok', { seconds: 4 })
    classes.change(today, (read) => ({ ...read, mine: read.mine.filter((other) => other.id !== id) }))
    void syncCalendar()
  }
  await show(today)
}

async function alreadyCancelled(today: Today): Promise<void> {
  toast('השיבוץ כבר בוטל', 'info')
  await show(today)
}

const ownRow = ({ id, owner_email }: Slot) => ({
  slot_id: id,
  owner_email,
  client_email: app.currentEmail,
})

/** `other`: what to say when the row rules refuse without a reason. */
const words = (error: Failure, known: string, other: string): string =>
  isThereAlready(error) ? known : isByRules(error) ? other : error.message

/**
 * Reloads the classes, and returns them unless that failed. The trainee's bookings are above the days, so a new or
 * removed one must not move the days under a thumb.
 */
async function show(today: Today): Promise<Classes | undefined> {
  const loaded = await classes.load(today)
  if (scrollY > 0) keepPosition('#studio-section .day-strip')
  return loaded
}
