/** What an exercise shows of its film, and how whoever writes the plan adds one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameKey } from '../../../domain/training/exercise-library.ts'
import { exNeedsVideo, resolveExerciseMedia, withOwnVideos } from '../../../domain/training/exercise-media.ts'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { safeVideoAddress } from '../../../domain/training/video-address.ts'
import { noFilmIcon, playIcon } from '../../ui/icons.ts'
import { changePlan, type EditedPlan, latest } from './plan.ts'

/** `look`: opens the film that the trainee will see. */
export function mediaTile({ page }: EditedPlan, exercise: Exercise, look: () => void): TemplateResult {
  const media = resolveExerciseMedia(exercise, page.library())
  if (!media) return html`<span class="film none" title="לא נמצאה התאמת סרטון">${noFilmIcon}</span>`
  const how = media.source === 'auto' ? 'התאמה אוטומטית' : 'נבחר ע״י המאמן'
  const title = `לחץ לתצוגה מקדימה — ${media.label} (${how})`
  const thumb = safeVideoAddress(media.thumb)
  return html`
    <button
      class=${`film ${media.source} ${media.video ? '' : 'none'}`} title=${title} aria-label=${title} @click=${look}
    >${thumb ? html`<img src=${thumb} alt="" loading="lazy">` : nothing}${playIcon}</button>`
}

/**
 * Names the exercise whose film and cues the trainee gets, where it is called otherwise: a likeness of names may
 * have found a wrong one.
 */
export function matchedWith({ page }: EditedPlan, exercise: Exercise): TemplateResult | typeof nothing {
  const media = resolveExerciseMedia(exercise, page.library())
  if (!media || nameKey(media.label) === nameKey(exercise.name)) return nothing
  return html`<small class="match clip quiet">${media.source === 'auto' ? '🔎' : '🎬'} הדגמה: <bdi>${media.label}</bdi></small>`
}

/** Adds a film, and says whether there is one now. Null: the exercise has one, or nobody may add any here. */
export function filming(plan: EditedPlan, day: Day, exercise: Exercise): (() => Promise<boolean>) | null {
  const { page } = plan
  const { addFilm } = page
  if (!addFilm || !page.mayEdit() || !exNeedsVideo(exercise, page.library())) return null
  return async () => {
    if (!(await addFilm(exercise, latest(plan, day).muscles[0] ?? ''))) return false
    // Exercises find the new film by their name. Those that a save had pinned to the film-less record of that name
    // are pointed at it, or they would go on asking for a film. The trainee gets it with the next save.
    changePlan(plan, (now) => ({ ...now, active: withOwnVideos(now.active, page.library()) }))
    return true
  }
}
