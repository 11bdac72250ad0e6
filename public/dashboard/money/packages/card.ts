/** The package that the trainee bought from the coach: what is paid, the meetings left, and when it ends. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { packageEndOf } from '../../../../domain/coaching-period.ts'
import { number } from '../../../../domain/numbers.ts'
import { meetingsLeft, owed, packageStatus, paidFor } from '../../../../domain/packages.ts'
import { date } from '../../../ui/dates.ts'
import { bar } from '../../../ui/progress.ts'
import { coachingIsFrozen } from '../../app/coaching/period.ts'
import { headCell } from '../../head-cell.ts'
import type { AppSection } from '../../parts.ts'
import { clientPackages } from '../../read.ts'
import { app } from '../../state.ts'

export const packageCard: AppSection = { id: 'pkg-card', view }

const cell = { id: 'pkg-card', icon: '📦', title: 'חבילת ליווי' }

/**
 * Uses the first package in the list that belongs to the present coach; packages from other
 * coaches are passed over.
 */
function view(): TemplateResult | typeof nothing | null {
  // As on the coach's card. What is still open with an earlier coach stands in the trainee's account.
  const bought = clientPackages
    .of(app)
    ?.find(({ coach_email }) => coach_email === app.clientData?.coach_email)
  // Without a package there is no cell, neither while loading nor when none was bought. Only a
  // failed load shows one, with the error in its details.
  if (!bought) {
    if (!clientPackages.failure(app)) return null
    const failed = () => clientPackages.view(app, 'החבילה לא נטענה', () => nothing)
    return headCell({ ...cell, value: 'לא נטען', details: failed })
  }
  // Anything left to pay turns the amount red; exactly zero turns it green.
  const left = owed(bought)
  const paid = paidFor(bought)
  // May be missing; the details then show a dash instead of a date.
  const end = packageEndOf(bought, app.clientData!)
  // The bar's maximum is at least 1, so a package with no price or a price of 0 doesn't give it an
  // empty scale. With 300 paid of 1200, the bar gets 300 and 1200. The row of meetings appears
  // only if the package has a number of them.
  return headCell({
    ...cell,
    value: packageStatus(bought.status, coachingIsFrozen(), '⚪ לא ידוע').label,
    details: () => html`
      <p class="row">
        <span class="grow"><small class="quiet">שולם ₪</small> <b class="num">${number(paid)}</b></span>
        <span><small class="quiet">נותר לתשלום ₪</small> <b class=${`num tone ${left ? 'bad' : 'good'}`}>${number(left)}</b></span>
      </p>
      ${bar({ label: 'שולם', value: paid, max: Math.max(bought.amount_total ?? 0, 1), tone: 'good' })}
      <dl class="facts">
        ${bought.sessions_total ? html`<dt>פגישות נותרות</dt><dd>${number(meetingsLeft(bought))}</dd>` : nothing}
        <dt>תאריך סיום</dt><dd>${end ? date(end) : '—'}</dd>
      </dl>`,
  })
}
