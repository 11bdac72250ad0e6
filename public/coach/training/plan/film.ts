/** What an exercise shows of its film, and what becomes of the plan when it gets another one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameKey } from '../../../../domain/training/exercise-library.ts'
import { resolveExerciseMedia, withOwnVideos } from '../../../../domain/training/exercise-media.ts'
import type { Day, Exercise } from '../../../../domain/training/plan.ts'
import { safeVideoAddress } from '../../../../domain/training/video-address.ts'
import { playIcon } from '../../../ui/icons.ts'
import { previewExerciseMedia } from '../exercises/demo.ts'
import { exerciseLibrary } from '../exercises/library.ts'
import type { FilmUse } from '../exercises/upload.ts'
import { changeExercise, changePlan, latest } from './plan.ts'

export const filmUse = (day: Day, exercise: Exercise): FilmUse => ({
  muscle: latest(day).muscles[0] ?? '',
  choose: (demo) => changeExercise(exercise, (now) => ({ ...now, ...demo })),
  /**
   * Exercises find the new film by their name. Those that a save had pinned to the film-less record of that name
   * are pointed at it, or they would go on asking for a film. The trainee gets it with the next save.
   */
  uploaded: () => changePlan((plan) => ({ ...plan, active: withOwnVideos(plan.active, exerciseLibrary()) })),
})

export function mediaTile(day: Day, exercise: Exercise): TemplateResult {
  const media = resolveExerciseMedia(exercise, exerciseLibrary())
  if (!media) return html`<span class="film none" title="לא נמצאה התאמת סרטון">✕</span>`
  const how = media.source === 'auto' ? 'התאמה אוטומטית' : 'נבחר ע״י המאמן'
  const title = `לחץ לתצוגה מקדימה — ${media.label} (${how})`
  const thumb = safeVideoAddress(media.thumb)
  return html`
    <button
      class=${`film ${media.source} ${media.video ? '' : 'none'}`} title=${title} aria-label=${title}
      @click=${() => previewExerciseMedia(exercise, filmUse(day, exercise))}
    >${thumb ? html`<img src=${thumb} alt="" loading="lazy">` : nothing}${playIcon}</button>`
}

/**
 * Names the exercise whose film and cues the trainee gets, where it is called otherwise: a likeness of names may
 * have found a wrong one.
 */
export function matchedWith(exercise: Exercise): TemplateResult | typeof nothing {
  const media = resolveExerciseMedia(exercise, exerciseLibrary())
  if (!media || nameKey(media.label) === nameKey(exercise.name)) return nothing
  return html`<small class="match clip quiet">${media.source === 'auto' ? '🔎' : '🎬'} הדגמה: <bdi>${media.label}</bdi></small>`
}
