/** Checks whether this week's check-in was sent: at the start, on each new day, and when the trainee returns. */
import { hasCoach } from '../../coach.ts'
import type { Today } from '../../state.ts'
import { forgetDraft } from './draft.ts'
import { checkin } from './week.ts'
import { unsentWords } from './words.ts'

export async function loadCheckin(today: Today): Promise<void> {
  if (!hasCoach()) return
  await checkin.load(today)
  void checkin.whenKnown(today).then((sent) => sent && !unsentWords(today, sent) && forgetDraft(today))
}
