/** Copies a training day or a whole plan, to paste it on the same trainee's card or on another's. */
import { html, nothing } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { pastedDay, pastedPlan } from '../../../domain/training/copies.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import type { MenuItem } from '../../ui/menu.ts'
import { toast } from '../../ui/toast.ts'
import { withFittingWeights } from './copied-weights.ts'
import { appendDays } from './day-changes.ts'
import { type EditedPlan, latest } from './plan.ts'

/** Copied days, and the trainee whose they are. */
interface Copied {
  days: Day[]
  from?: string
}

/** Both clipboards are lost when the page is closed. */
let dayClipboard: Copied | null = null
let trainingPlanClipboard: Copied | null = null

/** Buttons for pasting. There are none until something was copied. */
export const pasteButtons = (plan: EditedPlan) => html`
  ${dayClipboard ? html`<button class="button" @click=${press(() => pasteDay(plan, dayClipboard!))}>📋 הדבק — ${dayClipboard.days[0]!.day || 'יום'}</button>` : nothing}
  ${
    trainingPlanClipboard
      ? html`<button class="button" @click=${press(() => pastePlan(plan, trainingPlanClipboard!))}>📋 הדבק תוכנית (${counted(trainingPlanClipboard.days.length, 'יום אחד', 'ימים')})</button>`
      : nothing
  }`

const copied = ({ page }: EditedPlan, days: readonly Day[]): Copied => ({
  days: structuredClone([...days]),
  from: page.trainee?.email,
})

/** The copied days as they suit the trainee of this plan. Null if the plan was closed while the coach was asked. */
async function daysFor(plan: EditedPlan, { days, from }: Copied): Promise<readonly Day[] | null> {
  const fitting = from === plan.page.trainee?.email ? days : await withFittingWeights(plan, days)
  return plan.page.isOpen() ? fitting : null
}

export function copyDay(plan: EditedPlan, day: Day): void {
  dayClipboard = copied(plan, [latest(plan, day)])
  changed()
  toast('יום הועתק ✓')
}

async function pasteDay(plan: EditedPlan, clipboard: Copied): Promise<void> {
  const days = await daysFor(plan, clipboard)
  if (!days) return
  const { pasteDays } = plan.page
  appendDays(plan, pasteDays?.(days) ?? days.map(pastedDay))
  if (pasteDays) toast('יום הודבק ✓')
}

/** The menu item that copies the whole plan, for pages where a coach works with several trainees. */
export const copyTool = (plan: EditedPlan): MenuItem => ({
  icon: '📋',
  label: 'העתק תוכנית',
  run: () => copyPlan(plan),
})

function copyPlan(plan: EditedPlan): void {
  const { active } = plan.now
  if (active.length) {
    trainingPlanClipboard = copied(plan, active)
    changed()
    toast(`תוכנית הועתקה ✓ (${counted(active.length, 'יום אחד', 'ימים')})`)
  } else {
    toast('אין תוכנית להעתקה', 'err')
  }
}

async function pastePlan(plan: EditedPlan, clipboard: Copied): Promise<void> {
  const days = await daysFor(plan, clipboard)
  if (!days) return
  const { active } = plan.now
  appendDays(plan, plan.page.pasteDays?.(days) ?? pastedPlan(active, days).slice(active.length))
  toast(`תוכנית הודבקה ✓ (${counted(days.length, 'יום אחד', 'ימים')})`)
}
