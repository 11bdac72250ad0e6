/** Where a person belongs once he has signed in. */
import type { Answer } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { within } from '../device/line.ts'
import { remember, remembered } from '../device/memory.ts'
import { settings } from '../settings.ts'

const OWNER_CONSOLE = '/admin/'
const COACH_PANEL = '/coach/'
const TRAINEE_APP = '/dashboard/'

const ROUTE_TIMEOUT_MS = 4000
const ROUTE = 'zv_route'

export async function redirect(email: string): Promise<void> {
  if (email === settings.adminEmail) return location.assign(OWNER_CONSOLE)
  const place = await within(ROUTE_TIMEOUT_MS / 1000, placeOf(email))
  if (!place) return location.assign(lastRoute())
  // His session may turn out to be over only when it is used: then he signs in again, here.
  if (!(await sb.auth.session())) return
  remember(ROUTE, place)
  location.assign(place)
}

/**
 * A coach who also trains with somebody opens his trainee app, unless he is at work as a deputy. Anybody may write him
 * down as a trainee: he is one once he has been in the app. Null: no way to tell.
 */
async function placeOf(email: string): Promise<string | null> {
  const answers = await Promise.all([
    sb.from('coaches').select('email').eq('email', email).maybeOne(),
    sb.from('clients').select('last_seen').eq('email', email).maybeOne(),
    sb.from('coach_deputies').select('id').eq('deputy_email', email).eq('active', true).limit(1),
  ])
  if (answers.some(isUnanswered)) return null
  const [coach, trainee, deputies] = answers
  const isAtWork = !trainee.data?.last_seen || !!deputies.data?.length
  return coach.data && isAtWork ? COACH_PANEL : TRAINEE_APP
}

/** A refusal counts as no row. Where no answer came at all, the last route is the better guess. */
const isUnanswered = ({ error }: Answer<unknown>): boolean => error?.status === 0

/** The panel he was last led to; the trainee app when this device knows of none. */
export function lastRoute(): string {
  const route = remembered(ROUTE)
  return route === COACH_PANEL || route === OWNER_CONSOLE ? route : TRAINEE_APP
}
