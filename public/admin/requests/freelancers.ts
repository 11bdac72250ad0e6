/** People who train without a coach or have applied to. The owner approves them and grants them credits. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { daysBetween } from '../../../domain/calendar.ts'
import { creditsText } from '../../../domain/credits.ts'
import { israelToday } from '../../../domain/israel-day.ts'
import { counted, number } from '../../../domain/numbers.ts'
import { lastDayToAnswer, selfServePlan } from '../../../domain/self-serve.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { settings } from '../../settings.ts'
import { siteLink } from '../../shared/profile/sign-in-help.ts'
import { ask, askNumber } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { firstFew } from '../../ui/first-few.ts'
import { listRow } from '../../ui/list-row.ts'
import { toast } from '../../ui/toast.ts'
import { coachList, wholePage } from '../people.ts'
import { welcome } from '../welcome.ts'
import { type Freelancer, freelancers, isPending } from './waiting.ts'

/**
 * Draws self-serve trainees as cards, with waiting ones on top, and lets the owner approve or
 * renew access, grant tokens and expire old requests. Two fields decide what a card says:
 * `client_type` tells whether the trainee is active, and `freelancer_status` whether a request
 * waits. Both can hold at once, which means a request to renew. Each action calls a database
 * function, stops if that fails, and otherwise reloads `freelancers`, from which the cards are
 * drawn again.
 */
const SHOWN_FIRST = 20

/**
 * Sorts a copy, because `rows` is the list that other code on the page reads too. The sort is
 * stable, so the waiting and the others each keep the order in which they were loaded, newest
 * first.
 */
export const freelancerCards = (): unknown =>
  freelancers.view(wholePage, 'לא נטען', (rows) => {
    if (!rows.length) return nobodyYet
    // Those who are waiting come first.
    const sorted = [...rows].sort((one, other) => Number(isPending(other)) - Number(isPending(one)))
    const { shown, more } = firstFew(rows, sorted, SHOWN_FIRST)
    // The first waiting row, whose approve button gets the accent. If nobody waits it is
    // undefined, and no card matches it.
    const next = sorted.find(isPending)
    return html`
      <ul class="list to-approve">${shown.map((row) => card(row, row === next))}</ul>${more}
      <button class="button bare" @click=${press(expireStaleFreelancers)}>סמן בקשות שפג תוקפן</button>`
  })

const nobodyYet = html`
  <p class="quiet">אין מתאמנים עצמאיים עדיין. <span data-with-link>מי שרוצה להתאמן בלי מאמן מבקש מסלול ב־${siteLink('/join/')}, והבקשה מחכה כאן לאישור שלך.</span></p>`

const isActive = ({ client_type }: Freelancer): boolean => client_type === 'freelancer'

/**
 * Looks at the waiting request before `isActive`, or an active trainee who asks to renew would
 * show as merely active.
 */
function state(row: Freelancer): TemplateResult {
  if (isPending(row)) {
    // Null means there is no start date, so the badge shows no deadline. Otherwise -1 shows the
    // request as expired even though its status is still pending, 0 shows "today", and 3 shows a
    // count of three.
    const left = row.pending_since ? daysBetween(israelToday().ymd, lastDayToAnswer(row.pending_since)) : null
    if (left !== null && left < 0) return html`<span class="tone bad">⌛ פג — הבקשה מתבטלת</span>`
    const waits = isActive(row) ? 'מבקש לחדש' : 'ממתין לאישור'
    return html`<span class="tone warn">⏳ ${waits}${left === null ? nothing : ` · ${left ? counted(left, 'יום עסקים אחד', 'ימי עסקים') : 'היום'}`}</span>`
  }
  if (isActive(row)) return html`<span class="tone good">✅ פעיל</span>`
  return row.freelancer_status === 'expired'
    ? html`<span class="tone bad">⌛ פג</span>`
    : html`<span class="quiet">—</span>`
}

/** Says whose list an approval takes the trainee from. */
function leaving({ coach_email }: Freelancer): string {
  // An empty text means there is nothing to warn about: no coach, or the owner is the coach. A
  // coach who isn't in the loaded list gives an empty text too. Callers test for it to leave the
  // line out.
  if (!coach_email || coach_email === settings.adminEmail) return ''
  const coach = coachList().find(({ email }) => email === coach_email)
  return coach ? `רשום אצל ${nameOf(coach)}. האישור מוריד אותו מהרשימה שם.` : ''
}

function card(row: Freelancer, isNext: boolean): TemplateResult {
  const { email, phone, tokens_balance, waiver_signed_at, waiver_version, freelancer_plan } = row
  const { label } = selfServePlan(freelancer_plan)
  const waiver = waiver_signed_at ? html`✓ תקנון <bdi dir="ltr">${waiver_version}</bdi>` : '⚠️ ללא תקנון'
  return listRow({
    title: html`<bdi>${nameOf(row)}</bdi>`,
    note: html`
      <bdi dir="ltr">${email}</bdi>${phone ? html` · <bdi dir="ltr">${phone}</bdi>` : nothing}<br>
      🎫 ${label} · 🎟️ ${creditsText(tokens_balance ?? 0)} · ${waiver}${isPending(row) && leaving(row) ? html`<br>${leaving(row)}` : nothing}`,
    more: state(row),
    actions: html`
      <button class="button" @click=${press(() => grantFreelancerTokens(row))}>🎟️ טען טוקנים</button>
      <button class=${`button ${isNext ? 'main' : ''}`} @click=${press(() => approveFreelancer(row))}>
        ${isActive(row) ? `↻ חדש ${label}` : '✓ אשר והפעל'}
      </button>`,
  })
}

/**
 * Serves both a first approval and a renewal. Which one is decided from the row as it was drawn,
 * and `p_renew` tells the database, which may find that the state has changed since.
 */
async function approveFreelancer(row: Freelancer): Promise<void> {
  const { email, freelancer_plan } = row
  const plan = selfServePlan(freelancer_plan)
  const renews = isActive(row)
  // When `leaving` returns an empty text, `&&` passes that on, so the question ends after the
  // tokens without a blank bullet.
  const question = `${renews ? 'לחדש ל-' : 'לאשר גישה ל-'}${email}?\n\n· מסלול ${plan.label}\n· ${plan.tokens} טוקנים מתווספים ליתרה הקיימת${leaving(row) && `\n· ${leaving(row)}`}`
  if (!(await ask(question, { yes: renews ? 'חדש' : 'אשר' }))) return
  const approval = sb.rpc('approve_freelancer', { p_client: email, p_renew: renews, p_plan: plan.key })
  const answer = await once(approval, { again: 'החידוש כבר אושר לפני כמה דקות, ולא אושר שוב.' })
  if (!succeeded(answer, undefined, 'נכשל')) return
  // A successful answer without data means nothing was approved because the state had changed. The
  // list is reloaded in that case as well.
  if (answer.data) {
    toast(`הופעל · ${creditsText((answer.data as { balance: number }).balance)}`)
    // Goes to new trainees and to those who had asked to renew, but not to an active one whom the
    // owner renews unasked. It isn't awaited, so the list doesn't wait for it.
    if (!renews || isPending(row)) void welcome('self-serve', row)
  } else toast('המצב השתנה בינתיים — הרשימה עודכנה', 'info')
  await freelancers.load(wholePage)
}

/** Amounts that were typed for a trainee but not granted yet. The next press starts with them. */
const typedFor = new Map<string, number>()

/**
 * The amount is remembered before the request is sent and forgotten once it succeeds. If 300
 * fails, the next press offers 300; after a success it offers 500 again. Cancelling the question
 * changes nothing. The amounts live in memory, so reloading the page loses them.
 */
async function grantFreelancerTokens({ email }: Freelancer): Promise<void> {
  const value = typedFor.get(email) ?? 500
  const amount = await askNumber(`כמה טוקנים להוסיף ל-${email}?`, { value, whole: true, min: 1 })
  if (amount === null) return
  typedFor.set(email, amount)
  const grant = sb.rpc('grant_client_tokens', { p_client: email, p_tokens: amount })
  const answer = await once(grant)
  if (!succeeded(answer, undefined, 'נכשל')) return
  typedFor.delete(email)
  toast(`נטענו ${number(amount)} · יתרה ${number(answer.data!)}`)
  await freelancers.load(wholePage)
}

/**
 * The database decides which requests are too old, as nothing is passed to it. A count of zero or
 * null is reported as none, and the list is reloaded anyway.
 */
async function expireStaleFreelancers(): Promise<void> {
  const answer = await sb.rpc('expire_freelancer_requests')
  if (!succeeded(answer, undefined, 'נכשל')) return
  const count = answer.data
  toast(count ? counted(count, 'בקשה אחת סומנה כפגה', 'בקשות סומנו כפגות') : 'אין בקשות שפג תוקפן')
  await freelancers.load(wholePage)
}
