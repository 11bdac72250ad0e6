/** The trainee's coach: contact details, and whether the coach's account is approved. */
import { html, type TemplateResult } from 'lit-html'
import { internationalPhone } from '../../domain/phone.ts'
import { sb } from '../backend.ts'
import { loadRow } from '../rows/load-row.ts'
import { reading } from '../rows/reading.ts'
import { settings } from '../settings.ts'
import { supportLink } from '../shared/support-link.ts'
import { toast } from '../ui/toast.ts'
import { type App, app, asTrainee, type Coach } from './state.ts'

/**
 * Returns whether the trainee has a coach. Without one, nobody answers messages and there is no community. A trainee's
 * row still names a coach whom the owner has removed. The owner can coach without a row in `coaches`. Until the
 * coach's row has loaded, a named coach counts. Until the trainee's own row has loaded, nobody has a coach.
 */
export function hasCoach(): boolean {
  const address = app.clientData?.coach_email
  return !!address && (address === settings.adminEmail || coachRow.of(app) !== null)
}

export const NO_COACH = 'אין לך מאמן כרגע'

/** Shown in place of whatever would contact the coach. The row that names a former coach keeps new ones from adding it. */
export const noCoach = (
  why = `👤 ${NO_COACH}. מצאת מאמן חדש? מנהל המערכת יעביר אותך אליו.`,
): TemplateResult => html`
  <p class="grow">${why}</p>
  ${supportLink('כתוב לנו', 'button')}`

/** True for self-serve trainees, who build their own plan and menu. They belong to the platform's owner. */
export const isSelfServe = (): boolean => app.clientData?.client_type === 'freelancer'

/** True when a coach follows the training. The platform's owner only answers self-serve trainees' messages. */
export const isCoached = (): boolean => hasCoach() && !isSelfServe()

/** The names of whoever answers the trainee's chat, and of their group. `the` and `to` fit into a sentence. */
export const coachOrOwner = () =>
  isSelfServe()
    ? { name: 'מנהל המערכת', the: 'מנהל המערכת', to: 'למנהל המערכת', group: 'כל המתאמנים העצמאיים' }
    : { name: 'המאמן שלי', the: 'המאמן', to: 'למאמן', group: 'כל מתאמני המאמן' }

/** The coach's row, for message links, branding and offers. Null when the trainee has no coach. */
export const coachRow = reading(async (_: App) => {
  const address = app.clientData?.coach_email
  return address ? sb.from('coaches').select().eq('email', address).maybeOne() : { data: null, error: null }
})

export const checkCoachApproval = (): Promise<unknown> => coachRow.load(app)

/** The trainee's own row in `coaches`, if they are also a coach. They may then switch to the coach panel. */
export const ownCoachRow = reading((_: App) =>
  asTrainee((email) =>
    loadRow(() => sb.from('coaches').select('email').eq('email', email).maybeOne(), sb.auth.renew),
  ),
)

export const myCoach = (): Coach | null => coachRow.of(app) ?? null

/** Whether the coach rewards trainees who bring a friend. */
export const isReferring = (): boolean => myCoach()?.referral_enabled === true

/** Why the coaching is frozen, or empty while it runs. If the coach's row couldn't be loaded, nothing is frozen. */
export const coachFrozenReason = (): string =>
  myCoach()?.role === 'pending' ? 'חשבון המאמן ממתין לאישור' : ''

/** Returns whether the coaching is frozen, and says so. Uses only loaded data, so that a workout never waits. */
export function coachFreezeBlocked(): boolean {
  const reason = coachFrozenReason()
  if (reason) toast(`❄️ הליווי מוקפא — ${reason}`, 'err', { seconds: 4 })
  return !!reason
}

/** The same for a post or a check-in, which can wait until the coach's row has loaded. */
export async function coachFreezeBlockedAsync(): Promise<boolean> {
  if (!coachRow.failure(app)) await coachRow.answer(app)
  return coachFreezeBlocked()
}

/** The coach's number for a WhatsApp message. Empty when the stored number is too short. */
export function coachWhatsAppNumber(): string {
  const phone = internationalPhone(myCoach()?.whatsapp_number || myCoach()?.phone)
  return phone.length >= 11 ? phone : ''
}
