/** Renders one exercise of the open workout: its buttons, instructions and sets. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { coachSetLabel } from '../../../../domain/training/sets.ts'
import { restText } from '../../../../domain/training/times.ts'
import type { SessionExercise } from '../../../../domain/training/workout-session.ts'
import { press } from '../../../ui/button.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { hasCoach, isSelfServe } from '../../coach.ts'
import { app } from '../../state.ts'
import { notesButton, targetReminders } from '../exercise-notes/in-workout.ts'
import { demoButton } from '../exercises/demo.ts'
import { swapButton } from '../exercises/swap.ts'
import { TECHNIQUES } from '../plan/techniques.ts'
import { live } from './live.ts'
import { setRow } from './set-row.ts'
import { attachSetVideo } from './videos.ts'

/** `turns`: the position of each set in the order of the whole workout. */
export function exerciseView(
  exercise: SessionExercise,
  exerciseIndex: number,
  turns: readonly number[],
): TemplateResult {
  const { name, overloadTip: tip, technique, description, restTime, sets } = exercise
  // Without a coach, nobody reviews the video. Until the trainee's row has loaded, `hasCoach` is false for everybody.
  const mayRecord = !app.clientData || hasCoach()
  // `exerciseIndex` and `number` count from 0, and only the heading adds 1. `turns` needs an entry
  // for each of the sets, in the same order, because the row takes its turn by the same index. A
  // technique that has no entry in `TECHNIQUES` gives undefined, which lit renders as nothing.
  return html`
    <article class="exercise">
      <header><small class="quiet">תרגיל ${exerciseIndex + 1}</small><h3><bdi>${name}</bdi></h3></header>
      <div class="tools">
        ${demoButton(exercise)}${swapButton(exercise, exerciseIndex)}${notesButton(exercise)}
        ${mayRecord ? videoButton(exerciseIndex) : nothing}
      </div>
      ${targetReminders(exercise)}
      ${tip ? html`<p class=${`tone ${tip.tone}`}>${tip.icon} עומס מתקדם: ${tip.text}</p>` : nothing}
      ${TECHNIQUES[technique ?? '']}
      ${description ? html`<p class="lines">${description}</p>` : nothing}
      <p class="quiet">⏱ מנוחה בין סטים: ${restText(restTime)}</p>
      <ol>
        <li class="set quiet" aria-hidden="true"><i></i><small>ק"ג</small><small>חזרות</small></li>
        ${sets.map((set, number) =>
          setRow({ set, exerciseIndex, number, label: coachSetLabel(sets, number), turn: turns[number]! }),
        )}
      </ol>
    </article>`
}

/**
 * Videos are kept under the index of their exercise, not of a set, so an exercise has one at most.
 * They wait in the live workout and are uploaded after its log has been stored.
 */
function videoButton(exerciseIndex: number): TemplateResult {
  // Read at each render, so the tick shows only once the view is drawn again after a video was
  // attached. Without a live workout this is undefined, and the button looks as if nothing was
  // recorded.
  const hasVideo = live.workout?.videos.has(exerciseIndex)
  const record = async () => {
    const [file] = await chooseFiles({ accept: 'video/*', byCamera: true })
    // If no file was chosen, `file` is undefined and the workout stays as it was, including a
    // video attached before.
    if (file) attachSetVideo(exerciseIndex, file)
  }
  // The button stays usable when there is a video. Its title mentions the coach's check only to
  // trainees who aren't self-serve.
  return html`
    <button class=${`button ${hasVideo ? 'recorded' : ''}`} title=${`צלם סט ${isSelfServe() ? '' : 'לבדיקת המאמן '}(עד סרטון אחד לתרגיל)`} @click=${press(record)}>
      ${hasVideo ? '🎥 ✓' : '🎥 תיעוד'}
    </button>`
}
