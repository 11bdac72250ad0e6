/** Renders the open workout: the clock at the top, the exercises, and the rest timer at the bottom. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { counted } from '../../../../domain/numbers.ts'
import { supersetGroups } from '../../../../domain/training/supersets.ts'
import {
  filledSets,
  type SessionExercise,
  setsWithoutReps,
  trainedFor,
  type WorkoutSession,
} from '../../../../domain/training/workout-session.ts'
import { press } from '../../../ui/button.ts'
import { untilShown } from '../../../ui/draw.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { inTwoSteps } from '../../../ui/in-two-steps.ts'
import { empty } from '../../../ui/loading.ts'
import { bar } from '../../../ui/progress.ts'
import { ticking } from '../../../ui/ticking.ts'
import { walkFields } from '../../../ui/walk-fields.ts'
import { exerciseView } from './exercise.ts'
import { finishWorkout } from './finish.ts'
import { live, type Workout, waitingText } from './live.ts'
import { type Rest, rest, secondsLeft, skipRest } from './rest.ts'
import './screen.css'
import { coachOrOwner, isSelfServe } from '../../coach.ts'

/** The number of sets that fill a phone's screen. Their exercises render first, the others right after. */
const SHOWN_FIRST = 5

export function sessionView(): TemplateResult | typeof nothing {
  const { workout } = live
  if (!workout) return nothing
  const { session } = workout
  const turns = turnsOf(session.exercises)
  return html`
    <header class="top-bar">
      <h2 class="grow" tabindex="-1" autofocus dir="auto">${session.dayName || 'אימון'}</h2>
      ${ticking(() => sessionClock(session))}
      <button class="button icon" title="יציאה מהאימון" aria-label="יציאה מהאימון" @click=${() => live.screen?.leave()}>${closeIcon}</button>
    </header>
    <div class="exercises" style=${`--next: ${nextTurn(session.exercises, turns)}`} ?inert=${workout.step === 'sent'} @keydown=${walk}>
      ${deloadLine(session)}
      ${session.exercises.length ? nothing : empty({ icon: '🏋️', text: 'אין תרגילים ביום הזה', more: isSelfServe() ? 'אפשר להוסיף אותם בעורך' : 'המאמן שלך עוד לא הוסיף אותם' })}
      ${inTwoSteps((isWhole) =>
        supersetGroups(session.exercises)
          .filter(({ start }) => isWhole || countSets(session.exercises.slice(0, start)) < SHOWN_FIRST)
          .map(({ start, exercises }) => group(exercises, start, turns)),
      )}
    </div>
    <footer class="dock">${rest.now && !workout.session.endedAt ? restBanner(rest.now) : progress(workout)}${finishButton(workout, turns)}</footer>`
}

const countSets = (exercises: readonly SessionExercise[]): number =>
  exercises.reduce((sum, { sets }) => sum + sets.length, 0)

const walk = walkFields({ fields: 'input', row: '.set' })

/** Shows how long the trainee has trained, and the planned time. It turns red when the planned time is over. */
function sessionClock(session: WorkoutSession): TemplateResult {
  const { estMin } = session
  const seconds = Math.max(0, Math.floor(trainedFor(session) / 1000))
  const planned = estMin ? ` / ${estMin}:00` : ''
  return html`<bdi class=${`num clock ${estMin && seconds > estMin * 60 ? 'over' : ''}`} dir="ltr">${minutesOf(seconds)}${planned}</bdi>`
}

/** 64 → "01:04". */
const minutesOf = (seconds: number): string =>
  [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')

function deloadLine({ deload }: WorkoutSession): TemplateResult | typeof nothing {
  if (!deload) return nothing
  return deload.week
    ? html`<p class="deload good">📈 בדרך חזרה — ${deload.pct}% מהמשקלים שלך, בנפח מלא.</p>`
    : html`<p class="deload gold">🌙 שבוע התאוששות — מכוון. פחות סטים ומשקל קל יותר, אותן חזרות.</p>`
}

function group(exercises: SessionExercise[], start: number, turns: number[][]): TemplateResult {
  const views = exercises.map((exercise, i) => exerciseView(exercise, start + i, turns[start + i]!))
  if (exercises.length === 1) return html`${views}`
  return html`
    <section class="superset">
      <h4>${exercises.length === 2 ? '🔗 סופר-סט' : '🔗 טריפל-סט'}</h4>${views}
    </section>`
}

/** Numbers all sets in the order in which they are done. The exercises of a superset alternate. */
function turnsOf(exercises: readonly SessionExercise[]): number[][] {
  const turns: number[][] = exercises.map(() => [])
  let turn = 0
  for (const { start, exercises: together } of supersetGroups(exercises)) {
    const rounds = Math.max(...together.map(({ sets }) => sets.length))
    for (let round = 0; round < rounds; round++)
      together.forEach(({ sets }, i) => {
        if (round < sets.length) turns[start + i]![round] = turn++
      })
  }
  return turns
}

/**
 * Returns the number of the next set: the first open one after the last completed set, or else the first open one. -1
 * when all sets are completed. The style sheet highlights the set by this number, so ticking a set changes no other
 * row.
 */
function nextTurn(exercises: readonly SessionExercise[], turns: number[][]): number {
  const all = exercises.flatMap(({ sets }, i) =>
    sets.map((set, number) => ({ set, turn: turns[i]![number]! })),
  )
  const last = Math.max(-1, ...all.filter(({ set }) => set.completed).map(({ turn }) => turn))
  const open = all.filter(({ set }) => !set.completed).map(({ turn }) => turn)
  const after = open.filter((turn) => turn > last)
  return open.length ? Math.min(...(after.length ? after : open)) : -1
}

/** Scrolls to the next set when the trainee resumes a workout. */
export async function scrollToNextSet(): Promise<void> {
  const { workout, screen } = live
  if (!workout) return
  const { exercises } = workout.session
  const next = nextTurn(exercises, turnsOf(exercises))
  if (next < 1) return // there is none, or it is the first one, which is visible anyway
  const row = await untilShown(
    () =>
      live.screen === screen ? document.querySelector(`.live-workout .set[style="--turn: ${next}"]`) : null,
    2,
  )
  row?.scrollIntoView({ block: 'center' })
}

/** Fills the space of the rest timer while there is no rest, so that nothing moves. */
function progress(workout: Workout): TemplateResult {
  const { session, waits } = workout
  if (waits && session.endedAt)
    return html`<p class="slot-line" role="status">⏳ ${waitingText([workout])}</p>`
  const [done, all] = [filledSets(session), countSets(session.exercises)]
  return html`
    <div class="slot-line">
      <span class="quiet">סטים</span>${bar({ label: 'סטים שמולאו', value: done, max: all })}<bdi class="num" dir="ltr">${done}/${all}</bdi>
    </div>`
}

/** Keyed by the rest, so that each rest starts its own progress line. */
const restBanner = (now: Rest) =>
  keyed(
    now,
    html`
      <div class=${`rest ${rest.isOver ? 'over' : ''}`} style=${`--rest: ${now.seconds}s`}>
        <p class="grow" role="timer">
          <span class="quiet">⏱ מנוחה:</span> <b class="num">${ticking(() => minutesOf(secondsLeft(now)))}</b>
        </p>
        <button class="button" @click=${press(skipRest)}>דלג</button>
      </div>`,
  )

function finishButton({ step, session, videos }: Workout, turns: number[][]): TemplateResult {
  const words = {
    open: '✓ סיים ושלח',
    saving: 'שומר...',
    sent: videos.size ? `🎥 שולח סרטונים ${coachOrOwner().to}...` : 'שומר...',
  }
  const isNext = nextTurn(session.exercises, turns) < 0
  const bare = step === 'open' ? setsWithoutReps(session) : 0
  return html`
    <button class=${`button tall wide ${isNext ? 'main' : ''}`} aria-disabled=${step !== 'open'} @click=${press(finishWorkout)}>
      ${words[step]} ${bare ? html`<small>(${counted(bare, 'סט אחד', 'סטים')} בלי חזרות)</small>` : nothing}
    </button>`
}
