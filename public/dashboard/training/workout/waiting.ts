/** A workout that ended without a line goes out by itself: at each start, and as soon as there is one. */
import { html, type TemplateResult } from 'lit-html'
import { whenLineIsBack } from '../../../device/line.ts'
import type { Place } from '../../place.ts'
import { finishedWorkouts, WAITS } from './kept.ts'
import { waitingWorkouts } from './live.ts'

export const waitingLines: Place = {
  id: 'hl-waiting',
  view: () =>
    waitingWorkouts().length ? html`${waitingWorkouts().map(({ session }) => line(session.dayName))}` : null,
}

const line = (dayName: string): TemplateResult => html`
  <p class="home-line" role="status">
    <i aria-hidden="true">⏳</i>
    <span class="grow"><b><bdi>${dayName || 'אימון'}</bdi></b><small>${WAITS}</small></span>
  </p>`

/** Whatever else becomes of the start. */
export async function sendWaiting(): Promise<void> {
  if (!finishedWorkouts().length) return
  const code = await import('./finish.ts').catch(() => null)
  if (code) void code.sendFinished()
  else whenLineIsBack(sendWaiting)
}
