/** What an exercise shows of its film, and the buttons that give it one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameKey } from '../../../domain/training/exercise-library.ts'
import { exNeedsVideo, resolveExerciseMedia } from '../../../domain/training/exercise-media.ts'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { safeVideoAddress } from '../../../domain/training/video-address.ts'
import { press } from '../../ui/button.ts'
import { playIcon } from '../../ui/icons.ts'
import { type Demo, openDemoPicker, previewExerciseMedia } from '../exercises/demo.ts'
import { exerciseLibrary } from '../exercises/library.ts'
import { coachExNoteBtn } from '../exercises/notes.ts'
import { pickExerciseVideo } from '../exercises/upload.ts'
import { panel } from '../state.ts'
import { editable } from './editable.ts'
import { changeExercise, latest } from './plan.ts'

/**
 * Takes the exercise while drawing and the film later, when the coach decides. The film's fields
 * are laid over the exercise as it is by then, so a name or tip typed in between is kept.
 */
const choose = (exercise: Exercise) => (demo: Demo) =>
  changeExercise(exercise, (now) => ({ ...now, ...demo }))

/** The muscle under which a film is filed that the coach adds. */
const muscleOf = (day: Day): string => latest(day).muscles[0] ?? ''

/**
 * Shows one of three things: a cross when nothing matches, a button marked 'none' when there is a
 * match without a film, and otherwise a button with the film. Both buttons open the preview, which
 * explains a missing film itself.
 */
export function mediaTile(day: Day, exercise: Exercise): TemplateResult {
  const media = resolveExerciseMedia(exercise, exerciseLibrary())
  // A plain span and not a button, because previewExerciseMedia does nothing for an exercise that
  // resolves to no media.
  if (!media) return html`<span class="film none" title="לא נמצאה התאמת סרטון">✕</span>`
  const how = media.source === 'auto' ? 'התאמה אוטומטית' : 'נבחר ע״י המאמן'
  const title = `לחץ לתצוגה מקדימה — ${media.label} (${how})`
  // When no usable thumbnail address comes back the image is left out, but the play icon remains,
  // so the button is not blank.
  const thumb = safeVideoAddress(media.thumb)
  return html`
    <button
      class=${`film ${media.source} ${media.video ? '' : 'none'}`} title=${title} aria-label=${title}
      @click=${() => previewExerciseMedia(exercise, choose(exercise), muscleOf(day))}
    >${thumb ? html`<img src=${thumb} alt="" loading="lazy">` : nothing}${playIcon}</button>`
}

/**
 * Names the exercise whose film and cues the trainee gets, where it is called otherwise: a likeness of names may
 * have found a wrong one.
 */
export function matchedWith(exercise: Exercise): TemplateResult | typeof nothing {
  // Resolved by the same call as in mediaTile, so the name given here belongs to the film that the
  // tile shows.
  const media = resolveExerciseMedia(exercise, exerciseLibrary())
  // Both names are compared by nameKey, so differences that it levels out do not bring up a line
  // that only repeats the exercise's name.
  if (!media || nameKey(media.label) === nameKey(exercise.name)) return nothing
  return html`<small class="match clip quiet">${media.source === 'auto' ? '🔎' : '🎬'} הדגמה: <bdi>${media.label}</bdi></small>`
}

/**
 * Choosing and uploading are wrapped in editable, while the notes button is not, as reading notes
 * takes no right to edit. Self mode drops both notes and upload. The day's muscle is looked up
 * inside the click handlers, so a muscle changed after the drawing still counts.
 */
export const demoButtons = (day: Day, exercise: Exercise): TemplateResult => html`
  ${editable(html`
    <button
      class=${`button small ${exercise.video_url ? 'chosen' : ''}`} title=${exercise.video_url || 'לא הוגדרה הדגמה'}
      @click=${() => openDemoPicker(exercise, choose(exercise), muscleOf(day))}
    >${exercise.video_url ? '🎬 הדגמה ✓' : '🎬 הדגמה'}</button>`)}
  ${panel.selfMode ? nothing : coachExNoteBtn(exercise.name)}
  ${
    !panel.selfMode && exNeedsVideo(exercise, exerciseLibrary())
      ? editable(html`
        <button
          class="button small icon" title="אין סרטון לתרגיל הזה — העלה אחד והוא יישמר במאגר שלך"
          aria-label="העלה סרטון לתרגיל" @click=${press(() => pickExerciseVideo(exercise, muscleOf(day)))}
        >🎬+</button>`)
      : nothing
  }`
