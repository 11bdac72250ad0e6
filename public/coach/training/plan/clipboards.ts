/** A day or a whole plan, copied on one trainee's card and pasted there or on another's. */
import { html, nothing } from 'lit-html'
import { pastedDay, pastedPlan } from '../../../../domain/training/copies.ts'
import type { Day } from '../../../../domain/training/plan.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { appendDays } from './day-changes.ts'
import { latest, training } from './plan.ts'

/** They last as long as the page. */
let dayClipboard: Day | null = null
let trainingPlanClipboard: Day[] = []

/** What can be pasted; nothing before something was copied. */
export const pasteButtons = () => html`
  ${dayClipboard ? html`<button class="button" @click=${pasteDay}>📋 הדבק — ${dayClipboard.day || 'יום'}</button>` : nothing}
  ${
    trainingPlanClipboard.length && !panel.selfMode
      ? html`<button class="button" @click=${pastePlan}>📋 הדבק תוכנית (${trainingPlanClipboard.length} ימים)</button>`
      : nothing
  }`

export function copyDay(day: Day): void {
  dayClipboard = structuredClone(latest(day))
  changed()
  toast('יום הועתק ✓')
}

const pasteDay = (): void => appendDays([pastedDay(dayClipboard!)])

export function copyPlan(): void {
  const { active } = training.plan
  if (active.length) {
    trainingPlanClipboard = structuredClone(active)
    changed()
    toast(`תוכנית הועתקה ✓ (${active.length} ימים)`)
  } else {
    toast('אין תוכנית להעתקה', 'err')
  }
}

function pastePlan(): void {
  const { active } = training.plan
  appendDays(pastedPlan(active, trainingPlanClipboard).slice(active.length))
  toast(`תוכנית הודבקה ✓ (${trainingPlanClipboard.length} ימים)`)
}
