/** Shows the coach's renewal offers. Choosing one sends the coach a request, and opens a chat about it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import {
  AUDIENCES,
  audienceOf,
  offersFor,
  periodLabel,
  type SalePlan,
} from '../../../../domain/sale-plans.ts'
import { selfServePlan } from '../../../../domain/self-serve.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once, storedBefore } from '../../../rows/once.ts'
import { settings } from '../../../settings.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { contentIsLocked, hasAskedForTrack, isOnOwn, showsTrack } from '../../app/coaching/period.ts'
import { coachRow, isSelfServe } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { app, changeOwnTrainee, ownName } from '../../state.ts'
import { showsRenewal } from './renewal.ts'
import { tracks } from './tracks.ts'
import './renewal.css'

/** The requested offers, identified by period, length and price. Their other details may change. */
const sent = new Set<string>()
/**
 * The end of the coaching opens each key, so requests made before a renewal stop counting once
 * that date changes. The space closes the date, so `startsWith` compares all of it.
 */
const period = (): string => `${app.clientData?.coaching_end} `
/**
 * An offer of 3 months for 450 gives the end date followed by `3 450`. The same offer at 400 is
 * another key and can be requested separately.
 */
const keyOf = (months: number | null, price: number | null): string => `${period()}${months} ${price}`
/**
 * True after a request for any offer in the present period, while `offer` looks up its own key
 * only.
 */
const hasAsked = (): boolean => [...sent].some((key) => key.startsWith(period()))

export const renewalSection: AppSection = {
  id: 'renewal-section',
  view() {
    if (!showsRenewal()) return null
    // Here `ownTrack` replaces the coach's offers and takes over the id `renewal-section`, so
    // `showRenewal` finds its target either way.
    if (isSelfServe() || isOnOwn()) return ownTrack()
    return html`
      <section id="renewal-section" class="card stack">
        <h2>🔄 חידוש מנוי</h2>
        <p class="quiet">${contentIsLocked() ? 'תקופת הליווי הסתיימה — ' : nothing}בחר מסלול להמשך:</p>
        ${coachRow.view(app, 'המסלולים לא נטענו', (row) => offers(offersFor(row?.plans, app.clientData?.gender), row?.phone))}
        ${hasAsked() ? html`<p class="tone good" role="status">✓ הבקשה נשלחה! המאמן יצור איתך קשר בקרוב.</p>` : nothing}
      </section>
      ${showsTrack() ? ownTrack(true) : nothing}`
  },
}

/**
 * For self-serve trainees, and those who want to be one. The platform's owner answers their request. Below a coach's offers, it
 * must not look like one of them: the approval ends the coaching (`leaves`).
 */
function ownTrack(leaves = false): TemplateResult {
  // The trainee's row must have loaded before this runs, as the assertion checks nothing at
  // runtime.
  const trainee = app.clientData!
  // When both sections are on the page, this one needs an id of its own. `leaves` also takes the
  // accent colour from the button in `tracks`.
  return html`
    <section id=${leaves ? 'own-track' : 'renewal-section'} class="card stack">
      <h2>${isSelfServe() ? '🔄 חידוש המסלול' : '⚡ המסלול העצמאי'}</h2>
      ${isSelfServe() ? nothing : html`<p class="quiet">תוכנית אימונים ותפריט שנבנים לפי הפרטים שלך, בלי מאמן.${leaves ? ' אחרי האישור המאמן שלך כבר לא ילווה אותך.' : nothing}</p>`}
      ${
        hasAskedForTrack()
          ? html`<p role="status">⏳ ביקשת מסלול של ${selfServePlan(trainee.freelancer_plan).label}. הבקשה ממתינה לאישור.</p>`
          : tracks(trainee, changeOwnTrainee, !leaves)
      }
    </section>`
}

const offers = (plans: readonly SalePlan[], phone: string | null | undefined): unknown =>
  plans.length
    ? html`<ul class="grid renewal-offers">${plans.map((plan) => offer(plan, phone))}</ul>`
    : html`<p>המאמן עדיין לא הגדיר מסלולים — צור קשר ישירות.</p>`

function offer(plan: SalePlan, phone: string | null | undefined): TemplateResult {
  const { price, months, desc, featured, gender } = plan
  // Only this offer's button is disabled. After one request the trainee can still choose another
  // offer.
  const isSent = sent.has(keyOf(months, price))
  // The audience chip appears only while the trainee's own audience is unknown, to tell the offers
  // apart. Each `gender` other than `all` must have an entry in `AUDIENCES`, or the lookup throws.
  // A featured offer loses its accent once anything was requested in this period.
  return html`
    <li class=${`card ${featured ? 'featured' : ''}`}>
      ${featured ? html`<span class="chip accent">הכי פופולרי</span>` : nothing}
      ${
        gender === 'all' || audienceOf(app.clientData?.gender)
          ? nothing
          : html`<span class="chip">${AUDIENCES.find(([audience]) => audience === gender)![1]}</span>`
      }
      <p><b class="num huge">${inShekels(price)}</b> <span class="quiet">${periodLabel(months)}</span></p>
      ${desc ? html`<p class="lines"><bdi>${desc}</bdi></p>` : nothing}
      <button class=${`button ${featured && !hasAsked() ? 'main' : ''}`} ?disabled=${isSent} @click=${press(() => selectRenewalPlan(plan, phone))}>
        ${isSent ? '✓ נשלח' : '💳 בחר מסלול'}
      </button>
    </li>`
}

/** Opens the chat before the request: browsers block a window that opens later than the press. */
async function selectRenewalPlan(plan: SalePlan, phone: string | null | undefined): Promise<void> {
  const { months, price } = plan
  const name = ownName()
  const text = `שלום, אני ${name} ומעוניין לחדש מנוי ל${periodLabel(months)} (${price} ₪). אשמח לתיאום 🙏`
  // `||` also passes over an empty result, so the chat goes to the support number if the coach's
  // phone gives none. With neither number no chat opens, but the request is still sent.
  const number = internationalPhone(phone) || settings.supportPhone
  if (number) open(chatLink(number, text), '_blank', 'noopener')
  const lead = {
    coach_email: app.clientData!.coach_email!,
    client_email: app.currentEmail,
    client_name: name,
    plan_months: months,
    plan_price: price,
    status: 'lead',
  }
  // Returns the two columns that `keyOf` needs, so the answer can be turned into keys below.
  const request = sb.from('coach_sales').insert(lead).returning('plan_months,plan_price')
  // The name contains the period, so the same offer counts as a new press after the coaching has
  // been extended. Inside this function it hides the imported `press`.
  const press = { name: `renewal ${keyOf(months, price)}` }
  let answer = await once(request, { ...press, again: 'כבר ביקשת את המסלול הזה' })
  // An earlier request blocks this one only while it is still open. If it isn't, the same insert
  // goes out again, this time with `again: false`.
  if (storedBefore(answer) && !(await isStillOpen(months, price)))
    answer = await once(request, { ...press, again: false })
  // The keys come from the new rows or, failing that, from those stored before, so a repeated
  // press also marks its offer as sent. If the request failed there are neither, and the button
  // stays usable.
  for (const { plan_months, plan_price } of answer.data ?? storedBefore(answer) ?? [])
    sent.add(keyOf(plan_months, plan_price))
  changed()
  succeeded(answer, 'הבקשה לא נרשמה אצל המאמן')
}

/** The coach may have deleted an earlier request, or closed it. */
async function isStillOpen(months: number, price: number): Promise<boolean> {
  const own = sb.from('coach_sales').select('id').eq('client_email', app.currentEmail).eq('status', 'lead')
  // One row is enough, because only its existence matters. Period isn't compared here, just email,
  // status, length and price.
  const { data, error } = await own.eq('plan_months', months).eq('plan_price', price).limit(1)
  // An error counts as still open: without a clear answer, no second request is sent.
  return !!error || !!data.length
}
