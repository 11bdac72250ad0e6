/** The trainee's daily cardio target, and his year: on which days he trained, and on which he did his cardio. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { todayStr } from '../../../domain/calendar.ts'
import { sb } from '../../backend.ts'
import { press } from '../../ui/button.ts'
import { slot } from '../../ui/draw.ts'
import { numberField } from '../../ui/field.ts'
import { loadFailed } from '../../ui/loading.ts'
import { number } from '../../ui/numbers.ts'
import type { Section } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import type { Card } from '../card/card.ts'
import { mayChange, requireChange, succeeded } from '../edit-rights.ts'
import { changeTrainee } from '../state.ts'
import './cardio.css'
import { type CardioRow, type WorkoutRow, type YearLog, yearLog } from './year.ts'
import { yearView } from './year-view.ts'

/**
 * In minutes. The field doesn't enforce it: `saveCardioTarget` cuts a larger number down to it.
 */
const LONGEST_TARGET = 300

/**
 * One mutable record per load of the section. The handlers in the drawn markup hold on to it,
 * change it and draw again, so it has to stay the same object through year changes and retries.
 */
interface CardioCard {
  card: Card
  /** What stands in the field: the stored target until somebody types. */
  typed: number | null
  /**
   * `failed` replaces the figures and the calendar with a retry, while the target form stays
   * usable.
   */
  state: 'loading' | 'failed' | 'loaded'
  /**
   * Rows of the shown year only, emptied whenever a load begins.
   */
  cardio: CardioRow[]
  workouts: WorkoutRow[]
  /** The day whose text is shown. */
  day: string | null
}

/** Stays when another trainee is opened. */
let year = new Date().getFullYear()

export const cardioSection: Section<Card> = {
  id: 'cardio',
  // Paints only the heading and an empty slot. The first draw in `loadCardioForClient` fills the
  // slot before any rows have come.
  view: () => html`
    <section id="cardio" class="card">
      <h2>אירובי ויומן שנה</h2>
      ${slot('cardio-editor')}
    </section>`,
  load: (card) => {
    const typed = card.trainee.cardio_daily_min
    return loadCardioForClient({ card, typed, state: 'loading', cardio: [], workouts: [], day: null })
  },
}

/**
 * The figures and the calendar are measured against the trainee's target, not against `typed`, so
 * typing alone doesn't alter them.
 */
function view(shown: CardioCard): TemplateResult {
  const { card, state, cardio, workouts, day } = shown
  const target = card.trainee.cardio_daily_min ?? 0
  const log = yearLog(year, target, cardio, workouts)
  return html`
    <div class="stack">
      ${mayChange(card.email) ? targetForm(shown) : nothing}
      ${
        state === 'failed'
          ? loadFailed(() => loadCardioForClient(shown))
          : html`
            <div class="stack log" aria-busy=${state === 'loading'}>
              ${figures(log, minutesToday(cardio), target)}
              <div class="row year-switch">
                <button class="button icon" aria-label="השנה הקודמת" @click=${() => changeCardioYear(-1, shown)}>‹</button>
                <b class="num big">${year}</b>
                <button class="button icon" aria-label="השנה הבאה" @click=${() => changeCardioYear(1, shown)}>›</button>
              </div>
              ${yearView(log, day, (date) => showCardioDay(date, shown))}
            </div>`
      }
    </div>`
}

/**
 * A target of 0 is shown as an empty field, because both mean that there is none. Typing is only
 * noted in `shown`, without a redraw.
 */
const targetForm = (shown: CardioCard): TemplateResult => html`
  <form class="row target" @submit=${press(() => saveCardioTarget(shown))}>
    ${numberField({
      label: 'יעד אירובי יומי (דקות)',
      value: shown.typed || null,
      placeholder: 'ללא',
      whole: true,
      input: (minutes) => {
        shown.typed = minutes
      },
    })}
    <button class="button">שמור יעד</button>
  </form>
  <small class="quiet">ריק = לא מוצג למתאמן. אחרת יופיע אצלו שעון שהוא מפעיל ועוצר.</small>`

/**
 * A day without a row counts as 0 minutes.
 */
const minutesToday = (cardio: readonly CardioRow[]) =>
  cardio.find(({ date }) => date === todayStr())?.minutes ?? 0

function figures(log: YearLog, today: number, target: number): TemplateResult {
  // Without a target, `today >= target` would hold even at 0 minutes, hence the first condition.
  // With a target of 30, 29 minutes are not enough and 30 are.
  const isDone = today > 0 && today >= target
  return html`
    <div class="figures">
      <div class=${`tile ${isDone ? 'good' : ''}`}><b class="num">${today}${target ? ` / ${target}` : ''} דק</b><span>אירובי היום</span></div>
      <div class="tile"><b class="num">${log.cardioDays}</b><span>ימי אירובי בשנה</span></div>
      <div class="tile"><b class="num">${log.workoutDays}</b><span>ימי אימון בשנה</span></div>
      <div class="tile"><b class="num">${number(log.minutes)}</b><span>דקות אירובי בשנה</span></div>
    </div>`
}

const renderCardioEditor = (shown: CardioCard): void => shown.card.draw('cardio-editor', view(shown))

/**
 * Serves the first load, the retry and each change of year. It draws twice: at once as loading,
 * then with the outcome.
 */
async function loadCardioForClient(shown: CardioCard): Promise<void> {
  // `year` is shared and may move on during the wait, so the year of this request is kept for
  // comparison.
  const asked = year
  const { email } = shown.card
  // The old rows go before the first draw, or they would stand under the new year's heading. The
  // opened day belongs to them and closes too.
  Object.assign(shown, { state: 'loading', cardio: [], workouts: [], day: null })
  renderCardioEditor(shown)
  const [cardio, workouts] = await Promise.all([
    sb
      .from('daily_cardio')
      .select('date,minutes')
      .eq('client_email', email)
      .gte('date', `${asked}-01-01`)
      .lte('date', `${asked}-12-31`),
    sb
      .from('workout_logs')
      .select('log_date,day_name')
      .eq('client_email', email)
      .gte('log_date', `${asked}-01-01`)
      .lte('log_date', `${asked}-12-31`)
      .order('created_at'),
  ])
  // Stepping quickly from 2025 to 2023 starts two loads. The answer for 2024 finds `year` at 2023
  // and is dropped, whichever comes first.
  if (asked !== year) return // another year was asked for meanwhile
  // Both answers are needed: with one missing, the year would look emptier than it was.
  if (cardio.data && workouts.data) {
    Object.assign(shown, { state: 'loaded', cardio: cardio.data, workouts: workouts.data })
  } else {
    shown.state = 'failed'
  }
  renderCardioEditor(shown)
}

/**
 * `year` has to move first, since the load reads it for its date range.
 */
function changeCardioYear(delta: number, shown: CardioCard): void {
  year += delta
  void loadCardioForClient(shown)
}

/**
 * The rows are already here, so this draws again without loading.
 */
function showCardioDay(date: string, shown: CardioCard): void {
  shown.day = date
  renderCardioEditor(shown)
}

/** Without a target, null, the trainee sees no cardio at all. */
async function saveCardioTarget(shown: CardioCard): Promise<void> {
  const { card, typed } = shown
  if (!requireChange(card.email)) return
  // Null, 0 and negative numbers all end as null, 45.7 becomes 45, and 500 becomes 300.
  const target = Math.max(0, Math.min(LONGEST_TARGET, Math.trunc(typed ?? 0))) || null
  const change = sb.from('clients').update({ cardio_daily_min: target }).eq('email', card.email)
  // After a refusal the typed number stays in the field, and the target known to the panel is left
  // alone.
  if (!succeeded(await change.returning('email'))) return
  changeTrainee(card.email, { cardio_daily_min: target })
  // The field then shows what was really stored, such as 300 after 500 was typed.
  shown.typed = target
  renderCardioEditor(shown)
  toast(target ? `יעד אירובי: ${target} דקות ליום` : 'האירובי בוטל למתאמן הזה')
}
