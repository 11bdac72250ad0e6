/** Looks whether this week's check-in was sent, at the start and on each new day. */
import { mondayOf } from '../../../../domain/week.ts'
import { whenLineIsBack, within } from '../../../device/line.ts'
import { changed } from '../../../ui/draw.ts'
import type { Today } from '../../state.ts'
import { forgetDraft, isUnfinished } from './draft.ts'
import { hasCoach, readCheckin, weekOf } from './week.ts'

const PATIENCE = 15

export async function loadCheckin(today: Today): Promise<void> {
  if (!hasCoach()) return
  const week = weekOf(today)
  const answer = await within(PATIENCE, readCheckin(mondayOf(today.date)))
  if (week.sent === 'loading' || week.sent === null) week.sent = answer?.data ?? null // or he has sent it meanwhile
  changed()
  if (!answer || answer.error) whenLineIsBack(() => loadCheckin(today))
  if (!answer?.data) return
  // The page ended while it was being sent: its row is there, and what follows a row may not be.
  if (isUnfinished()) await (await import('./send.ts')).finishLater(answer.data)
  else forgetDraft()
}
