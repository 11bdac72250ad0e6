/** Copies a training day or a whole plan, to paste it on the same trainee's card or on another's. */
import { html, nothing } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { pastedDay, pastedPlan } from '../../../domain/training/copies.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { changed } from '../../ui/draw.ts'
import type { MenuItem } from '../../ui/menu.ts'
import { toast } from '../../ui/toast.ts'
import { appendDays } from './day-changes.ts'
import { type EditedPlan, latest } from './plan.ts'

/** Both clipboards are lost when the page is closed. */
let dayClipboard: Day | null = null
let trainingPlanClipboard: Day[] = []

/** Buttons for pasting. There are none until something was copied. */
export const pasteButtons = (plan: EditedPlan) => html`
  ${dayClipboard ? html`<button class="button" @click=${() => pasteDay(plan)}>📋 הדבק — ${dayClipboard.day || 'יום'}</button>` : nothing}
  ${
    trainingPlanClipboard.length
      ? html`<button class="button" @click=${() => pastePlan(plan)}>📋 הדבק תוכנית (${counted(trainingPlanClipboard.length, 'יום אחד', 'ימים')})</button>`
      : nothing
  }`

export function copyDay(plan: EditedPlan, day: Day): void {
  dayClipboard = structuredClone(latest(plan, day))
  changed()
  toast('יום הועתק ✓')
}

function pasteDay(plan: EditedPlan): void {
  const { pasteDays } = plan.page
  appendDays(plan, pasteDays?.([dayClipboard!]) ?? [pastedDay(dayClipboard!)])
  if (pasteDays) toast('יום הודבק ✓')
}

/** The menu item that copies the whole plan, for pages where a coach works with several trainees. */
export const copyTool = (plan: EditedPlan): MenuItem => ({
  icon: '📋',
  label: 'העתק תוכנית',
  run: () => copyPlan(plan),
})

function copyPlan({ now }: EditedPlan): void {
  const { active } = now
  if (active.length) {
    trainingPlanClipboard = structuredClone(active)
    changed()
    toast(`תוכנית הועתקה ✓ (${counted(active.length, 'יום אחד', 'ימים')})`)
  } else {
    toast('אין תוכנית להעתקה', 'err')
  }
}

function pastePlan(plan: EditedPlan): void {
  const { active } = plan.now
  const days =
    plan.page.pasteDays?.(trainingPlanClipboard) ??
    pastedPlan(active, trainingPlanClipboard).slice(active.length)
  appendDays(plan, days)
  toast(`תוכנית הודבקה ✓ (${counted(trainingPlanClipboard.length, 'יום אחד', 'ימים')})`)
}
