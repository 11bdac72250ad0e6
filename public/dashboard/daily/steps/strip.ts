/** Home: his steps on their way to the day's aim. */
import { html, type TemplateResult } from 'lit-html'
import { number } from '../../../ui/numbers.ts'
import { bar } from '../../../ui/progress.ts'
import { goDetail } from '../../go.ts'
import type { Place } from '../../place.ts'
import { STEPS_GOAL, stepsReading, stepsToday } from './steps.ts'

export const stepsStrip: Place = { id: 'hl-steps', view }

function view(): TemplateResult {
  const isKnown = stepsReading() === 'read'
  const steps = isKnown ? stepsToday() : 0
  return html`
    <button id="hl-steps" class="card" @click=${() => goDetail('workouts', 'steps-card')}>
      <span class="row">
        <span class="emblem" aria-hidden="true">🚶</span>
        <span class="grow stack tight">
          <span><b class="num big">${isKnown ? number(steps) : '—'}</b> <span class="quiet">צעדים</span></span>
          ${bar({ label: 'צעדים', value: steps, max: STEPS_GOAL })}
        </span>
      </span>
    </button>`
}
