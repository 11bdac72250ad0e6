/** Loads whether this week's check-in was sent, and tells the trainee on the home screen when it is due. */
import { html } from 'lit-html'
import { jumpTo } from '../../../ui/fold.ts'
import { coachOrOwner, hasCoach } from '../../coach.ts'
import { goWeeklyUpdate } from '../../go.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { loadSection } from '../../soon.ts'
import type { Today } from '../../state.ts'
import { forgetDraft } from './draft.ts'
import { checkin, checkinIsDue } from './week.ts'
import { unsentWords } from './words.ts'

export async function loadCheckin(today: Today): Promise<void> {
  if (!hasCoach()) return
  await checkin.load(today)
  void checkin.whenKnown(today).then((sent) => sent && !unsentWords(today, sent) && forgetDraft(today))
}

export const checkinReminder: AppSection = {
  id: 'hl-checkin-due',
  view: (today) =>
    checkinIsDue(today)
      ? homeLine({
          id: 'hl-checkin-due',
          icon: '📋',
          note: html`<b>הגיע הזמן לעדכון השבועי</b><small>שקילה, תמונות ועדכון קצר ${coachOrOwner().to} — דקה אחת</small>`,
          on: true,
          go: goCheckin,
        })
      : null,
}

/** How long the tab takes to render its sections, in ms. */
const SETTLED = 80

/** Opens the check-in form. The reminder's notification leads here too. */
export async function goCheckin(): Promise<void> {
  if (!hasCoach()) return
  goWeeklyUpdate()
  await loadSection('checkin-section')
  setTimeout(jumpTo, SETTLED, 'checkin-section')
}
