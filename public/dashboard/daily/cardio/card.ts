/** Shows today's cardio and the coach's target on a heart-shaped clock. A tap starts or stops it. */
import { html, svg, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { foldCard } from '../../../ui/fold.ts'
import { skeleton } from '../../../ui/loading.ts'
import { ticking } from '../../../ui/ticking.ts'
import type { AppSection } from '../../parts.ts'
import { cardioFigures, cardioReading, cardioTarget, toggleCardio, withCardio } from './clock.ts'
import './cardio.css'

/**
 * Draws from two readings of one clock: the coach's target decides whether there is a card, and
 * the state of today's row decides what it holds. Summary and body both take their numbers from
 * cardioFigures and keep none themselves. A press goes to toggleCardio, which changes the row, and
 * the next draw shows the result.
 */
export const cardioCard: AppSection = { id: 'cardio-card', view }

/**
 * The target is tested first because cardioReading also begins the load, so without a target
 * nothing is read. It also keeps cardioFigures from dividing by a target of 0.
 */
function view(): TemplateResult | null {
  if (!cardioTarget()) return null
  return foldCard({
    id: 'cardio-card',
    icon: '❤️',
    title: 'אירובי היום',
    summary: cardioReading() === 'read' ? html`${ticking(gist)}` : '',
    body: () => withCardio('האירובי של היום לא נטען', today),
  })
}

/**
 * With 754 seconds and a target of 30, a running clock gives "12:34" and a stopped one "12/30".
 * Running wins over done, so the time stays visible past the target.
 */
function gist(): TemplateResult {
  const { isRunning, isDone, text, minutes, target } = cardioFigures()
  if (isRunning) return html`<b class="tone accent"><bdi dir="ltr">${text}</bdi></b>`
  return html`<b class=${isDone ? 'tone good' : ''}><bdi dir="ltr">${minutes}/${target}</bdi></b> דקות`
}

const today = () => (cardioReading() === 'loading' ? skeleton() : html`${ticking(clock)}`)

/**
 * Here done wins over running in the text: past the target it says so even while the clock counts,
 * but the dial and its label still offer to stop.
 */
function clock(): TemplateResult {
  const figures = cardioFigures()
  const { isRunning, isDone, minutes, target, text, tone } = figures
  return html`
    <div class=${`row ${tone}`}>
      <button
        type="button" class=${`dial ${isRunning ? 'running' : ''}`}
        aria-label=${`${isRunning ? 'עצור ספירת אירובי' : 'התחל ספירת אירובי'} ${text}`} @click=${press(toggleCardio)}
      >${clockFace(figures)}</button>
      <div class="grow">
        <p><b class=${`num huge ${isDone ? 'tone' : ''}`}>${minutes}</b> <span class="quiet">/ ${target} דקות</span></p>
        <p class="tone">
          ${isDone ? '✓ היעד הושלם' : isRunning ? '● סופר עכשיו — לחץ על השעון לעצירה' : 'לחץ על השעון כדי להתחיל'}
        </p>
      </div>
    </div>`
}

/** A heart with the dial inside, in a box of 120 × 120. */
const HEART = 'M60 106C38 89 6 68 6 39A27 27 0 0 1 60 31A27 27 0 0 1 114 39C114 68 82 89 60 106Z'

/** Draws the completed part of the target around the dial, clockwise from the top. */
const arc = (share: number) => svg`
  <circle class="rim" cx="60" cy="51" r="20" />
  ${
    share > 0
      ? svg`<circle
          cx="60" cy="51" r="20" pathLength="100" transform="rotate(-90 60 51)" stroke-dasharray=${`${share * 100} 100`}
        />`
      : ''
  }`

/**
 * Numeral, x and y, set around the dial's centre at 60, 51. They fit the hand: 900 seconds turn it
 * by 90 degrees, to the 3.
 */
const NUMERALS = [
  [12, 60, 38.5],
  [3, 74.5, 52.5],
  [6, 60, 66.5],
  [9, 45.5, 52.5],
] as const

/** Draws the clock. Its only hand turns once an hour. */
const clockFace = ({ share, seconds, text }: ReturnType<typeof cardioFigures>): TemplateResult => html`
  <svg viewBox="0 0 120 120" width="112" height="112" aria-hidden="true">
    ${svg`
      <path class="heart" d=${HEART} />
      ${arc(share)}
      ${NUMERALS.map(([numeral, x, y]) => svg`<text class="numeral" x=${x} y=${y}>${numeral}</text>`)}
      <line class="hand" x1="60" y1="51" x2="60" y2="39" transform=${`rotate(${((seconds % 3600) / 3600) * 360} 60 51)`} />
      <circle class="pin" cx="60" cy="51" r="2" />
      <text class="time" x="60" y="89">${text}</text>`}
  </svg>`
