/** The history tab: the trainee's strength over time, and a journal of the newest workouts. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { loggedWorkout } from '../../../shared/logged-workout/logged-workout.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { fold } from '../../../ui/fold.ts'
import { eachRow } from '../../../ui/list-row.ts'
import type { AppSection } from '../../parts.ts'
import { logs, readLogs } from '../../read.ts'
import { app, type WorkoutLog } from '../../state.ts'
import { loadExerciseNotes } from '../exercise-notes/marks.ts'
import { loadPainfulWorkouts } from '../exercise-notes/pain.ts'
import { strengthChart } from './strength.ts'

export const historySection: AppSection = { id: 'history-section', view }

/**
 * Older workouts stay behind the control that `firstFew` returns as `more`.
 */
const SHOWN_FIRST = 10
/** The ids of the workouts that are open in the list. */
const open = new Set<number>()

function view(): TemplateResult {
  return html`<div id="history-section" class="stack">${logs.view(app, 'האימונים לא נטענו', history, 5)}</div>`
}

/**
 * The chart is drawn even without workouts, since it has its own text for that case.
 */
const history = (workouts: readonly WorkoutLog[]): TemplateResult => html`
  ${strengthChart()}
  <h2>יומן אימונים</h2>
  ${
    workouts.length
      ? journal(workouts)
      : html`<p class="quiet">עדיין לא תועד אימון — לחץ "▶ החל אימון" על כל יום אימון</p>`
  }`

function journal(workouts: readonly WorkoutLog[]): unknown {
  const { shown, more } = firstFew(historySection, workouts, SHOWN_FIRST, 'אימונים')
  return [html`<div class="surface workout-journal">${eachRow(shown, workout)}</div>`, more]
}

/**
 * Whether a row is open is held in `open` by the log's id, not by its place in the list. So the
 * right rows stay open when a deletion or a reload moves the others.
 */
const workout = (log: WorkoutLog): TemplateResult =>
  fold({
    id: `workout-${log.id}`,
    level: 3,
    title: html`<b>${date(log.log_date)}</b><small dir="auto">${log.day_name}</small>`,
    held: { isOpen: open.has(log.id), toggle: () => toggle(log.id) },
    body: () =>
      loggedWorkout(
        log,
        html`<button class="button bare" @click=${press(() => deleteLog(log.id))}>מחק</button>`,
      ),
  })

/**
 * `delete` returns true if the id was in the set, so one call both closes an open row and tells
 * whether a closed one must be opened. The set is a plain one, so the redraw has to be requested.
 */
function toggle(id: number): void {
  if (!open.delete(id)) open.add(id)
  changed()
}

/** Deletes a log. It disappears at once, and the reload then adds the next older workout to the list. */
async function deleteLog(id: number): Promise<void> {
  // Without a confirmation, neither the database nor the list is touched.
  if (!(await ask('למחוק תיעוד זה?', { yes: 'מחק', danger: true }))) return
  const answer = await sb.from('workout_logs').delete().eq('id', id).returning('id')
  if (succeeded(answer, 'התיעוד לא נמחק')) {
    // Only after the database has accepted the deletion, so a failed one leaves the row in place.
    logs.change(app, (all) => all.filter((log) => log.id !== id))
    void loadExerciseNotes() // without the workout's records
  }
  // Also runs after a failed deletion, which brings the list back in line with what is stored.
  await Promise.all([readLogs(), loadPainfulWorkouts()])
}
