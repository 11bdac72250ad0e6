/** Sends workouts that were finished offline. Until they are sent, the home screen lists them. */
import { html, type TemplateResult } from 'lit-html'
import { whenOnline } from '../../../device/connection.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { finishedWorkouts } from './kept.ts'
import { waitingText, waitingWorkouts } from './live.ts'

export const waitingLine: AppSection = { id: 'hl-waiting', view }

function view(): TemplateResult | null {
  const waiting = waitingWorkouts()
  if (!waiting.length) return null
  const names = waiting.map(({ session }) => session.dayName || 'אימון')
  const note = html`<b><bdi>${names.join(' · ')}</bdi></b><small>${waitingText(waiting)}</small>`
  return homeLine({ id: 'hl-waiting', icon: '⏳', note })
}

/** Needs only the trainee's email. So it works even if the rest of the app can't start. */
export async function sendWaiting(): Promise<void> {
  if (!finishedWorkouts().length) return
  const code = await import('./finish.ts').catch(() => null)
  if (code) void code.sendFinished()
  else whenOnline(sendWaiting)
}
