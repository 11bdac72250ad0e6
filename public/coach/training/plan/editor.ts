/** The training editor: the open trainee's active days, what can be done with the whole plan, and its archive. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { openDays, type StoredDay } from '../../../../domain/training/plan.ts'
import { press } from '../../../ui/button.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { plusIcon } from '../../../ui/icons.ts'
import { empty } from '../../../ui/loading.ts'
import { menuButton } from '../../../ui/menu.ts'
import { keyOf } from '../../../ui/records.ts'
import { mayEdit } from '../../edit-rights.ts'
import { openTemplates, saveAsTemplate, type TemplateEditor } from '../../panel/templates/templates.ts'
import { panel } from '../../state.ts'
import { archiveCurrentPlan, renderArchiveList } from './archive.ts'
import { copyPlan, pasteButtons } from './clipboards.ts'
import { dayBlock } from './day.ts'
import { addDay } from './day-changes.ts'
import { changePlan, hasUnsavedTraining, training } from './plan.ts'
import { saveTraining } from './save.ts'
import './training.css'

const templates: TemplateEditor = {
  kind: 'training',
  current: () => training.plan.active,
  replace(days) {
    changePlan((plan) => ({ ...plan, active: openDays(days as StoredDay[]) }))
    jumpTo('training')
  },
}

/** In the section's own line. Of a plan that is not there, nothing is copied or archived. */
export const editorTools = (): TemplateResult | typeof nothing =>
  mayEdit() && training.plan.active.length
    ? html`
      <button class="button" aria-label="+ הוסף יום" @click=${press(addDay)}>${plusIcon}<span class="only-desk">הוסף יום</span></button>
      ${panel.selfMode ? nothing : menuButton('עוד לתוכנית', wholePlan)}`
    : nothing

const wholePlan = () => [
  { icon: '📋', label: 'העתק תוכנית', run: copyPlan },
  { icon: '🗄️', label: 'ארכב תוכנית נוכחית', run: archiveCurrentPlan },
  { icon: '💾', label: 'שמור כתבנית', run: () => saveAsTemplate(templates) },
  { icon: '📚', label: 'תבניות', run: () => openTemplates(templates) },
]

/** `more`: what the card has besides it. The way to save stays in reach from there too. */
export function editor(more: unknown): unknown {
  const { active, archive } = training.plan
  return [
    active.length ? repeat(active, keyOf, dayBlock) : firstDay(),
    mayEdit() && active.length ? end() : nothing,
    panel.selfMode || !(active.length || archive.length) ? nothing : renderArchiveList(),
    more,
    mayEdit() && hasUnsavedTraining() ? saveBar() : nothing,
  ]
}

/** A trainee without a plan: a day to begin with, or one of the coach's templates. Who may only read has neither. */
const firstDay = () => html`
  <div class="stack">
    ${empty({ icon: '🏋️', text: `אין ימים עדיין${mayEdit() ? ' — לחץ + הוסף יום' : ''}` })}
    ${
      mayEdit()
        ? html`
          <div class="buttons">
            <button class="button main" @click=${press(addDay)}>+ הוסף יום</button>
            ${panel.selfMode ? nothing : html`<button class="button" @click=${() => openTemplates(templates)}>📚 תבניות</button>`}
            ${pasteButtons()}
          </div>`
        : nothing
    }
  </div>`

/** Where the last day ends: what joins the plan is added here, without the way back to the top. */
const end = () => html`
  <div class="row wrap plan-end">
    <button class="button bare" @click=${press(addDay)}>${plusIcon} הוסף יום</button>
    ${pasteButtons()}
    ${hasUnsavedTraining() ? nothing : html`<button class="button bare" @click=${press(() => saveTraining())}>שמור תוכנית</button>`}
  </div>`

/** In reach from anywhere in the plan, as long as there is something to save. */
const saveBar = () => html`
  <div class="foot save-plan">
    <span class="grow">יש שינויים שלא נשמרו</span>
    <button class="button main" @click=${press(() => saveTraining())}>שמור תוכנית</button>
  </div>`
