/** Lists trainees who need attention: alarms first, then unread messages, ending packages or coaching, unpaid packages, large debts. */
import { html, nothing } from 'lit-html'
import { currentDay, daysBetween, isFrozen } from '../../../../domain/calendar.ts'
import { daysToEnd, hasAutoRenewal, hasPeriod, packageEndOf } from '../../../../domain/coaching-period.ts'
import { LARGE_DEBT, OPEN_MONTHS } from '../../../../domain/debts.ts'
import { type Notice, wordsOf } from '../../../shared/bell/notice.ts'
import { date } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { Section } from '../../../ui/sections.ts'
import { accounts, largestFirst } from '../../accounts.ts'
import { alarmsOn, handledButton, notices } from '../../notices.ts'
import { selectClient, selectSection } from '../../select-client.ts'
import { type Package, panel, traineeOf } from '../../state.ts'
import { unreadOf, unreadSince, unreadText } from '../../unread.ts'

/** A line of the list. One trainee can have several. */
interface Attention {
  email: string
  tone: string
  line: string
  /** The lines of one kind are sorted by it. */
  day?: string | null
}

const SHOWN_FIRST = 10

export const attentionSection: Section<object> = {
  id: 'attention',
  view(lobby) {
    const alarms = alarmsOn(lobby)
    const waiting = alarms.filter(({ is_open }) => is_open).length
    // The first lines of each kind are shown first, as many of one as of another, but all of them keep their order.
    const lines = needAttention().flatMap((kind) => kind.map((line, place) => ({ ...line, place })))
    if (!lines.length && !alarms.length) return nothing
    const inTurn = lines.toSorted((a, b) => a.place - b.place)
    const { shown, more } = firstFew(attentionSection, inTurn, SHOWN_FIRST)
    const chosen = new Set(shown)
    return html`
      <section id="attention" aria-label="דורשים תשומת לב">
        <h2><a href="#attention-list">⚠️ דורשים תשומת לב <span class="row">${
          waiting
            ? html`
              <span class="chip bad">🚨
                <span class="only-desk">${waiting === 1 ? 'דחוף' : `${waiting} דחופים`}</span>
                <span class="only-phone">${waiting}</span>
              </span>`
            : nothing
        }<span class="num">${waiting + lines.length}</span></span></a></h2>
        <ul class="list" id="attention-list">
          ${alarms.map((alarm) => alarmRow(alarm, lobby))}
          ${lines.filter((line) => chosen.has(line)).map(row)}
          ${more === nothing ? nothing : html`<li>${more}</li>`}
        </ul>
      </section>`
  },
  load: () => Promise.all([accounts.answer(panel), notices.answer(panel)]),
  waitsForData: true,
}

const alarmRow = (alarm: Notice, lobby: object) => {
  const { title, lines, asks } = wordsOf(alarm)
  const email = alarm.client_email ?? ''
  const words = html`
    <span class="text"><b class=${asks ? `tone ${asks}` : ''}>${title}</b><small class="lines">${lines}</small></span>`
  return html`
    <li class="alarm">
      ${
        traineeOf(email)
          ? html`<button class="item" @click=${() => selectSection(email, 'chat')}>${words}</button>`
          : html`<div class="item">${words}</div>`
      }
      ${handledButton(alarm, lobby)}
    </li>`
}

const row = ({ email, tone, line }: Attention) => html`
  <li><button class="item" @click=${() => selectClient(email)}>
    <span class=${`dot ${tone}`}></span>
    <b class="grow row"><bdi class="clip">${traineeOf(email)?.name || email}</bdi></b>
    <span class="quiet">${line}</span>
  </button></li>`

/** Returns the lines by their kind, each with the earliest day first. */
function needAttention(): Attention[][] {
  const known = accounts.of(panel)
  if (!known) return []
  const packages = [...known.clientPackageMap.values()].filter(
    ({ client_email }) => isStillWithCoach(client_email) && hasPeriod(traineeOf(client_email)!),
  )
  const withStatus = (status: string, tone: string, line: (found: Package, end: string) => string) =>
    packages
      .filter((found) => found.status === status)
      .map((found) => {
        const day = packageEndOf(found, traineeOf(found.client_email)!)
        return { email: found.client_email, tone, line: line(found, day ? date(day) : '—'), day }
      })
  const unpaid = ({ client_email }: Package) => {
    const debt = known.clientDebtMap.get(client_email) ?? 0
    const openMonths = known.openMonthsMap.get(client_email) ?? 0
    if (debt > 0) return debt > LARGE_DEBT ? '' : `חייב ${inShekels(debt)}` // large debts have their own lines
    return openMonths ? `${OPEN_MONTHS} — ${inShekels(openMonths)}` : ''
  }
  const kinds: Attention[][] = [
    panel.clients
      .filter(({ email }) => unreadOf(email))
      .map(({ email }) => ({
        email,
        tone: 'accent',
        line: unreadText(unreadOf(email)),
        day: unreadSince(email),
      })),
    withStatus('expiring', 'warn', (_, end) => `מסיים ב-${end}`),
    withStatus('pending', 'accent', unpaid).filter(({ line }) => line),
    withStatus('expired', 'bad', (_, end) => `פג תוקף — ${end}`),
    largestFirst(panel.clients.map(({ email }) => [email, known.clientDebtMap.get(email) ?? 0]))
      .filter(([email, balance]) => balance > LARGE_DEBT && isStillWithCoach(email))
      .map(([email, balance]) => ({ email, tone: 'bad', line: `חוב פתוח — ${inShekels(balance)}` })),
    ...coachings(packages),
  ]
  return kinds.map((lines) => lines.toSorted((a, b) => (a.day ?? '').localeCompare(b.day ?? '')))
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

/** Returns trainees whose coaching ends soon or has ended, except those who are listed for an ending package. */
function coachings(packages: readonly Package[]): Attention[][] {
  const listed = new Set(
    packages
      .filter(({ status }) => status === 'expiring' || status === 'expired')
      .map(({ client_email }) => client_email),
  )
  const due = panel.clients.filter((trainee) => {
    const { email, coaching_end, frozen_until, client_type, isSharedBySenior, is_asked } = trainee
    // A period that was over when the trainee was added isn't renewed at night, however long ago it ended.
    const isStopped = trainee.was_over && hasAutoRenewal(trainee)
    // A "freelancer" is a trainee on the self-serve track, without a coach.
    const isDueToRenew =
      !isSharedBySenior && client_type !== 'freelancer' && (isStopped || !hasAutoRenewal(trainee))
    return (
      (daysToEnd(trainee) ?? SOON + 1) <= SOON &&
      isDueToRenew &&
      !is_asked &&
      !isFrozen(frozen_until) &&
      !listed.has(email) &&
      (isStopped || isRecent(coaching_end))
    )
  })
  const lines = (hasEnded: boolean, tone: string, words: string) =>
    due
      .filter((trainee) => daysToEnd(trainee)! < 0 === hasEnded)
      .map(({ email, coaching_end: day }) => ({ email, tone, line: `${words}${date(day)}`, day }))
  return [lines(false, 'warn', 'הליווי מסתיים ב-'), lines(true, 'bad', 'הליווי הסתיים — ')]
}
