/** Decides which page a person gets to after signing in. */
import { sb } from '../backend.ts'
import { within } from '../device/connection.ts'
import { remember, remembered } from '../device/memory.ts'
import { isUnanswered } from '../rows/answers.ts'
import { settings } from '../settings.ts'

const OWNER_CONSOLE = '/admin/'
const COACH_PANEL = '/coach/'
const TRAINEE_APP = '/dashboard/'

const ROUTE_TIMEOUT_MS = 4000
const ROUTE = 'zv_route'

/**
 * Returns where to go on for somebody who signs in only to ask for a self-serve track: `/login/?join=m3` leads back to `/join/`.
 * It takes no other page's address, because anybody can write a link.
 */
function backToRequest(): string | null {
  const plan = new URLSearchParams(location.search).get('join')
  return plan === null ? null : `/join/?${new URLSearchParams({ plan })}`
}

export async function redirect(email: string): Promise<void> {
  if (email === settings.adminEmail) return location.assign(OWNER_CONSOLE)
  const page = await within(ROUTE_TIMEOUT_MS / 1000, pageOf(email))
  if (!page) return location.assign(backToRequest() ?? lastRoute())
  // An expired session may show only when it is used. The person then signs in again on this page.
  if (!(await sb.auth.session())) return
  remember(ROUTE, page)
  location.assign(backToRequest() ?? page)
}

/**
 * Returns the page for this person, or null if that is unknown. A coach who also trains with somebody gets the trainee
 * app, unless they work as a deputy. Being listed as a trainee isn't enough, as any coach could do that: the person
 * must have used the app.
 */
async function pageOf(email: string): Promise<string | null> {
  const answers = await Promise.all([
    sb.from('coaches').select('email').eq('email', email).maybeOne(),
    sb.from('clients').select('last_seen').eq('email', email).maybeOne(),
    sb.from('coach_deputies').select('id').eq('deputy_email', email).eq('active', true).limit(1),
  ])
  // A refusal counts as no row. But after a lost answer or a server error, the last route is the better guess.
  if (answers.some(isUnanswered)) return null
  const [coach, trainee, deputies] = answers
  const isAtWork = !trainee.data?.last_seen || !!deputies.data?.length
  return coach.data && isAtWork ? COACH_PANEL : TRAINEE_APP
}

/** Returns the page that this device was led to last, or the trainee app if it knows none. */
export function lastRoute(): string {
  const route = remembered(ROUTE)
  return route === COACH_PANEL || route === OWNER_CONSOLE ? route : TRAINEE_APP
}
