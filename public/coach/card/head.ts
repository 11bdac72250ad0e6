/** The top of the card: who he is, how he is doing, and the marks that a coach should not miss. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { daysBetween, todayStr } from '../../../domain/calendar.ts'
import { avatar } from '../../ui/avatar.ts'
import { date } from '../../ui/dates.ts'
import { ring } from '../../ui/progress.ts'
import { nameOf, type Trainee } from '../state.ts'
import { healthOf } from '../trainees/health.ts'
import type { Card } from './card.ts'
import { openClientCard } from './contact.ts'

/** From as many missed workouts on, it is time to talk. */
const MANY_ABSENCES = 3

/**
 * `chips` comes ready-made from the caller and is placed between the contact button and the
 * warning about absences. That warning appears from the third missed workout on.
 */
export function cardHead({ trainee, isDeputy }: Card, chips: unknown): TemplateResult {
  const name = nameOf(trainee)
  const absences = trainee.no_show_count
  return html`
    <header class="card trainee-head">
      ${
        isDeputy
          ? html`<p class="quiet">👥 מצב סגן — שינויים שתשמור יישלחו לאישור המאמן הבכיר. הנתונים הכספיים אינם זמינים.</p>`
          : nothing
      }
      <div class="row wrap">
        <div class="who">
          ${avatar(trainee.name, { size: 64 })}
          <div class="grow">
            <small class="quiet">פרטי מתאמן</small>
            <h1><bdi>${name}</bdi></h1>
            <p class="quiet">${period(trainee)}</p>
          </div>
        </div>
        ${health(trainee)}
      </div>
      <div class="marks">
        <button class="button small contact" @click=${() => openClientCard(trainee.email)}>
          <span class="clip">👤 כרטיס קשר — ${name}</span>
        </button>
        ${chips}
        ${
          absences >= MANY_ABSENCES
            ? html`<span class="chip bad" title="היעדרויות מצטברות — שווה שיחה">🚫 ${absences} היעדרויות</span>`
            : nothing
        }
      </div>
    </header>`
}

/** "ליווי 3 חודשים · עד 5.2.2027 (נותרו 43 ימים)" */
function period({ plan_type, coaching_end }: Trainee): unknown {
  // Counts from today to the end date, so it is 0 on the last day and negative afterwards.
  const left = daysBetween(todayStr(), coaching_end)
  // The order of the tests matters, since a negative number is also below 7. So −1 gives "bad", 0
  // to 6 give "warn", and 7 or more gets no tone.
  const tone = left < 0 ? 'bad' : left < 7 ? 'warn' : ''
  // Zero and one have their own wording because the plural phrase with a number wouldn't fit them.
  const rest =
    left < 0 ? 'הסתיים' : left === 0 ? 'היום האחרון' : left === 1 ? 'נותר יום' : `נותרו ${left} ימים`
  // Without a plan type its separator goes too, and the line starts with the end date.
  return html`${plan_type ? `${plan_type} · ` : nothing}עד ${date(coaching_end)} <span class=${`whole tone ${tone}`}>(${rest})</span>`
}

function health(trainee: Trainee): TemplateResult {
  // The score can be missing. The ring is then drawn full, at 100, with a snowflake in place of
  // the number, so a full ring alone doesn't mean a perfect score.
  const found = healthOf(trainee)
  const title = `ציון בריאות: ${found.label}`
  return html`
    <div class="health">
      ${ring({ label: title, value: found.score ?? 100, tone: found.tone }, found.score ?? '❄️', 64)}
      <p class="grow"><b>🎯 ${title}</b><br><small class="quiet">${found.reasons.map(reason)}</small></p>
    </div>`
}

/** In a line from right to left, the minus of "(−5)" would stand behind the digit. */
function reason(text: string, place: number): TemplateResult {
  // The brackets around the pattern make `split` keep the matched part: "text (−5)" gives "text ",
  // "(−5)" and an empty rest that is ignored. The pattern expects the true minus sign, not a
  // hyphen. Without a match `points` is undefined and only the words are drawn.
  const [words, points] = text.split(/(\(−\d+\))/)
  // `place` is the index passed by `map`, so the dot stands between reasons and not before the
  // first.
  return html`${place ? ' · ' : nothing}<span class="whole">${words}${points && html`<bdi dir="ltr">${points}</bdi>`}</span>`
}
