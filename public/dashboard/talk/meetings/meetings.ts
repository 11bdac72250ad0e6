/** The trainee's coming meetings with his coach. */
import { sb } from '../../../backend.ts'
import { reading } from '../../../session/reading.ts'
import { endOf, type Meeting } from '../../../shared/meetings/meeting.ts'
import { app, asHim } from '../../state.ts'

const LONGEST = 3 * 3_600_000
const MOST = 8

/** One record for the whole app: they go on over midnight. */
export const meetings = reading((_app: typeof app) =>
  asHim((email) =>
    sb
      .from('coach_meetings')
      .select()
      .eq('client_email', email)
      .eq('status', 'scheduled')
      .gte('starts_at', new Date(Date.now() - LONGEST).toISOString())
      .order('starts_at')
      .limit(MOST),
  ),
)

/** Undefined while they are not known. */
export const comingMeetings = (): Meeting[] | undefined =>
  meetings.of(app)?.filter((meeting) => endOf(meeting) > Date.now())
