/** On the home screen: his check-in is due. */
import { html, nothing } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { goCommunity } from '../../go.ts'
import type { Place } from '../../place.ts'
import { bring } from '../../soon.ts'
import './reminder.css'
import { checkinIsDue, hasCoach } from './week.ts'

export const checkinReminder: Place = {
  id: 'hl-checkin-due',
  view: (today) =>
    checkinIsDue(today)
      ? html`
        <div id="hl-checkin-due" class="surface">
          <button type="button" class="item" @click=${press(goCheckin)}>
            <span class="emblem accent" aria-hidden="true">⚖️</span>
            <span class="text">
              <b>הגיע הזמן לעדכון השבועי</b>
              <small>שקילה, תמונות ועדכון קצר למאמן — דקה אחת</small>
            </span>
            <span aria-hidden="true">←</span>
          </button>
        </div>`
      : nothing,
}

const SETTLED = 80

/** Also where the reminder's notice leads. */
export async function goCheckin(): Promise<void> {
  if (!hasCoach()) return
  goCommunity()
  // What stands above it as well, or it would push the form away from where he was led.
  await Promise.all([bring('habits-card'), bring('checkin-section')])
  setTimeout(jumpTo, SETTLED, 'checkin-section')
}
