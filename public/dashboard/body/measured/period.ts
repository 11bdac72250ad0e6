/** Lets women mark when their period starts and ends. The coach sees it on the trainee's card. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { toast } from '../../../ui/toast.ts'
import { isCoached } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { app, changeOwnTrainee } from '../../state.ts'

/**
 * Any other gender, or a trainee not loaded yet, gives null. view relies on this check when it
 * reads clientData with `!`.
 */
export const periodCard: AppSection = {
  id: 'period-card',
  view: () => (app.clientData?.gender === 'female' ? view() : null),
}

function view(): TemplateResult {
  const { period_active, period_updated_at } = app.clientData!
  // Empty when no time is stored, so the sentence about an active period then simply lacks its
  // date.
  const since = period_updated_at ? ` מ-${date(period_updated_at)}` : ''
  return html`
    <section id="period-card" class="card">
      <header class="head">
        <h2>🔴 מחזור חודשי</h2>
        <button class="button" @click=${press(togglePeriod)}>${period_active ? '🟤 הסתיים' : '🔴 התחיל'}</button>
      </header>
      <p class="quiet">${
        period_active
          ? `מחזור פעיל${since}${isCoached() ? ' — המאמן רואה את הסטטוס ומתאים' : ''}.`
          : `סמני כשמחזורך מתחיל ומסתיים${isCoached() ? ' — המאמן יראה את הסטטוס ויתאים את התוכנית' : ''}.`
      }</p>
    </section>`
}

async function togglePeriod(): Promise<void> {
  // The new state is the opposite of the one known here; a value never set counts as inactive, so
  // the first press starts a period. The same object goes to the database and into the app, so
  // both hold the same time.
  const change = {
    period_active: !app.clientData?.period_active,
    period_updated_at: new Date().toISOString(),
  }
  const update = sb.from('clients').update(change).eq('email', app.currentEmail)
  // A refused update returns before the app's copy changes, so the card goes on showing the
  // earlier state.
  if (refusal(await update.returning('email'), '') !== null) return toast('שגיאה בעדכון', 'err')
  changeOwnTrainee(change)
  toast(change.period_active ? '🔴 מחזור סומן כפעיל' : '✓ מחזור סומן כהסתיים')
}
