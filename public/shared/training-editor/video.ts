/** An exercise's demo video in the editor: its thumbnail, the matched name, and uploading a missing one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameKey } from '../../../domain/training/exercise-library.ts'
import { needsVideo, resolveExerciseMedia, withOwnVideos } from '../../../domain/training/exercise-media.ts'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { safeVideoAddress } from '../../../domain/training/video-address.ts'
import { noVideoIcon, playIcon } from '../../ui/icons.ts'
import { changePlan, type EditedPlan, latest, latestExercise } from './plan.ts'

/** The video's thumbnail. `look` opens the preview. */
export function mediaTile({ page }: EditedPlan, exercise: Exercise, look: () => void): TemplateResult {
  const media = resolveExerciseMedia(exercise, page.library.now())
  if (!media) {
    const title = page.library.isWhole() ? 'לא נמצאה התאמת סרטון' : nothing
    return html`<span class="video none" title=${title}>${noVideoIcon}</span>`
  }
  const how = media.source === 'auto' ? 'התאמה אוטומטית' : page.isOwn ? 'הבחירה שלך' : 'נבחר ע״י המאמן'
  const title = `לחץ לתצוגה מקדימה — ${media.label} (${how})`
  const thumb = safeVideoAddress(media.thumb)
  return html`
    <button
      class=${`video ${media.source} ${media.video ? '' : 'none'}`} title=${title} aria-label=${title} @click=${look}
    >${thumb ? html`<img src=${thumb} alt="" loading="lazy">` : nothing}${playIcon}</button>`
}

/**
 * Shows which library exercise the video and cues come from, if its name differs: matching by similar names can pick the
 * wrong one.
 */
export function matchedWith({ page }: EditedPlan, exercise: Exercise): TemplateResult | typeof nothing {
  const media = resolveExerciseMedia(exercise, page.library.now())
  if (!media || nameKey(media.label) === nameKey(exercise.name)) return nothing
  return html`<small class="match clip quiet">${media.source === 'auto' ? '🔎' : '🎬'} הדגמה: <bdi>${media.label}</bdi></small>`
}

/**
 * Returns a function that uploads a video and resolves to whether the exercise has one now. Null if the exercise already
 * has a video or may have one in a part of the library that is missing, or if the user can't add one here.
 */
export function videoUpload(plan: EditedPlan, day: Day, exercise: Exercise): (() => Promise<boolean>) | null {
  const { page } = plan
  const { addVideo } = page
  if (!addVideo || !page.mayEdit() || !page.library.isWhole()) return null
  if (!needsVideo(exercise, page.library.now())) return null
  return async () => {
    if (!(await addVideo(latestExercise(plan, exercise), latest(plan, day).muscles[0] ?? ''))) return false
    // Exercises find the new video by name. Those that an earlier save linked to the exercise without a video must
    // be linked to the new one, or they would keep asking for a video. The trainee gets it with the next save.
    changePlan(plan, (now) => ({ ...now, active: withOwnVideos(now.active, page.library.now()) }))
    return true
  }
}
