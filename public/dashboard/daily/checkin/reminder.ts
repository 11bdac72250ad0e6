/** Tells the trainee on the home screen that the weekly check-in is due. */
import { html } from 'lit-html'
import { jumpTo } from '../../../ui/fold.ts'
import { coachOrOwner, hasCoach } from '../../coach.ts'
import { goWeeklyUpdate } from '../../go.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { loadSection } from '../../soon.ts'
import { checkinIsDue } from './week.ts'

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
