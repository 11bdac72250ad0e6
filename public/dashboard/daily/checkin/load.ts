/** Checks whether this week's check-in was sent, at the start and on each new day. */
import { hasCoach } from '../../coach.ts'
import type { Today } from '../../state.ts'
import { forgetDraft } from './draft.ts'
import { checkin } from './week.ts'

export async function loadCheckin(today: Today): Promise<void> {
  if (!hasCoach()) return
  await checkin.load(today)
  void checkin.whenKnown(today).then((sent) => sent && forgetDraft())
}
