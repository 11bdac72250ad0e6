/** The day's steps: counted here while he walks, read from the phone's health app, or typed. */
import { html, type TemplateResult } from 'lit-html'
import { askNumber } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { loadFailed } from '../../../ui/loading.ts'
import { number } from '../../../ui/numbers.ts'
import { ring } from '../../../ui/progress.ts'
import { toast } from '../../../ui/toast.ts'
import type { Place } from '../../place.ts'
import { syncHealthActivity } from './health.ts'
import { loadStepsToday, STEPS_GOAL, setSteps, stepsReading, stepsToday } from './steps.ts'
import './steps.css'
import { togglePedometer, walkingIsOn } from './walking.ts'

export const stepsCard: Place = { id: 'steps-card', view }

function view(): TemplateResult {
  const reading = stepsReading()
  const steps = reading === 'read' ? stepsToday() : 0
  if (reading === 'failed')
    return html`<section id="steps-card" class="card">${loadFailed(loadStepsToday, 'הצעדים של היום לא נטענו')}</section>`
  return html`
    <section id="steps-card" class="card" aria-busy=${reading === 'loading'}>
      ${ring(
        {
          label: `צעדים היום: ${number(steps)}`,
          value: steps,
          max: STEPS_GOAL,
          tone: steps >= STEPS_GOAL ? 'good' : '',
        },
        html`
          <span class="walker" aria-hidden="true">🚶</span>
          <b class="num">${reading === 'read' ? number(steps) : '—'}</b>
          <span class="quiet">צעדים היום</span>`,
        252,
      )}
      <div class="buttons">
        <button type="button" class="button" @click=${press(() => syncHealthActivity())}>⌚ סנכרן</button>
        <button type="button" class=${`button walk ${walkingIsOn() ? 'on' : ''}`} @click=${press(togglePedometer)}>
          ${walkingIsOn() ? '⏸ עצור ושמור' : '▶ מצב הליכה'}
        </button>
        <button type="button" class="button" @click=${press(manualSteps)}>✎ עדכן ידני</button>
      </div>
    </section>`
}

const MOST = 200_000

async function manualSteps(): Promise<void> {
  const typed = await askNumber('כמה צעדים עשית היום? (מתוך אפליקציית הבריאות בטלפון)', {
    whole: true,
    value: stepsToday() || null,
  })
  if (typed === null) return
  const steps = Math.abs(Math.round(typed))
  if (steps > MOST) return toast('מספר לא תקין', 'err')
  if ((await setSteps(steps, 'manual')) === 'stored') toast('צעדים עודכנו ✓ (נספר בליגה)')
  else toast('שגיאה בשמירה', 'err')
}
