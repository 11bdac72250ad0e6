/** Loads the trainee's next meetings with the coach. */
import { reading } from '../../../rows/reading.ts'
import { endOf, type Meeting } from '../../../shared/meetings/meeting.ts'
import { ownMeetings } from '../../first.ts'
import { app, asTrainee } from '../../state.ts'

/** Kept for the whole app, not per day, because meetings may continue past midnight. */
export const meetings = reading((_app: typeof app) => asTrainee(ownMeetings))

/** The meetings that aren't over. Undefined until they have loaded. */
export const comingMeetings = (): Meeting[] | undefined =>
  meetings.of(app)?.filter((meeting) => endOf(meeting) > Date.now())
