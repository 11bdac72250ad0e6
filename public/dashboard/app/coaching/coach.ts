/** The trainee's coach: how to reach him, and whether his account was approved. */
import { internationalPhone } from '../../../../domain/phone.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { app, type Coach } from '../../state.ts'

/** Without one there is no conversation, and no community. */
export const hasCoach = (): boolean => !!app.clientData?.coach_email

let check: Promise<void> = Promise.resolve()

/** Settles whatever comes of it: a coach who could not be looked up freezes nobody. */
export function checkCoachApproval(): Promise<void> {
  check = readCoach()
  return check
}

async function readCoach(): Promise<void> {
  const address = app.clientData?.coach_email
  const answer = address ? await sb.from('coaches').select().eq('email', address).maybeOne() : null
  if (answer?.error) return void whenLineIsBack(checkCoachApproval)
  app.coach = answer?.data ?? null
  changed()
}

/** His row, once it was read. */
export const coachOnceRead = (): Promise<Coach | null> => check.then(() => app.coach)

/** Why his coaching stands still; empty while it runs. */
export const coachFrozenReason = (): string =>
  app.coach?.role === 'pending' ? 'חשבון המאמן ממתין לאישור' : ''

/** The gate before a workout, which waits for nothing: it tells him, when he may not. */
export function coachFreezeBlocked(): boolean {
  const reason = coachFrozenReason()
  if (reason) toast(`❄️ הליווי מוקפא — ${reason}`, 'err', { seconds: 4 })
  return !!reason
}

/** The same for a post or a check-in, which can wait until it is known. */
export const coachFreezeBlockedAsync = (): Promise<boolean> => check.then(coachFreezeBlocked)

/** For a message to his coach; empty when what he wrote down is too short for a number. */
export function coachWaNumber(): string {
  const phone = phoneOfCoach()
  return phone.length >= 11 ? phone : ''
}

const phoneOfCoach = (): string => internationalPhone(app.coach?.whatsapp_number || app.coach?.phone)
