/** Requests the data that the home screen waits for, before the rest of the app's code has loaded. */
import { mondayOf } from '../../domain/week.ts'
import { sb } from '../backend.ts'
import { prefetch } from '../rows/early.ts'

export const ownRow = prefetch((email) => sb.from('clients').select().eq('email', email).maybeOne())

// These results appear above the home screen's buttons. Loaded early, they don't push the buttons down.

export const ownDeclaration = prefetch((email) => {
  const query = sb
    .from('signed_documents')
    .select('signed_at,answers,full_name,id_number')
    .eq('client_email', email)
  return query.eq('doc_type', 'health_declaration').order('signed_at', 'desc').limit(1)
})

export const checkinOf = (email: string, monday: string) =>
  sb.from('checkins').select().eq('client_email', email).eq('week_date', monday).maybeOne()

export const ownCheckin = prefetch((email) => checkinOf(email, mondayOf()))

/** Meetings that began up to three hours ago may still be going on. */
const LONGEST = 3 * 3_600_000
const MOST = 8

export const ownMeetings = prefetch((email) =>
  sb
    .from('coach_meetings')
    .select()
    .eq('client_email', email)
    .eq('status', 'scheduled')
    .gte('starts_at', new Date(Date.now() - LONGEST).toISOString())
    .order('starts_at')
    .limit(MOST),
)
