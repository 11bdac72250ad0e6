/** The home screen's line for cardio. A press starts or stops the clock. */
import { html, type TemplateResult } from 'lit-html'
import { ticking } from '../../../ui/ticking.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { cardioFigures, cardioReading, cardioTarget, loadCardio, toggleCardio } from './clock.ts'

/**
 * Turns the clock's state into one line whose press depends on that state: it loads the row again
 * after a failure, and toggles the clock once the row is read.
 */
export const cardioStrip: AppSection = { id: 'hl-cardio', view }

const LINE = { id: 'hl-cardio', icon: '❤️', unit: 'דקות אירובי' }

/**
 * Without a target it returns before cardioReading, which would begin a load.
 */
function view(): TemplateResult | null {
  if (!cardioTarget()) return null
  const reading = cardioReading()
  if (reading === 'read') return html`${ticking(clock)}`
  const end = reading === 'failed' ? 'נסה שוב' : undefined
  return homeLine({ ...LINE, value: '—', end, isLoading: reading === 'loading', go: loadCardio })
}

/**
 * The bar takes a percentage: 12 of 30 minutes is a share of 0.4, so 40.
 */
function clock(): TemplateResult {
  const { isRunning, text, minutes, target, share, tone } = cardioFigures()
  return homeLine({
    ...LINE,
    value: html`<bdi dir="ltr">${isRunning ? text : `${minutes}/${target}`}</bdi>`,
    end: isRunning ? 'עצור' : undefined,
    does: isRunning ? 'עצור ספירת אירובי' : 'התחל ספירת אירובי',
    progress: { label: 'אירובי', value: share * 100, tone },
    go: toggleCardio,
  })
}
