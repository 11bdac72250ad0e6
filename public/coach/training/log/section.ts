/** The trainee's workout log: the weeks of the training cycle, and the workouts with their sets. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted, number } from '../../../../domain/numbers.ts'
import type { Deload } from '../../../../domain/training/cycle-weeks.ts'
import { workoutLine } from '../../../shared/logged-workout/workout-line.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { trend } from '../../../ui/trend.ts'
import type { Card } from '../../card.ts'
import { openVideoFix } from '../video-fixer/window.ts'
import { cancelDeload, resetTrainingCycle, startDeload } from './deload.ts'
import { logOf, type WorkoutLog, workouts } from './log.ts'
import { type CycleWeek, DUE_FROM, type TrainingCycle, trainingCycle } from './training-cycle.ts'
import './log.css'
import { renderMergeBar, toggleMergePick } from './merge.ts'
import { openProgress } from './strength-window.ts'

/** How many weeks are shown, and how many workouts before the coach asks for more. */
const WEEKS = 6
const WORKOUTS = 8

export const logSection: Section<Card> = {
  id: 'workouts',
  view(card) {
    const logs = workouts.of(card)
    // Null while there are no logs to work from, and also when the first day of the cycle is
    // unknown, so the code below has to cope without a cycle. The summary, the bars and the body
    // share this one result and can't disagree.
    const cycle = logs ? trainingCycle(card.trainee, logs) : null
    // The bars appear only while there is no advice. They cover the last six weeks that have a
    // workout, not six calendar weeks, because a week without one has no entry in `cycle.weeks`.
    return fold({
      id: 'workouts',
      icon: '📊',
      title: 'יומן אימונים',
      summary: workouts.gist(card, () => cycle && gist(cycle)),
      trend:
        cycle && !cycle.advice
          ? trend(
              cycle.weeks.slice(-WEEKS).map(({ volume }) => volume),
              'bars',
            )
          : nothing,
      body: () => workouts.view(card, 'האימונים לא נטענו', (logs) => body(card, logs, cycle), 4),
    })
  },
  load: workouts.load,
  follows: true,
}

/**
 * The order of the two checks doesn't matter: `trainingCycle` gives advice only when no deload is
 * running, so at most one of them applies.
 */
function gist({ week, advice, deload }: TrainingCycle): unknown {
  if (advice) return html`<b class="tone bad">מומלץ דילאוד</b>`
  return deload ? '🌙 דילאוד פעיל' : html`שבוע <b class="num">${week}</b>`
}

function body(card: Card, logs: readonly WorkoutLog[], cycle: TrainingCycle | null): unknown {
  const { showsAll } = logOf(card)
  // The list is cut only if that hides at least two workouts. With 9 logs all 9 are shown, since a
  // button for a single one would save no room. With 10, the first 8 are shown and the button
  // offers 2 more.
  const shown = showsAll || logs.length <= WORKOUTS + 1 ? logs : logs.slice(0, WORKOUTS)
  // A deputy gets neither the ticks nor the merge bar. The two belong together, so hide or show
  // both.
  return [
    cycle ? buildTrainingWeekBlock(card, cycle) : nothing,
    logs.length
      ? shown.map((log) => workoutLine(log, logOf(card), card.isDeputy ? nothing : mergeTick(card, log)))
      : html`<p class="quiet">המתאמן עדיין לא תיעד אימונים</p>`,
    shown.length < logs.length
      ? html`<button class="button bare" @click=${() => showAll(card)}>עוד ${counted(logs.length - shown.length, 'אימון אחד', 'אימונים')}</button>`
      : nothing,
    card.isDeputy ? nothing : renderMergeBar(card),
  ]
}

/**
 * The flag lives in the card's log state, and `body` reads it at the next drawing. `openWorkout`
 * sets the same flag, because a workout beyond the first eight would otherwise not be on the page
 * to jump to.
 */
function showAll(card: Card): void {
  logOf(card).showsAll = true
  changed()
}

/** Whether to mark a week as overdue for a deload. */
const isLate = ({ isDue }: TrainingCycle, week: number): boolean => isDue && week > DUE_FROM

/**
 * Advice and lateness are marked separately. In a cycle without a deload, week 8 can already bring
 * advice, but red week numbers start at 9. In week 10, after training every week, the chips run
 * from 5 to 10 and only 9 and 10 are red. After week 12 `isDue` ends, and the red goes with it.
 */
const buildTrainingWeekBlock = (card: Card, cycle: TrainingCycle): TemplateResult => html`
  <section class=${`cycle ${cycle.advice ? 'advised' : ''}`}>
    <h3>🗓 מחזור אימון נוכחי</h3>
    <div class="row wrap">
      <p class="grow week">
        <b class=${`num ${isLate(cycle, cycle.week) ? 'tone bad' : ''}`}>שבוע ${cycle.week}</b>
        ${isLate(cycle, cycle.week) ? html`<span class="tone bad">(חריגה מ-8)</span>` : nothing}
      </p>
      ${card.isDeputy ? nothing : html`<button class="button" @click=${press(() => resetTrainingCycle(card))}>✅ בצעתי דילאוד — מחזור חדש</button>`}
    </div>
    ${cycle.deload ? runningDeload(card, cycle.deload) : deloadOffer(card, cycle)}
    ${cycle.weeks.length ? html`<ol class="weeks">${cycle.weeks.slice(-WEEKS).map((one) => weekChip(one, isLate(cycle, one.week)))}</ol>` : nothing}
    <div class="row wrap tools">
      <button class="button bare" @click=${press(() => openProgress(card))}>📈 גרף התקדמות לפי תרגיל</button>
      <button class="button bare" @click=${press(() => openVideoFix(card))}>🔧 תקן סרטונים בתוכניות</button>
    </div>
  </section>`

/**
 * A deload has two phases. Without a `week` it is the light recovery week; with one, it is that
 * week of the gradual return. `pct` comes from the deload's state, but the 40% of the sets and the
 * 4 weeks are fixed text here, so they don't follow a change in the domain code.
 */
function runningDeload(card: Card, { week, pct }: Deload): TemplateResult {
  const [title, how] = week
    ? [`📈 חזרה הדרגתית — שבוע ${week} מתוך 4`, `${pct}% מהמשקל · נפח מלא`]
    : ['🌙 דילאוד פעיל — שבוע התאוששות', `${pct}% מהמשקל · 40% מסטי העבודה · אותן חזרות`]
  return html`
    <div class="row">
      <p class="grow"><b class=${`tone ${week ? 'good' : 'warn'}`}>${title}</b><br>${how}</p>
      ${card.isDeputy ? nothing : html`<button class="button" @click=${press(() => cancelDeload(card))}>בטל דילאוד</button>`}
    </div>`
}

/**
 * Used only while no deload is running. Advice takes the place of the note that the last deload
 * has ended: after a deload from 19 April, the note can show from 24 May, and on 7 June the advice
 * for week 8 replaces it.
 */
const deloadOffer = (card: Card, { advice, isDeloadOver }: TrainingCycle) => html`
  <div class="row">
    ${advice ? html`<p class="grow"><b class="tone bad">⚠️ מומלץ דילאוד —</b> ${advice}</p>` : nothing}
    ${isDeloadOver && !advice ? html`<p class="grow quiet">הדילאוד האחרון הסתיים</p>` : nothing}
    <button class=${`button ${advice ? 'main' : ''}`} @click=${press(() => startDeload(card))}>🌙 הפעל שבוע דילאוד</button>
  </div>`

/**
 * The red number and the decline mark are independent: the first depends on how long the cycle has
 * run, the second on the volume. At most one chip has the mark, because `trainingCycle` looks for
 * a single decline. The `isLate` parameter is the finished answer for this week and hides the
 * function of that name.
 */
const weekChip = ({ week, volume, fell }: CycleWeek, isLate: boolean) => html`
  <li class=${fell ? 'fell' : ''}>
    <span class=${isLate ? 'tone bad' : 'quiet'}>ש׳${week}</span>
    <b class="num">${number(volume)}</b>
    <small class="quiet">ק״ג</small>
    ${fell ? html`<small class="tone bad">↓ דילאוד</small>` : nothing}
  </li>`

/**
 * Binds the `checked` property, not the attribute: once the coach has clicked a box, the attribute
 * no longer changes what it shows. The date in the label tells the boxes apart for a screen
 * reader.
 */
const mergeTick = (card: Card, { id, log_date }: WorkoutLog) => html`
  <label class="tick check" title="סמן למיזוג">
    <input
      type="checkbox" aria-label=${`סמן למיזוג: ${date(log_date)}`} .checked=${logOf(card).picked.includes(id)}
      @change=${(event: Event) => toggleMergePick(card, id, (event.currentTarget as HTMLInputElement).checked)}
    >
  </label>`
