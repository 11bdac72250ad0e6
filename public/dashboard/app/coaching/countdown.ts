/** Shows at the top of every tab how much of the coaching is left. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { date } from '../../../ui/dates.ts'
import { ring } from '../../../ui/progress.ts'
import { coachFrozenReason, isSelfServe } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { app } from '../../state.ts'
import {
  awaitsPeriod,
  coachingIsFrozen,
  daysInAll,
  daysLeft,
  isLastWeek,
  isRenewing,
  mayRenew,
  periodWords,
} from './period.ts'
import { renewalNote, renewLink } from './renew-card.ts'
import './countdown.css'
import { hasPeriod } from '../../../../domain/coaching-period.ts'

/**
 * The `id` is the one that both sections drawn by `view` carry.
 */
export const countdown: AppSection = { id: 'timer-card', view }

/**
 * Draws nothing without a period, with nobody to renew with, or while the dates are still those of
 * a past period. The check for a period comes first because the count reads `coaching_end`.
 */
function view(): TemplateResult | null {
  const trainee = app.clientData
  if (!trainee || !hasPeriod(trainee) || !mayRenew() || awaitsPeriod()) return null
  const words = periodWords()
  // A freeze replaces the count. The coach's missing approval has no end date, so it is asked
  // first; otherwise only `frozen_until` can be the cause, and `!` relies on that.
  if (coachingIsFrozen()) {
    const until = coachFrozenReason() ? 'להודעה חדשה' : date(trainee.frozen_until!)
    return html`<section id="timer-card" class="row"><p class="grow tone cold"><b>❄️ ${words.the} מוקפא עד ${until}</b></p></section>`
  }
  // After the end the count is negative, and 0 stands for over: -5 becomes 0 with the tone `over`,
  // 7 gives `bad`, 8 gives `calm`.
  const days = Math.max(0, daysLeft(trainee))
  const tone = days ? (isLastWeek(days) ? 'bad' : 'calm') : 'over'
  return html`
    <section id="timer-card" class="row wrap">
      ${ring({ label: days === 1 ? 'נותר יום אחד' : `${days} ימים נותרו`, value: days, max: daysInAll(trainee), tone }, days, 44)}
      <p class="grow">
        <b>${days === 1 ? `יום אחד נותר ${words.forThe}` : days ? `ימים נותרו ${words.forThe}` : isRenewing() ? renewalNote() : `${words.the} הסתיים`}</b><br>
        <small class="quiet">מ-${date(trainee.coaching_start)} עד ${date(trainee.coaching_end)}</small>
      </p>
      <span class="chip">${trainee.plan_type || (isSelfServe() ? 'מסלול עצמאי' : 'ליווי אישי')}</span>
      ${days || isRenewing() ? nothing : renewLink(`🔄 ${words.renew}`, 'button small')}
    </section>`
}
