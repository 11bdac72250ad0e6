/** Checks whether this week's check-in was sent: at the start, on each new day, and when the trainee returns. */
import { hasCoach } from '../../coach.ts'
import type { Today } from '../../state.ts'
import { draftOf, forgetDraft } from './draft.ts'
import { checkin } from './week.ts'

export async function loadCheckin(today: Today): Promise<void> {
  if (!hasCoach()) return
  await checkin.load(today)
  void checkin.whenKnown(today).then((sent) => sent && forgetDraft())
}

/** Another device may have sent it. A form that is being filled in stays: its words would be lost. */
export const reloadCheckin = (today: Today): unknown => draftOf(today).week || loadCheckin(today)
