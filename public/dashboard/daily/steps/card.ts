/** Today's steps: counted by walking mode, synced from the phone's health app, or typed. */
import { html, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { number } from '../../../../domain/numbers.ts'
import { askNumber } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { foldCard } from '../../../ui/fold.ts'
import { ring } from '../../../ui/progress.ts'
import { toast } from '../../../ui/toast.ts'
import { isCoached } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { syncHealthActivity } from './health.ts'
import { STEPS_GOAL, setSteps, stepsReading, stepsToday, withSteps } from './steps.ts'
import './steps.css'
import { togglePedometer, walkingIsOn } from './walking.ts'

export const stepsCard: AppSection = {
  id: 'steps-card',
  view: () =>
    foldCard({
      id: 'steps-card',
      icon: '🚶',
      title: 'צעדים היום',
      summary: gist(),
      body: () => html`<div class="steps">${withSteps('הצעדים של היום לא נטענו', steps)}</div>`,
    }),
}

function gist(): unknown {
  if (stepsReading() !== 'read') return stepsReading() === 'failed' ? 'לא נטענו' : ''
  const count = stepsToday()
  return html`<b class=${count >= STEPS_GOAL ? 'tone good' : ''}>${number(count)}</b>`
}

function steps(): TemplateResult {
  const isKnown = stepsReading() === 'read'
  // A count is shown only after a successful read. Before that the ring stands at 0 and the text
  // is a dash, so it doesn't look as if no steps were taken.
  const count = isKnown ? stepsToday() : 0
  return html`
    ${ring(
      {
        label: `צעדים היום: ${number(count)}`,
        value: count,
        max: STEPS_GOAL,
        tone: count >= STEPS_GOAL ? 'good' : '',
      },
      html`
        <span class="walker" aria-hidden="true">🚶</span>
        <b class="num">${isKnown ? number(count) : '—'}</b>
        <span class="quiet">צעדים היום</span>`,
      252,
    )}
    <div class="buttons">
      <button type="button" class="button" @click=${press(() => syncHealthActivity())}>⌚ סנכרן</button>
      <button type="button" class=${`button walk ${walkingIsOn() ? 'on' : ''}`} @click=${press(togglePedometer)}>
        ${walkingIsOn() ? '⏸ עצור ושמור' : '▶ מצב הליכה'}
      </button>
      <button type="button" class="button" @click=${press(manualSteps)}>✎ עדכן ידני</button>
    </div>`
}

const MOST = 200_000

async function manualSteps(): Promise<void> {
  // Noted before the question opens, because the answer may come after midnight. The check below
  // needs the day that the suggestion belongs to.
  const date = currentDay()
  // Includes the steps that walking mode hasn't saved yet. A count of 0 becomes null, so nothing
  // is suggested.
  const value = stepsToday() || null
  const typed = await askNumber('כמה צעדים עשית היום? (מתוך אפליקציית הבריאות בטלפון)', {
    whole: true,
    value,
  })
  // Null means no number was given, and today's count stays as it is. A typed 0 goes on and is
  // stored.
  if (typed === null) return
  // The question was left open overnight: the number that it suggested is yesterday's.
  if (typed === value && date !== currentDay()) return manualSteps()
  // A minus sign is dropped: -5400 is stored as 5400.
  const steps = Math.abs(Math.round(typed))
  // Exactly 200,000 still passes.
  if (steps > MOST) return toast('מספר לא תקין', 'err')
  // Replaces the whole count, including unsaved steps from walking mode, so a typed number can
  // also lower it. The source `manual` later keeps a silent sync from replacing it with a lower
  // number.
  if ((await setSteps(steps, 'manual')) === 'stored')
    toast(`צעדים עודכנו ✓${isCoached() ? ' (נספר בליגה)' : ''}`)
  else toast('שגיאה בשמירה', 'err')
}
