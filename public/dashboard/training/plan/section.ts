/** The trainee's training plan, day by day. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isFilmed } from '../../../../domain/training/exercise-library.ts'
import { dayTitle, type StoredDay, type StoredExercise } from '../../../../domain/training/plan.ts'
import { formatSetsDisplay } from '../../../../domain/training/sets-notation.ts'
import { restText } from '../../../../domain/training/times.ts'
import { safeVideoAddress } from '../../../../domain/training/video-address.ts'
import { press } from '../../../ui/button.ts'
import { fold } from '../../../ui/fold.ts'
import { empty } from '../../../ui/loading.ts'
import { withRanges } from '../../../ui/range.ts'
import { isCoached, isSelfServe } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { plan, workoutLogs } from '../../read.ts'
import { loadAndOpen } from '../../soon.ts'
import { app, type Today } from '../../state.ts'
import { hasOnlyClasses } from '../../studio/member.ts'
import { buildYourself } from '../builder/section.ts'
import { exerciseNoteButton } from '../exercise-notes/button.ts'
import { startWorkout } from '../workout/open.ts'
import './plan.css'
import { setLabel, setText, setTone } from './sets.ts'
import { TECHNIQUES } from './techniques.ts'
import { weekLine } from './week.ts'

export const planSection: AppSection = { id: 'plan-training-section', view }

function view({ date }: Today): TemplateResult {
  // A log knows its plan day only by name, so the names of today's logs are compared with
  // `dayTitle` of each day.
  const done = workoutLogs().filter(({ log_date }) => log_date === date)
  return html`
    <section id="plan-training-section" class="stack">
      <h2>תוכנית אימונים</h2>
      ${plan.view(app, 'התוכנית לא נטענה', (days) => week(days, new Set(done.map(({ day_name }) => day_name))))}
    </section>`
}

/** `done`: the names of the days that were trained today. */
const week = (days: readonly StoredDay[], done: ReadonlySet<string | null>): TemplateResult =>
  days.length
    ? html`<div class="surface">${weekLine(days)}${days.map((day, index) => dayLine(day, index, done.has(dayTitle(day))))}</div>`
    : empty({
        icon: '🏋️',
        text:
          isCoached() && !hasOnlyClasses() ? 'תוכנית אימונים תתווסף בקרוב 💪' : 'עוד אין לך תוכנית אימונים',
        action: isSelfServe() ? buildYourself : undefined,
      })

/**
 * `index` identifies the day both for the fold and for `startWorkout`, so it must be the position
 * in the whole plan. Filtering or sorting the days before this point would start the wrong
 * workout.
 */
const dayLine = (day: StoredDay, index: number, isDone: boolean) =>
  fold({
    id: `plan-day-${index}`,
    title: html`${dayTitle(day)}${isDone ? html`<small class="tone good">✓ בוצע היום</small>` : html`<small class="quiet">${day.muscles?.join(' · ')}</small>`}`,
    level: 3,
    action: html`<button class="button" @click=${press(() => startWorkout(index))}>▶ החל אימון</button>`,
    // A day without exercises gives undefined here, which lit-html draws as an empty list.
    body: () => html`<ul class="list">${day.exercises?.map(exerciseView)}</ul>`,
  })

/**
 * Draws one exercise: its name and sets in short, then the details from `breakdown`. Without a
 * name there is no note button, because the button is made from the name.
 */
function exerciseView(exercise: StoredExercise): TemplateResult {
  const { name, sets, linked_next } = exercise
  return html`
    <li class="stack">
      <div class="row">
        <div class="grow">
          <h4><bdi>${name}</bdi> ${linked_next ? html`<span title="סופר-סט עם התרגיל הבא">🔗</span>` : nothing}</h4>
          <bdi class="quiet" dir="auto">${formatSetsDisplay(sets)}</bdi>
        </div>
        ${watchButton(exercise)}
        ${name ? exerciseNoteButton(name) : nothing}
      </div>
      ${breakdown(exercise)}
    </li>`
}

/**
 * Films can be on any site, so they open in a new tab. Drawn clips open in the app, where they repeat and have the cues
 * beside them.
 */
function watchButton(exercise: StoredExercise): TemplateResult | typeof nothing {
  // Everything below uses the returned address, not the stored `video_url`. If there is none, the
  // exercise has no button.
  const video = safeVideoAddress(exercise.video_url)
  if (!video) return nothing
  // The `rel` values keep the other site from reaching this window through its opener, and from
  // being told the address of this page.
  if (isFilmed(video))
    return html`<a class="button" href=${video} target="_blank" rel="noopener noreferrer">▶ צפה</a>`
  // The demo's code is imported only when the button is pressed, so that showing the plan does not
  // wait for it. The import hands back a function instead of opening the demo itself, which leaves
  // the moment of opening to `loadAndOpen`.
  const open = loadAndOpen(async () => {
    const { openDemo } = await import('../exercises/demo.ts')
    // Old or handwritten entries can lack these fields. The defaults replace only undefined, so a
    // missing `cues` becomes null and a stored null stays null.
    const { name = '', demo_ex_id = null, cues = null } = exercise
    return () => openDemo({ name, video_url: video, demo_ex_id, cues })
  })
  return html`<button class="button" @click=${press(open)}>▶ צפה</button>`
}

/** Only old plans have `restTime`. */
type Stored = StoredExercise & { restTime?: number }

/** Lists the sets, then the rest between them and the technique. */
function breakdown({ sets, rest_time, restTime, technique }: Stored): unknown {
  // With `||`, a `rest_time` of 0 falls through to the old field as well. If both are missing or
  // 0, no rest is shown.
  const rest = rest_time || restTime
  // Only sets stored as a list get chips. A number or a text such as "4x8-12" has no single sets
  // to describe, and shows just in the short form under the name. A technique that is not in the
  // table gives undefined, which draws nothing.
  return [
    Array.isArray(sets) && sets.length
      ? html`<p class="chips">${sets.map((set) => html`<span class=${`chip ${setTone(set)}`}><b>${setLabel(set)}</b> ${withRanges(setText(set))}</span>`)}</p>`
      : nothing,
    rest ? html`<p class="quiet">⏱ מנוחה ${restText(rest)}</p>` : nothing,
    TECHNIQUES[technique ?? ''],
  ]
}
