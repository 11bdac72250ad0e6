/** Checks whether this week's check-in was sent, at the start and on each new day. */
import { hasCoach } from '../../coach.ts'
import type { Today } from '../../state.ts'
import { forgetDraft, isUnfinished } from './draft.ts'
import { type Checkin, checkin } from './week.ts'

export async function loadCheckin(today: Today): Promise<void> {
  if (!hasCoach()) return
  await checkin.load(today)
  void checkin.whenKnown(today).then((sent) => completeOrForget(today, sent))
}

async function completeOrForget(today: Today, sent: Checkin | null | undefined): Promise<void> {
  if (!sent) return
  // The page closed during sending: the row is stored, but the steps after it may be missing.
  if (isUnfinished()) await (await import('./send.ts')).finishLater(today, sent)
  else forgetDraft()
}
