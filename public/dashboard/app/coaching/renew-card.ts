/** The home screen's card about the state of the coaching: frozen, running or over. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isFrozen } from '../../../../domain/calendar.ts'
import { hasPeriod } from '../../../../domain/coaching-period.ts'
import { creditsText } from '../../../../domain/credits.ts'
import { counted } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { coachFrozenReason, hasCoach, isSelfServe, noCoach } from '../../coach.ts'
import { showRenewal } from '../../money/renewal/renewal.ts'
import type { AppSection } from '../../parts.ts'
import { app } from '../../state.ts'
import {
  awaitsPeriod,
  coachingIsFrozen,
  contentIsLocked,
  daysLeft,
  hasAskedForTrack,
  isLastWeek,
  isOnOwn,
  isRenewing,
  mayRenew,
  periodWords,
} from './period.ts'
import { clientUnfreeze } from './unfreeze.ts'

/**
 * The `id` is the one that every form of the card carries.
 */
export const renewCard: AppSection = { id: 'hl-renew', view }

/** True when the trainee may train: the coaching is neither frozen nor locked. */
export const coachingRuns = (): boolean => !coachingIsFrozen() && !contentIsLocked()

/**
 * The first state that applies wins. A coach who awaits approval comes before the trainee's own
 * freeze, because the trainee can't lift that one and must not be offered the button.
 */
function view(): TemplateResult | null {
  const reason = coachFrozenReason()
  const until = app.clientData?.frozen_until
  const words = periodWords()
  if (reason) return frozenCard('הליווי מוקפא עד להודעה חדשה', reason)
  if (isFrozen(until)) {
    // Pressing it only starts the process: `clientUnfreeze` asks first, then reads the row again
    // before it changes anything.
    const lift = html`<button class="button" @click=${press(clientUnfreeze)}>☀️ הפשר ${words.name}</button>`
    return frozenCard(`${words.the} שלך מוקפא`, html`עד ${date(until!)}`, lift)
  }
  // Has to come before the running card: people without a coach may still have an old period, and
  // would otherwise be told only that nobody coaches them.
  if (isOnOwn()) return toTrack()
  // Past dates that the coach still has to replace give no card, for they say nothing about the
  // running period.
  return hasPeriod(app.clientData!) && !awaitsPeriod() ? runningCard() : null
}

/** For people who have neither a coach nor a track. Some had a track before. */
function toTrack(): TemplateResult {
  // An earlier track changes only the wording. A balance of 0 or none leaves out the words about
  // credits.
  const { freelancer_since, tokens_balance: credits } = app.clientData!
  return html`
    <section id="hl-renew" class="card stack">
      <p>⚡ ${freelancer_since ? 'אפשר לחזור למסלול העצמאי' : 'אפשר להתאמן גם לבד, במסלול העצמאי'}${credits ? html`, עם <b>${creditsText(credits)}</b> שנשארו לך` : nothing}.</p>
      ${
        hasAskedForTrack()
          ? html`<p class="quiet" role="status">⏳ הבקשה למסלול העצמאי ממתינה לאישור</p>`
          : html`<button class="button main" @click=${press(showRenewal)}>בקש מסלול עצמאי</button>`
      }
      ${hasCoach() ? nothing : html`<div class="row wrap">${noCoach()}</div>`}
    </section>`
}

/**
 * Without an `action`, a large snowflake fills its place; it is hidden from screen readers because
 * the title already says it.
 */
const frozenCard = (title: string, text: unknown, action?: TemplateResult) => html`
  <section id="hl-renew" class="card alarm cold">
    <div class="row wrap">
      <div class="grow"><h2 class="tone">❄️ ${title}</h2><p class="quiet">${text}</p></div>
      ${action ?? html`<span class="num huge" aria-hidden="true">❄️</span>`}
    </div>
  </section>`

/**
 * Shared with the countdown, so that both places announce the renewal in the same words.
 */
export const renewalNote = (): string => `${periodWords().the} מתחדש אוטומטית`

/**
 * Somebody with nobody to renew with gets here only when `is_asked` is set, since `isOnOwn` has
 * caught the others.
 */
function runningCard(): TemplateResult {
  if (!mayRenew()) return html`<section id="hl-renew" class="row wrap">${noCoach()}</section>`
  // There is nothing to press, because the next period starts without the trainee.
  if (isRenewing())
    return html`<section id="hl-renew" class="row wrap"><p class="grow">🔄 ${renewalNote()}</p></section>`
  // A period that ended days ago counts as 0, which selects the text for the end and the more
  // prominent button. Unlike the countdown, this card offers renewal while days are left, too.
  const days = Math.max(0, daysLeft(app.clientData!))
  const words = periodWords()
  const left = html`
    <span class="quiet">⏳ ${days === 1 ? 'נותר' : 'נותרו'} לסיום ${words.the}</span> <b class=${`num ${isLastWeek(days) ? 'tone bad' : ''}`}>${counted(days, 'יום אחד', 'ימים')}</b>`
  return html`
    <section id="hl-renew" class="row wrap">
      <p class="grow">${days ? left : `⏳ ${words.the} הסתיים`}</p>
      ${renewLink(`🔄 ${words.renew} ←`, days ? 'button' : 'button main')}
    </section>`
}

/** Renders a button that leads to the renewal offers, or the state of a pending request. */
export function renewLink(text: string, look: string): unknown {
  // Callers may place the result anywhere in a template, since `nothing` renders as empty.
  if (!mayRenew()) return nothing
  // A waiting request replaces the button only for self-serve trainees, whose renewal is itself
  // such a request. A coached trainee who has asked for a track can still renew with the coach.
  if (isSelfServe() && hasAskedForTrack()) return html`<p class="quiet">בקשת החידוש ממתינה לאישור</p>`
  return html`<button class=${look} @click=${press(showRenewal)}>${text}</button>`
}
