/** Lists trainees who need attention: ending packages and coaching periods, pending payments, large debts. */
import { html, nothing } from 'lit-html'
import { currentDay, daysBetween, isFrozen } from '../../../../domain/calendar.ts'
import { daysToEnd, hasAutoRenewal, hasPeriod, packageEndOf } from '../../../../domain/coaching-period.ts'
import { LARGE_DEBT, OPEN_MONTHS } from '../../../../domain/debts.ts'
import { date } from '../../../ui/dates.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { Section } from '../../../ui/sections.ts'
import { accounts } from '../../accounts.ts'
import { selectClient } from '../../select-client.ts'
import { type Package, panel, traineeOf } from '../../state.ts'

/** A line of the list. One trainee can have several. */
interface Attention {
  email: string
  tone: string
  line: string
}

export const attentionSection: Section<object> = {
  id: 'attention',
  view() {
    const lines = needAttention()
    if (!lines.length) return nothing
    return html`
      <section id="attention" aria-label="דורשים תשומת לב">
        <h2><a href="#attention-list">⚠️ דורשים תשומת לב <span class="num">${lines.length}</span></a></h2>
        <ul class="list" id="attention-list">${lines.map(row)}</ul>
      </section>`
  },
  load: () => accounts.answer(panel),
  waitsForData: true,
}

const row = ({ email, tone, line }: Attention) => html`
  <li><button class="item" @click=${() => selectClient(email)}>
    <span class=${`dot ${tone}`}></span>
    <b class="grow clip">${traineeOf(email)?.name || email}</b>
    <span class="quiet">${line}</span>
  </button></li>`

function needAttention(): Attention[] {
  const known = accounts.of(panel)
  if (!known) return []
  const packages = [...known.clientPackageMap.values()].filter(
    ({ client_email }) => isStillWithCoach(client_email) && hasPeriod(traineeOf(client_email)!),
  )
  const withStatus = (status: string, tone: string, line: (found: Package) => string) =>
    packages
      .filter((found) => found.status === status)
      .map((found) => ({ email: found.client_email, tone, line: line(found) }))
  const unpaid = ({ client_email }: Package) => {
    const debt = known.clientDebtMap.get(client_email) ?? 0
    const openMonths = known.openMonthsMap.get(client_email) ?? 0
    if (debt > 0) return debt > LARGE_DEBT ? '' : `חייב ${inShekels(debt)}` // large debts have their own lines
    return openMonths ? `${OPEN_MONTHS} — ${inShekels(openMonths)}` : ''
  }
  return [
    ...withStatus('expiring', 'warn', (found) => `מסיים ב-${endOf(found)}`),
    ...withStatus('pending', 'accent', unpaid).filter(({ line }) => line),
    ...withStatus('expired', 'bad', (found) => `פג תוקף — ${endOf(found)}`),
    ...[...known.clientDebtMap]
      .filter(([email, balance]) => balance > LARGE_DEBT && isStillWithCoach(email))
      .map(([email, balance]) => ({ email, tone: 'bad', line: `חוב פתוח — ${inShekels(balance)}` })),
    ...coachings(packages),
  ]
}

/** After two months, somebody who left has left. */
const RECENT = 60

const isRecent = (end: string | null): boolean => !end || daysBetween(end, currentDay()) <= RECENT

/** False for somebody who isn't the coach's trainee any more, or whose coaching ended long ago. */
function isStillWithCoach(email: string): boolean {
  const trainee = traineeOf(email)
  return !!trainee && (!hasPeriod(trainee) || isRecent(trainee.coaching_end))
}

/** How early the end of a coaching period is announced, in days. */
const SOON = 7

/**
 * Returns trainees whose coaching period ends soon or has ended, and doesn't renew by itself. Trainees already listed
 * for an ending package are left out.
 */
function coachings(packages: readonly Package[]): Attention[] {
  const listed = new Set(
    packages
      .filter(({ status }) => status === 'expiring' || status === 'expired')
      .map(({ client_email }) => client_email),
  )
  return panel.clients.flatMap((trainee) => {
    const { email, coaching_end, frozen_until, client_type, isSharedBySenior } = trainee
    const left = daysToEnd(trainee)
    // A "freelancer" is a trainee on the self-serve track, without a coach.
    const isDueToRenew = !isSharedBySenior && client_type !== 'freelancer' && !hasAutoRenewal(trainee)
    if (
      trainee.is_asked ||
      left === null ||
      left > SOON ||
      !isDueToRenew ||
      isFrozen(frozen_until) ||
      listed.has(email) ||
      !isRecent(coaching_end)
    )
      return []
    return left < 0
      ? [{ email, tone: 'bad', line: `הליווי הסתיים — ${date(coaching_end)}` }]
      : [{ email, tone: 'warn', line: `הליווי מסתיים ב-${date(coaching_end)}` }]
  })
}

function endOf(found: Package): string {
  const end = packageEndOf(found, traineeOf(found.client_email)!)
  return end ? date(end) : '—'
}
