/**
 * Sends workouts that were finished offline. The app tries it at each start, and when the connection is back. Until
 * they are sent, the home screen lists them.
 */
import { html, type TemplateResult } from 'lit-html'
import { whenOnline } from '../../../device/connection.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { finishedWorkouts, WAITS } from './kept.ts'
import { waitingWorkouts } from './live.ts'

export const waitingLine: AppSection = { id: 'hl-waiting', view }

function view(): TemplateResult | null {
  const names = waitingWorkouts().map(({ session }) => session.dayName || 'אימון')
  if (!names.length) return null
  const note = html`<b><bdi>${names.join(' · ')}</bdi></b><small>${WAITS}</small>`
  return homeLine({ id: 'hl-waiting', icon: '⏳', note })
}

/** Needs only the trainee's email. So it works even if the rest of the app can't start. */
export async function sendWaiting(): Promise<void> {
  if (!finishedWorkouts().length) return
  const code = await import('./finish.ts').catch(() => null)
  if (code) void code.sendFinished()
  else whenOnline(sendWaiting)
}
