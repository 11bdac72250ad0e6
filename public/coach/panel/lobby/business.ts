/** The lobby's summary of the business: packages, this month's income, and open debts. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { hasPeriod } from '../../../../domain/coaching-period.ts'
import { OPEN_MONTHS } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { shortDay } from '../../../ui/dates.ts'
import { onIcon } from '../../../ui/icons.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { Section } from '../../../ui/sections.ts'
import { accounts, largestFirst, totalOf } from '../../accounts.ts'
import { factsFailed, reloadFacts } from '../../list/trainees/health.ts'
import { panel } from '../../state.ts'

/**
 * This month's sales, including income that the coach entered by hand. It belongs to the panel, not to one opening of
 * the lobby, so the last known value stays visible until it reloads.
 */
export const soldThisMonth = reading(({ coachEmail }: typeof panel) => {
  // Midnight on the first is built in the browser's own time zone and then written as UTC: at
  // UTC+3, the start of 1 May becomes 30 April 21:00Z. The date is taken inside the callback, so a
  // run in a new month asks for that month.
  const now = new Date()
  return sb
    .from('coach_sales')
    .select('plan_price')
    .eq('coach_email', coachEmail)
    .gte('closed_at', new Date(now.getFullYear(), now.getMonth(), 1).toISOString())
})

/** Returns this month's income so far, in shekels. Undefined until it is known. */
export const revenueNow = (): number | undefined =>
  soldThisMonth.of(panel)?.reduce((sum, { plan_price }) => sum + (plan_price ?? 0), 0)

/**
 * Loads only the sales. The accounts that `view` also needs are read from the panel's shared
 * state, so either part may arrive first.
 */
export const businessSection: Section<object> = {
  id: 'business',
  view,
  load: () => soldThisMonth.load(panel),
  follows: true,
}

function view(): TemplateResult {
  const revenue = revenueNow()
  const account = accounts.of(panel)
  // One status for each trainee who has a period and an entry in the map. The empty array drops
  // the others: statuses of active, none and expired leave two items. Before the accounts arrive,
  // the list is empty.
  const statuses = panel.clients
    .filter(hasPeriod)
    .flatMap(({ email }) => account?.clientPackageMap.get(email)?.status ?? [])
  // Shows a dash until the accounts are there, because the counts and sums are already 0 by then
  // and would read as real results. `known(3)` shows 3; a second argument replaces the number with
  // formatted text.
  const known = (value: number, shown: unknown = value) => (account ? shown : '—')
  const packages = (label: string, status: string, tone = '') => {
    const count = statuses.filter((other) => other === status).length
    // A count of 0 is muted whatever its tone, so that the warning colours appear only when
    // somebody is in that state.
    return figure(label, known(count), count ? tone : 'zero')
  }
  // One entry per trainee, so its length counts the debtors and its total is the sum owed.
  const debts = largestFirst(account?.clientDebtMap)
  const openMonths = totalOf(largestFirst(account?.openMonthsMap))
  // A failure adds a line below the figures and doesn't replace them, so values that are already
  // known stay readable.
  const hasFailed = factsFailed() || soldThisMonth.failure(panel)
  // The text about having no packages needs loaded accounts, or it would appear while they load.
  // Likewise, only an income of exactly 0 is muted, while an unknown one shows a dash. The date
  // under the income is the first of the month: 2025-03-17 is cut to 2025-03 and gets -01.
  return html`
    <section id="business" aria-label="מצב העסק">
      <p class="of quiet">📦 מתאמנים לפי חבילה</p>
      <div class="counts">
        ${
          account && !statuses.length
            ? html`<small>עוד אין חבילות מנוי.${panel.canEdit ? ' חבילת מנוי מוסיפים בכרטיס המתאמן.' : nothing}</small>`
            : [
                packages('פעילים', 'active'),
                packages('מסיימים בקרוב', 'expiring', 'warn'),
                packages('פג תוקף', 'expired', 'bad'),
                packages('ממתינים לתשלום', 'pending', 'accent'),
              ]
        }
      </div>
      <button class=${`counts income ${revenue === 0 ? 'zero' : ''}`} @click=${press(openIncome)}>
        <b class="num">${revenue === undefined ? '—' : inShekels(revenue)}</b><small>הכנסה החודש<br>מכירות והכנסות מאז ${shortDay(`${currentDay().slice(0, 7)}-01`)}</small>${onIcon}
      </button>
      <button class="counts owed" ?disabled=${!account} @click=${press(openDebts)}>
        <span class="name">💰 מצב כספי כללי</span>
        ${figure('חוב פתוח כולל', known(debts.length, inShekels(totalOf(debts))))}
        ${figure('מתאמנים עם חוב', known(debts.length))}
        ${figure(OPEN_MONTHS, known(openMonths, inShekels(openMonths)), 'zero')}${onIcon}
      </button>
      <button class="opener" @click=${press(openAccounting)}>📒 ניהול חשבונות — מאזן רווח והפסד ${onIcon}</button>
      <button class="opener" @click=${press(openLifetimeValue)}>📊 דוח LTV + שימור לקוחות (קוהורט) ${onIcon}</button>
      <button class="opener" @click=${press(openCommunity)}>🌐 קהילת המתאמנים שלי — פרסם ונהל ${onIcon}</button>
      ${
        hasFailed
          ? html`<p class="row missing" role="alert">
              <span class="grow">⚠️ חלק מהנתונים לא נטענו</span>
              <button class="button small" @click=${press(readAgain)}>נסה שוב</button>
            </p>`
          : nothing
      }
    </section>`
}

/**
 * Each window's module is imported on the press, so drawing the lobby doesn't wait for it.
 */
const openCommunity = async () => (await import('../../talk/community/community.ts')).openCoachCommunity()
/** Opens the sales behind the month's income. */
const openIncome = async () => (await import('../../money/sale-plans/window.ts')).openPlans('stats')
const openDebts = async () => (await import('../../money/business/rows.ts')).openDebts('חוב פתוח כולל')
const openAccounting = async () => (await import('../../money/accounting/accounting.ts')).openAccounting()
const openLifetimeValue = async () =>
  (await import('../../money/business/lifetime-value.ts')).openLifetimeValue()

const figure = (label: string, value: unknown, tone = '') => html`
  <span class=${tone}><b class="num">${value}</b><small>${label}</small></span>`

/**
 * Sales are requested again only if they failed; otherwise `Promise.all` simply passes the falsy
 * value through. The facts are reloaded either way.
 */
const readAgain = () =>
  Promise.all([reloadFacts(), soldThisMonth.failure(panel) && soldThisMonth.load(panel)])
