/** The trainee's coming meetings with his coach. */
import { reading } from '../../../rows/reading.ts'
import { endOf, type Meeting } from '../../../shared/meetings/meeting.ts'
import { ownMeetings } from '../../first.ts'
import { app, asHim } from '../../state.ts'

/** One record for the whole app: they go on over midnight. */
export const meetings = reading((_app: typeof app) => asHim(ownMeetings))

/** Undefined while they are not known. */
export const comingMeetings = (): Meeting[] | undefined =>
  meetings.of(app)?.filter((meeting) => endOf(meeting) > Date.now())
