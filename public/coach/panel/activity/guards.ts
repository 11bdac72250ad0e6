/** Discourages leaks of trainees' data: a watermark shows the coach's address, and copying is recorded. */
import { html } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { draw } from '../../../ui/draw.ts'
import { isWatched, sendActivity, trackActivity } from '../../activity.ts'
import { panel } from '../../state.ts'
import './watermark.css'

/**
 * A selection of exactly 40 characters goes unrecorded; 41 is the first length that counts.
 */
const LONG_COPY = 40

/** Call once per page, when the coach is known. */
export function watchForCopying(): void {
  // This check comes before everything else, so a coach who isn't watched gets neither the
  // watermark nor any of the listeners.
  if (!isWatched()) return
  drawWatermark(`${panel.coachEmail} · ${currentDay()}`)

  document.addEventListener('copy', () => {
    const chars = String(getSelection()).length
    if (chars > LONG_COPY) trackActivity('copy', { chars }, 'warn')
  })
  addEventListener('beforeprint', () => trackActivity('print', {}, 'warn'))
  document.getElementById('main-area')?.addEventListener('contextmenu', () => trackActivity('context_menu'))

  // The event fires when the page is hidden and again when it is shown; `document.hidden` lets
  // only the first of these send.
  document.addEventListener('visibilitychange', () => document.hidden && void sendActivity())
  addEventListener('pagehide', () => void sendActivity())
}

function drawWatermark(text: string): void {
  const mark = document.createElement('div')
  mark.className = 'watermark'
  // Keeps screen readers from reading the same text sixty times.
  mark.ariaHidden = 'true'
  draw(mark, html`<div>${Array.from({ length: 60 }, () => html`<span dir="ltr">${text}</span>`)}</div>`)
  document.body.append(mark)
}
