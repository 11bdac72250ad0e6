/** The timer for a timed set: it counts down, signals the end, and asks for the number of repetitions. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { kilosOf } from '../../../../domain/training/logged-set.ts'
import { coachSetLabel } from '../../../../domain/training/sets.ts'
import type { SessionSet } from '../../../../domain/training/workout-session.ts'
import { clock } from '../../../ui/dates.ts'
import { type Dialog, openDialog } from '../../../ui/dialog.ts'
import { numberField } from '../../../ui/field.ts'
import { bar } from '../../../ui/progress.ts'
import { changeSet, live, persistWorkout } from './live.ts'
import { toggleSet } from './rest.ts'
import { beep, unlockSound } from './signals.ts'
import './work-timer.css'

/**
 * One object serves a timer from the press until its dialog closes. The handlers change its fields
 * in place and then call `draw`, because nothing redraws on a change by itself.
 */
interface WorkTimer {
  /** The exercise's index in the workout. `number` is the set's index in the exercise. */
  index: number
  number: number
  title: string
  seconds: number
  /**
   * In ms since 1970. The time left is worked out from this at each draw, so late or skipped ticks
   * don't make the set longer.
   */
  endsAt: number
  /**
   * Switches the dialog from the countdown to the question, and is never set back.
   */
  isOver: boolean
  /**
   * Null until something is typed, which `save` refuses. 0 is a valid answer.
   */
  reps: number | null
  /** In kg, as typed or else as suggested in the set's row. The trainee can correct it. */
  weight: number | null
  error: string
  /**
   * Missing during the first render, because `openDialog` needs the view before it can return the
   * dialog.
   */
  dialog?: Dialog
}

export function startWorkTimer(index: number, number: number): void {
  const exercise = live.workout?.session.exercises[index]
  const set = exercise?.sets[number]
  if (!set) return
  // Has to happen during this press: when the time runs out, `beep` is called from an interval.
  unlockSound()
  const timer: WorkTimer = {
    index,
    number,
    title: `${exercise.name} · סט ${coachSetLabel(exercise.sets, number)}`,
    seconds: set.work_seconds,
    endsAt: Date.now() + set.work_seconds * 1000,
    isOver: false,
    reps: null,
    weight: weightOf(set),
    error: '',
  }
  const dialog = openDialog({ label: timer.title, kind: 'whole-screen work-timer' }, view(timer))
  timer.dialog = dialog
  const ticks = setInterval(tick, 200, timer)
  const letSleep = keepAwake(timer)
  // Cancelling, saving and postponing all close the dialog, so the interval and the screen lock
  // are released in this one place.
  void dialog.closed.then(() => {
    clearInterval(ticks)
    letSleep()
  })
}

/**
 * A suggestion of 0 becomes null, so that the field starts empty and the countdown shows no
 * weight.
 */
const weightOf = ({ weight, suggested_kg }: SessionSet): number | null =>
  weight ? kilosOf(weight) : suggested_kg || null

const secondsLeftOf = ({ endsAt }: WorkTimer): number => Math.max(0, endsAt - Date.now()) / 1000

/**
 * The interval goes on until the dialog closes. Without the first check, the signal would sound
 * again every 200 ms while the question is open.
 */
function tick(timer: WorkTimer): void {
  if (timer.isOver) return
  if (secondsLeftOf(timer) > 0) {
    draw(timer)
  } else {
    // Only a countdown that runs out signals. Stopping early goes straight to `askReps`, without a
    // sound.
    beep()
    askReps(timer)
  }
}

const draw = (timer: WorkTimer): void => timer.dialog?.draw(view(timer))

/** Called when the time is over, or the trainee has stopped earlier. */
function askReps(timer: WorkTimer): void {
  timer.isOver = true
  draw(timer)
  // The input exists only in the question's view, so the focus waits briefly after the draw.
  setTimeout(focusReps, 80)
}

const focusReps = () => document.querySelector<HTMLElement>('.work-timer input')?.focus()

function save(timer: WorkTimer): void {
  const { index, number, reps, weight } = timer
  if (reps === null) {
    timer.error = 'צריך לרשום כמה חזרות יצאו לך'
    draw(timer)
    focusReps()
    return
  }
  // Stores the numbers before the set is ticked off. An emptied weight is stored as an empty text,
  // not as 0.
  changeSet(index, number, { reps: String(reps), weight: weight === null ? '' : String(weight) })
  void timer.dialog?.close()
  // A set that was already completed is only saved, because toggling it would undo the tick.
  if (live.workout?.session.exercises[index]?.sets[number]?.completed) persistWorkout()
  else toggleSet(index, number)
}

/** Keeps the screen on during the set. Browsers end that when the page is hidden, so it is requested again. */
function keepAwake(timer: WorkTimer): () => void {
  let lock: WakeLockSentinel | undefined
  let isEnded = false
  const ask = async () => {
    if (document.hidden || timer.isOver) return
    const granted = await navigator.wakeLock?.request('screen').catch(() => undefined)
    // The dialog may close while the request is still pending. A lock granted after that is
    // released at once, or nothing would ever release it.
    if (isEnded) void granted?.release()
    else lock = granted
  }
  void ask()
  document.addEventListener('visibilitychange', ask)
  return () => {
    isEnded = true
    document.removeEventListener('visibilitychange', ask)
    lock?.release().catch(() => {})
  }
}

const view = (timer: WorkTimer): TemplateResult => (timer.isOver ? question(timer) : countdown(timer))

/**
 * Rounds the seconds up: with 44.2 left it shows 45, and 0 appears only when the time is over. The
 * bar uses the unrounded time.
 */
const countdown = (timer: WorkTimer): TemplateResult => html`
  <section>
    <h2>${timer.title}</h2>
    <span class="chip good">⏱ סט על זמן · <bdi dir="ltr">${inShort(timer.seconds)}</bdi> שנ׳</span>
    <p class="num left" role="timer" dir="ltr">${inShort(Math.ceil(secondsLeftOf(timer)))}</p>
    ${bar({ label: 'הזמן שעבר', value: timer.seconds - secondsLeftOf(timer), max: timer.seconds, tone: 'good' })}
    ${timer.weight ? html`<p><span class="quiet">המשקל לסט</span><br><b class="num big">${timer.weight} ק״ג</b></p>` : nothing}
    <div class="buttons">
      <button class="button tall" @click=${() => timer.dialog?.close()}>ביטול</button>
      <button class="button main tall" @click=${() => askReps(timer)}>סיימתי</button>
    </div>
  </section>`

/**
 * Typed repetitions become whole and not negative: 8.7 is kept as 8, and -3 as 0. Closing with the
 * second button stores nothing.
 */
const question = (timer: WorkTimer): TemplateResult => html`
  <form novalidate @submit=${(event: Event) => {
    event.preventDefault()
    save(timer)
  }}>
    <span class="num huge" aria-hidden="true">✅</span>
    <h2>הזמן נגמר!</h2>
    ${numberField({
      label: 'כמה חזרות עשית?',
      whole: true,
      placeholder: '0',
      value: timer.reps,
      error: timer.error,
      input(reps) {
        timer.reps = reps === null ? null : Math.max(0, Math.trunc(reps))
        timer.error = ''
        draw(timer)
      },
    })}
    ${numberField({
      label: 'משקל (ק״ג)',
      value: timer.weight,
      input(weight) {
        timer.weight = weight === null ? null : Math.max(0, weight)
        draw(timer)
      },
    })}
    <button class="button main tall wide">שמור וסמן סט ✓</button>
    <button type="button" class="button bare wide" @click=${() => timer.dialog?.close()}>אמלא אחר כך</button>
  </form>`

/** Returns "45", or from a minute on "1:30". */
const inShort = (seconds: number): string => (seconds < 60 ? String(seconds) : clock(seconds))
