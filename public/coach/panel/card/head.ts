/** The header of a trainee's card. Facts that need action are chips, and the others share a quiet line. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { nameOf } from '../../../../domain/address.ts'
import { daysToEnd } from '../../../../domain/coaching-period.ts'
import { debtStatusColor } from '../../../../domain/debts.ts'
import { counted } from '../../../../domain/numbers.ts'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { phoneIcon, whatsAppIcon } from '../../../ui/icons.ts'
import { ring } from '../../../ui/progress.ts'
import type { Section } from '../../../ui/sections.ts'
import { accounts } from '../../accounts.ts'
import type { Card } from '../../card.ts'
import { factsFailed, healthOf, readFacts, reloadFacts } from '../../list/trainees/health.ts'
import { panel, type Trainee } from '../../state.ts'
import { openClientCard } from './contact.ts'

/** From this many missed workouts on, the coach should talk to the trainee. */
const MANY_ABSENCES = 3
const TALK = 'היעדרויות מצטברות — שווה שיחה'
/** A reason that costs at least this many points of the health score is red. */
const GRAVE = 15

export function cardHead({ trainee, isDeputy }: Card, marks: unknown): TemplateResult {
  const health = healthOf(trainee)
  const title = `ציון בריאות: ${health?.label ?? '—'}`
  return html`
    <section class="who" aria-label="פרטי מתאמן">
      ${ring(
        { label: title, value: health ? (health.score ?? 100) : 0, tone: health?.tone },
        health ? (health.score ?? '❄️') : '—',
        60,
      )}
      <div class="name">
        <h1 tabindex="-1" ${ref(focusHeading)}>
          <button @click=${() => openClientCard(trainee.email)}>
            <span class="unseen">👤 כרטיס קשר — </span><bdi class="clip">${nameOf(trainee)}</bdi>
          </button>
        </h1>
        <small class="quiet">🎯 ${title}</small>
      </div>
      ${panel.isStudioOwner && !isDeputy && !trainee.is_asked ? studioPackage(trainee) : nothing}
      ${reach(trainee)}
    </section>
    <div class="about">
      ${
        isDeputy
          ? html`<p>👥 מצב סגן — שינויים שתשמור יישלחו לאישור המאמן הבכיר. הנתונים הכספיים אינם זמינים.</p>`
          : nothing
      }
      ${period(trainee)}
      ${marks}
    </div>`
}

/** The reasons behind the health score. Without a score, many missed workouts are shown all the same. */
export const reasonsSection: Section<Card> = {
  id: 'health-reasons',
  waitsForData: true,
  load: readFacts,
  view({ trainee }) {
    const absences = trainee.no_show_count
    const health = healthOf(trainee)
    return html`
      ${health?.reasons.map((text) => reason(text, trainee)) ?? (factsFailed() ? missing : nothing)}
      ${
        absences >= MANY_ABSENCES && (health?.score ?? null) === null
          ? html`<span class="chip bad" title=${TALK}>🚫 ${counted(absences, 'היעדרות אחת', 'היעדרויות')}</span>`
          : nothing
      }`
  },
}

/** Focuses the heading, so that keyboard and screen reader users continue from the opened card. */
const focusHeading = (heading?: Element): void =>
  queueMicrotask(() => (heading as HTMLElement | undefined)?.focus({ preventScroll: true }))

/** Buttons to call the trainee and to write to them on WhatsApp. */
function reach({ phone }: Trainee): unknown {
  const number = internationalPhone(phone)
  if (!number) return nothing
  return html`
    <a class="button" href=${`tel:+${number}`} aria-label="טלפון">${phoneIcon}<span class="only-desk">טלפון</span></a>
    <a class="button" href=${chatLink(number)} target="_blank" rel="noopener" aria-label="וואטסאפ">
      ${whatsAppIcon}<span class="only-desk">וואטסאפ</span>
    </a>`
}

const studioPackage = ({ email }: Trainee): TemplateResult => html`
  <button
    class="button" aria-label="חבילה / חידוש"
    @click=${press(async () => (await import('../../studio/packages/assign.ts')).openAssignPackage(email))}
  >🎟️<span class="only-desk">חבילה / חידוש</span></button>`

/** "ליווי 3 חודשים · עד 5.2.2027 (נותרו 43 ימים)". In the last week, the number of days left is a chip. */
function period(trainee: Trainee): unknown {
  const { plan_type, coaching_end, client_type } = trainee
  const left = daysToEnd(trainee)
  if (left === null) return nothing
  const ended = client_type === 'freelancer' ? 'המסלול הסתיים' : 'הליווי הסתיים'
  const rest = left < 0 ? ended : left === 0 ? 'היום האחרון' : left === 1 ? 'נותר יום' : `נותרו ${left} ימים`
  const isSoon = left < 7
  return html`
    ${isSoon ? html`<b class=${`chip ${left < 0 ? 'bad' : 'warn'}`}>${rest}</b>` : nothing}
    <span>${plan_type ? `${plan_type} · ` : nothing}עד ${date(coaching_end)}${isSoon ? nothing : ` (${rest})`}</span>`
}

const missing = html`
  <span class="chip warn" role="alert">הציון לא חושב: חלק מהנתונים לא נטענו</span>
  <button class="button small" @click=${press(reloadFacts)}>נסה שוב</button>`

/** The points are `ltr`: in right-to-left text, the minus of "(−5)" would follow the digit. */
function reason(text: string, { email, no_show_count }: Trainee): TemplateResult {
  const [words, points] = text.split(/(\(−\d+\))/)
  if (!points) return html`<span>${words}</span>`
  const isGrave = Number(points.match(/\d+/)) >= GRAVE
  // A debt has the same colour here as in the list of trainees.
  const tone = text.startsWith('💸')
    ? debtStatusColor(accounts.of(panel)?.clientDebtMap.get(email))
    : isGrave
      ? 'bad'
      : 'warn'
  const hint = text.startsWith('🚫') && no_show_count >= MANY_ABSENCES ? TALK : nothing
  return html`<span class=${`chip ${tone}`} title=${hint}>${words}<bdi dir="ltr">${points}</bdi></span>`
}
