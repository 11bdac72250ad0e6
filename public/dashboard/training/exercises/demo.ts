/** Shows how to do an exercise: a video, or pictures of its start and end, and cues. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { exerciseById } from '../../../../domain/training/exercise-match.ts'
import { cuesOf, demoIdOf, NO_DEMO } from '../../../../domain/training/exercise-media.ts'
import type { TraineeExercise } from '../../../../domain/training/trainee-library.ts'
import { safeVideoAddress } from '../../../../domain/training/video-address.ts'
import type { SessionExercise } from '../../../../domain/training/workout-session.ts'
import { cuesView, demoVideo, stopDemoVideo } from '../../../shared/exercises/demo-video.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { exerciseDB, findExercise, withExercises } from './library.ts'
import './demo.css'

/**
 * Only the fields that a demo needs, so that it can also be opened for something that isn't part
 * of a session.
 */
type Shown = Pick<SessionExercise, 'name' | 'video_url' | 'demo_ex_id' | 'cues'>

export const demoButton = (exercise: SessionExercise): TemplateResult => html`
  <button class="button" @click=${press(() => openDemo(exercise))}>הדגמה ▶</button>`

/**
 * `broken` lives as long as this sheet. Opening the demo again tries a failed video once more.
 */
export function openDemo(exercise: Shown): void {
  /** Videos that failed to load, for instance offline. */
  const broken = new Set<string>()
  const sheet = openSheet({ title: exercise.name }, () => view(exercise, broken))
  // Runs however the sheet was closed, so the video doesn't go on after it.
  void sheet.closed.then(stopDemoVideo)
}

/**
 * `NO_DEMO` rules out any record, even one that would match by name. Otherwise the record found by
 * the demo id wins, and the name is the fallback.
 */
function traineeExerciseOf(exercise: Shown): TraineeExercise | undefined {
  if (exercise.demo_ex_id === NO_DEMO) return undefined
  const { all } = exerciseDB()
  return exerciseById(demoIdOf(exercise, all), all) ?? findExercise(exercise.name)
}

/**
 * The id of the record that was found replaces the exercise's own, so the cues belong to the same
 * record as the muscles and pictures, even if it was found by name.
 */
function view(exercise: Shown, broken: Set<string>): TemplateResult {
  const record = traineeExerciseOf(exercise)
  const muscles = record?.muscles.join(' · ')
  return html`
    ${muscles ? html`<p class="quiet">${muscles}</p>` : nothing}
    ${media(exercise, record, broken)}
    ${cuesView(cuesOf(record ? { ...exercise, demo_ex_id: record.id } : exercise, exerciseDB().all))}`
}

/**
 * Prefers the exercise's own video to the one in the library, then pictures, then a message. A
 * video in `broken` is passed over.
 */
function media(exercise: Shown, record: TraineeExercise | undefined, broken: Set<string>): unknown {
  const video = safeVideoAddress(exercise.video_url) || safeVideoAddress(record?.video)
  if (video && !broken.has(video))
    return demoVideo(video, exercise.name, () => {
      // The redraw runs this function again, which now skips the video and goes on to the
      // pictures.
      broken.add(video)
      changed()
    })
  const pictures = (record?.images ?? []).slice(0, 2).map(safeVideoAddress).filter(Boolean)
  if (pictures.length)
    return html`<div class="demo-pictures">${pictures.map(
      (address, i) =>
        html`<figure><img src=${address} alt=""><figcaption>${['התחלה', 'סיום'][i]}</figcaption></figure>`,
    )}</div>`
  // Reached only if there is a video, it failed, and there are no pictures to show instead.
  if (video) return empty({ icon: '🎬', text: 'הסרטון לא נטען', more: 'בדוק את החיבור לאינטרנט' })
  const none = () => empty({ icon: '🎬', text: 'אין סרטון זמין לתרגיל זה' })
  // Without a record, the library may just not have loaded yet. `withExercises` then shows the
  // loading state or the error, and says that there is no video only once the exercise file is
  // there.
  return record ? none() : withExercises(none)
}
