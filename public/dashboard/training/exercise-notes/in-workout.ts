/** The parts of the journal in the live workout: the button that opens it, and the trainee's open targets. */
import { html, type TemplateResult } from 'lit-html'
import type { SessionExercise, SessionSet } from '../../../../domain/training/workout-session.ts'
import { press } from '../../../ui/button.ts'
import { toast } from '../../../ui/toast.ts'
import { exerciseNoteButton } from './button.ts'
import { forgetTarget, openTargets } from './marks.ts'
import { changeNote } from './rows.ts'
import './in-workout.css'

/** Suggests the last entered set as the text of a new note. */
export const notesButton = ({ name, sets }: SessionExercise): TemplateResult =>
  exerciseNoteButton(name, lastEntered(sets))

const written = (typed: string): string => (Number.parseFloat(typed) > 0 ? typed : '')

function lastEntered(sets: readonly SessionSet[]): string {
  const last = sets.findLast(({ weight, reps, done_as }) => !done_as && (written(weight) || written(reps)))
  return last ? `${last.weight || 0}×${last.reps || 0}` : ''
}

export const targetReminders = ({ name }: SessionExercise): TemplateResult[] =>
  openTargets(name).map(
    ({ id, note }) => html`
      <p class="row own-target">
        <span class="grow lines">🎯 <b>בפעם הבאה:</b> <bdi>${note}</bdi></span>
        <button class="button" @click=${press(() => markTargetDone(id))}>✓ ביצעתי</button>
      </p>`,
  )

async function markTargetDone(id: number): Promise<void> {
  if (!(await changeNote(id, { done: true }))) return
  forgetTarget(id)
  toast('כל הכבוד! יעד הושלם 💪')
}
