/** Renders the training plan editor: its days, the tools for the whole plan, and the button that saves it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { press } from '../../ui/button.ts'
import { ago } from '../../ui/dates.ts'
import { changed } from '../../ui/draw.ts'
import { plusIcon } from '../../ui/icons.ts'
import { inTwoSteps } from '../../ui/in-two-steps.ts'
import { empty } from '../../ui/loading.ts'
import { menuButton } from '../../ui/menu.ts'
import { keyOf } from '../../ui/records.ts'
import { toast } from '../../ui/toast.ts'
import { pasteButtons } from './clipboards.ts'
import { dayBlock } from './day.ts'
import { addDay } from './day-changes.ts'
import type { Draft } from './draft.ts'
import { changePlan, type EditedPlan, isUnsaved, keepDraft, storedPlans } from './plan.ts'
import { saveTraining } from './saving.ts'
import './editor.css'

/** The line that opens as the editor: `fold({ ...planHead(plan), body })`. */
export const planHead = (plan: EditedPlan) => ({
  id: 'training',
  icon: '🏋️',
  title: 'תוכנית אימונים',
  summary: gist(plan),
  editor: true,
  tools: tools(plan),
})

/** Buttons in the section's header. An empty plan shows its buttons in `firstDay` instead. */
const tools = (plan: EditedPlan): TemplateResult | typeof nothing =>
  plan.page.mayEdit() && plan.now.active.length
    ? html`
      <button class="button" aria-label="+ הוסף יום" @click=${press(() => addDay(plan))}>${plusIcon}<span class="only-desk">הוסף יום</span></button>
      ${plan.page.tools ? menuButton('עוד לתוכנית', () => plan.page.tools!(plan)) : nothing}`
    : nothing

/** Summary in the header while the section is closed: "4 ימים · 23 תרגילים". */
function gist(plan: EditedPlan): unknown {
  if (!plan.isRead) return storedPlans.failure(plan) ? 'לא נטענה' : nothing
  const { active } = plan.now
  if (!active.length) return 'אין תוכנית'
  const exercises = active.reduce((sum, day) => sum + day.exercises.length, 0)
  const counted = (count: number, one: string, many: string) =>
    count === 1 ? one : html`<b class="num">${count}</b> ${many}`
  return html`${counted(active.length, 'יום אחד', 'ימים')} · ${counted(exercises, 'תרגיל אחד', 'תרגילים')}`
}

/** `more` renders what the page adds below the days. The save bar stays visible there too. */
export const planEditor = (plan: EditedPlan, more: () => unknown): unknown =>
  storedPlans.view(plan, 'התוכנית לא נטענה', () => inTwoSteps((isWhole) => days(plan, more, isWhole)), 4)

function days(plan: EditedPlan, more: () => unknown, isWhole: boolean): unknown {
  const { active } = plan.now
  const mayEdit = plan.page.mayEdit()
  return [
    plan.draft ? draftOffer(plan, plan.draft) : nothing,
    active.length
      ? repeat(active, keyOf, (day, index) => dayBlock(plan, day, index, isWhole || !index))
      : firstDay(plan),
    mayEdit && active.length ? buttonsBelow(plan) : nothing,
    more(),
    mayEdit && isUnsaved(plan) ? saveBar(plan) : nothing,
  ]
}

const draftOffer = (plan: EditedPlan, draft: Draft) => html`
  <div class="row wrap plan-draft" role="status">
    <span class="grow">📝 במכשיר הזה נשארה תוכנית שלא נשמרה (${ago(draft.at)})</span>
    <button class="button" @click=${press(() => dropDraft(plan))}>מחק</button>
    <button class="button main" @click=${press(() => goOnWith(plan, draft))}>המשך ממנה</button>
  </div>`

function dropDraft(plan: EditedPlan): void {
  plan.draft = null
  keepDraft(plan)
  changed()
}

function goOnWith(plan: EditedPlan, draft: Draft): void {
  const before = plan.now
  plan.draft = null
  changePlan(plan, (now) => ({ ...now, active: draft.days }))
  const undo = () => {
    plan.draft = draft
    changePlan(plan, () => before)
  }
  toast('נפתחה התוכנית שלא נשמרה', 'info', {
    action: { label: 'בטל', run: undo, stillApplies: plan.page.isOpen },
  })
}

/** Shown while the plan is empty. Users who may only read it get no buttons. */
const firstDay = (plan: EditedPlan) => html`
  <div class="stack">
    ${empty({ icon: '🏋️', text: `אין ימים עדיין${plan.page.mayEdit() ? ' — לחץ + הוסף יום' : ''}` })}
    ${
      plan.page.mayEdit()
        ? html`
          <div class="buttons">
            <button class=${`button ${plan.draft ? '' : 'main'}`} @click=${press(() => addDay(plan))}>+ הוסף יום</button>
            ${plan.page.tools?.(plan).map(({ icon, label, run }) => html`<button class="button" @click=${press(run)}>${icon} ${label}</button>`)}
            ${pasteButtons(plan)}
          </div>`
        : nothing
    }
  </div>`

/** Buttons below the last day, so that adding another doesn't require scrolling back to the top. */
const buttonsBelow = (plan: EditedPlan) => html`
  <div class="row wrap plan-end">
    <button class="button bare" @click=${press(() => addDay(plan))}>${plusIcon} הוסף יום</button>
    ${pasteButtons(plan)}
    ${isUnsaved(plan) ? nothing : html`<button class="button bare" @click=${press(() => saveTraining(plan))}>שמור תוכנית</button>`}
  </div>`

/** Stays visible anywhere in the plan while there are unsaved changes. */
const saveBar = (plan: EditedPlan) => html`
  <div class="foot save-plan">
    <span class="grow">יש שינויים שלא נשמרו</span>
    <button class="button main" @click=${press(() => saveTraining(plan))}>שמור תוכנית</button>
  </div>`
