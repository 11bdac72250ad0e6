/** Home: the cardio clock, in one press. */
import { html, svg, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { bar } from '../../../ui/progress.ts'
import { ticking } from '../../../ui/ticking.ts'
import type { Place } from '../../place.ts'
import { cardioIsRunning, cardioReading, cardioTarget, loadCardio, toggleCardio } from './clock.ts'
import { cardioFigures } from './figures.ts'
import { arc, HEART } from './heart.ts'
import './strip.css'

export const cardioStrip: Place = { id: 'hl-cardio', view }

function view(): TemplateResult | null {
  if (!cardioTarget()) return null
  if (cardioReading() !== 'read') return unread()
  const isRunning = cardioIsRunning()
  return html`
    <button id="hl-cardio" class=${`card ${isRunning ? 'running' : ''}`} @click=${press(toggleCardio)}>
      <span class="unseen">${isRunning ? 'עצור ספירת אירובי' : 'התחל ספירת אירובי'}</span>
      ${isRunning ? ticking(content) : content()}
    </button>`
}

const unread = (): TemplateResult => html`
  <button id="hl-cardio" class="card" ?disabled=${cardioReading() === 'loading'} @click=${press(loadCardio)}>
    <span class="row">
      <span class="emblem" aria-hidden="true">❤️</span>
      <span class="grow"><b class="num big">—</b> <span class="quiet">דקות אירובי</span></span>
      ${cardioReading() === 'failed' ? html`<span class="chip">לא נטען · נסה שוב</span>` : ''}
    </span>
  </button>`

function content(): TemplateResult {
  const { isRunning, text, minutes, target, share, tone } = cardioFigures()
  return html`
    <span class=${`row ${tone}`}>
      <span class="emblem">
        <svg viewBox="0 0 120 120" width="34" height="34" aria-hidden="true">
          ${svg`<path d=${HEART} />${arc(share)}`}
        </svg>
      </span>
      <span class="grow stack tight">
        <span><b class="num big" dir="ltr">${isRunning ? text : `${minutes}/${target}`}</b> <span class="quiet">דקות אירובי</span></span>
        ${bar({ label: 'אירובי', value: share * 100, tone })}
      </span>
    </span>`
}
