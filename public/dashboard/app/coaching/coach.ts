/** The trainee's coach: how to reach him, and whether his account was approved. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import { sb } from '../../../backend.ts'
import { loadRow } from '../../../rows/load-row.ts'
import { reading } from '../../../rows/reading.ts'
import { settings } from '../../../settings.ts'
import { toast } from '../../../ui/toast.ts'
import { type App, app, asHim, type Coach, type Trainee } from '../../state.ts'

/**
 * Does somebody coach the trainee? Without a coach nobody answers, and there is no community. The row still names a coach
 * whom the owner has removed. The owner coaches without a row in `coaches`.
 */
export function hasCoach(): boolean {
  const address = app.clientData?.coach_email
  return !!address && (address === settings.adminEmail || coachRow.of(app) !== null)
}

/** Said wherever the coach would be written to. */
export const noCoach = (): TemplateResult => html`
  <p class="grow">👤 אין לך מאמן כרגע</p>
  ${settings.supportPhone ? html`<a class="button" href=${chatLink(settings.supportPhone)} target="_blank" rel="noopener">כתוב לנו</a>` : nothing}`

/** Has somebody only asked for the self-serve track? The platform's owner hasn't let them in yet. */
export const isOpenRequest = ({ freelancer_status, client_type, coach_email }: Trainee): boolean =>
  !!freelancer_status &&
  client_type !== 'freelancer' &&
  (coach_email || settings.adminEmail) === settings.adminEmail

/** Nobody else will write his plan and his menu. Whom he belongs to is the platform's owner. */
export const buildsForHimself = (): boolean => app.clientData?.client_type === 'freelancer'

/** The person at the other end of the chat. */
export const whoAnswers = () =>
  buildsForHimself()
    ? { name: 'מנהל המערכת', to: 'למנהל המערכת', group: 'כל המתאמנים העצמאיים' }
    : { name: 'המאמן שלי', to: 'למאמן', group: 'כל מתאמני המאמן' }

/** It serves message links, branding and offers alike. Null: he has no coach. */
export const coachRow = reading(async (_: App) => {
  const address = app.clientData?.coach_email
  return address ? sb.from('coaches').select().eq('email', address).maybeOne() : { data: null, error: null }
})

export const checkCoachApproval = (): Promise<unknown> => coachRow.load(app)

/** He is a coach as well, and may change over to his panel. */
export const ownCoachRow = reading((_: App) =>
  asHim((email) =>
    loadRow(() => sb.from('coaches').select('email').eq('email', email).maybeOne(), sb.auth.renew),
  ),
)

export const myCoach = (): Coach | null => coachRow.of(app) ?? null

/** Why his coaching stands still; empty while it runs. A coach who could not be looked up freezes nobody. */
export const coachFrozenReason = (): string =>
  myCoach()?.role === 'pending' ? 'חשבון המאמן ממתין לאישור' : ''

/** The gate before a workout, which waits for nothing: it tells him, when he may not. */
export function coachFreezeBlocked(): boolean {
  const reason = coachFrozenReason()
  if (reason) toast(`❄️ הליווי מוקפא — ${reason}`, 'err', { seconds: 4 })
  return !!reason
}

/** The same for a post or a check-in, which can wait until it is known. */
export async function coachFreezeBlockedAsync(): Promise<boolean> {
  if (!coachRow.failure(app)) await coachRow.answer(app)
  return coachFreezeBlocked()
}

/** For a message to his coach; empty when what he wrote down is too short for a number. */
export function coachWaNumber(): string {
  const phone = phoneOfCoach()
  return phone.length >= 11 ? phone : ''
}

const phoneOfCoach = (): string => internationalPhone(myCoach()?.whatsapp_number || myCoach()?.phone)
