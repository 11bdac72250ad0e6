/** Shows an exercise: its video, its muscles, and the cues. */
import { html, nothing } from 'lit-html'
import type { ShownExercise } from '../../domain/training/exercise-filters.ts'
import { safeVideoAddress } from '../../domain/training/video-address.ts'
import { cuesView, demoVideo, stopDemoVideo } from '../shared/exercises/demo-video.ts'
import { changed } from '../ui/draw.ts'
import { empty } from '../ui/loading.ts'
import { openSheet } from '../ui/sheet.ts'

export function openExerciseDemo({ name, english, all_muscles, video, cues }: ShownExercise): void {
  const address = safeVideoAddress(video)
  // Belongs to this opening of the sheet, so opening the exercise again tries the video again.
  let isBroken = false
  const miss = () => {
    isBroken = true
    changed()
  }
  const note = html`${english ? html`<bdi dir="ltr">${english}</bdi> · ` : nothing}${all_muscles}`
  // A function, so that each draw reads `isBroken` anew. A video that fails gives way to the
  // advice about the connection; an exercise without a usable address gets the other message.
  const sheet = openSheet({ title: name, note }, () => [
    address && !isBroken
      ? demoVideo(address, name, miss)
      : address
        ? empty({ icon: '🎬', text: 'הסרטון לא נטען', more: 'בדוק את החיבור לאינטרנט' })
        : html`<p class="quiet">אין סרטון זמין לתרגיל זה</p>`,
    cuesView(cues),
  ])
  // Stops the video once the sheet has closed; nothing here waits for it.
  void sheet.closed.then(stopDemoVideo)
}
