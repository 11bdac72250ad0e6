/** Looks whether this week's check-in was sent, at the start and on each new day. */
import { whenLineIsBack } from '../../../device/line.ts'
import { hasCoach } from '../../app/coaching/coach.ts'
import type { Today } from '../../state.ts'
import { forgetDraft, isUnfinished } from './draft.ts'
import { checkin } from './week.ts'

export async function loadCheckin(today: Today): Promise<void> {
  if (!hasCoach()) return
  await checkin.load(today)
  if (checkin.failure(today)) whenLineIsBack(() => loadCheckin(today))
  const sent = checkin.of(today)
  if (!sent) return
  // The page ended while it was being sent: its row is there, and what follows a row may not be.
  if (isUnfinished()) await (await import('./send.ts')).finishLater(sent)
  else forgetDraft()
}
