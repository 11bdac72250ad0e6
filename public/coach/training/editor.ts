/** The training editor: the open trainee's active days, what can be done with the whole plan, and its archive. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { openDays, type StoredDay } from '../../../domain/training/plan.ts'
import { press } from '../../ui/button.ts'
import { draw } from '../../ui/draw.ts'
import { plusIcon } from '../../ui/icons.ts'
import { empty } from '../../ui/loading.ts'
import { keyOf } from '../../ui/records.ts'
import { mayEdit } from '../edit-rights.ts'
import { panel } from '../state.ts'
import { type TemplateEditor, templateButtons } from '../templates/templates.ts'
import { archiveCurrentPlan, renderArchiveList } from './archive.ts'
import { copyPlan, pasteButtons } from './clipboards.ts'
import { dayBlock } from './day.ts'
import { addDay } from './day-changes.ts'
import { editable } from './editable.ts'
import { changePlan, drawWith, hasUnsavedTraining, training } from './plan.ts'
import { saveTraining } from './save.ts'
import './training.css'

/**
 * Counts the full redraws asked for through renderTrainingEditor. Each day block is handed this
 * number, so one drawn after an ordinary plan change gets the same number as before, while a
 * change from elsewhere, such as the library, brings a new one.
 */
let drawing = 0

/** Draws the whole plan again. Call it when what it shows has changed elsewhere: the library, or the notes. */
export function renderTrainingEditor(): void {
  // The number has to rise before the drawing, because editor() reads it while it builds the day
  // blocks.
  drawing++
  drawChanges()
}

function drawChanges(): void {
  draw('training-editor', editor())
  drawSaveBar()
}

/**
 * The bar has a drawing target of its own, so it can follow each keystroke while the fields of the
 * plan are left alone.
 */
const drawSaveBar = () => draw('training-save', saveBar())

// Runs once, when the module loads, and ties plan changes to the screen. A 'typed' change, such as
// the tip text of an exercise, refreshes only the save bar; any other kind redraws the plan and
// then the bar.
drawWith((how) => (how === 'typed' ? drawSaveBar() : drawChanges()))

const templates: TemplateEditor = {
  kind: 'training',
  // A function rather than the array itself: changePlan is given a function that returns a new
  // plan, so an array taken here at load would go stale.
  current: () => training.plan.active,
  replace(days) {
    // Only the active days are exchanged, after passing through openDays; the spread keeps
    // whatever else the plan holds.
    changePlan((plan) => ({ ...plan, active: openDays(days as StoredDay[]) }))
    document.getElementById('training')?.scrollIntoView()
  },
}

function editor(): TemplateResult {
  // An empty plan shows one card in place of both the day list and the buttons below it, and the
  // card offers its action only to someone who may edit. Otherwise the days are keyed by keyOf, so
  // a day that moves takes its elements along instead of having them refilled.
  const { active } = training.plan
  return html`
    <header class="head">
      <h2>תוכנית אימונים</h2>
      ${editable(html`<button class="button" @click=${addDay}>${plusIcon} הוסף יום</button>`)}
    </header>
    ${editable([pasteButtons(), panel.selfMode ? nothing : wholePlan()], 'plan-tools')}
    ${
      active.length
        ? [repeat(active, keyOf, (day, index) => dayBlock(day, index, drawing)), nextDay()]
        : html`<div class="card">${empty({
            icon: '🏋️',
            text: 'אין ימים עדיין — לחץ + הוסף יום',
            action: mayEdit() ? { label: '+ הוסף יום', run: addDay } : undefined,
          })}</div>`
    }`
}

/** Where the last day ends: what joins the plan is added here, without the way back to the top. */
const nextDay = () =>
  editable(
    html`<button class="button" @click=${addDay}>${plusIcon} הוסף יום</button>${pasteButtons()}`,
    'buttons',
  )

const wholePlan = () => html`
  <button class="button" @click=${copyPlan}>📋 העתק תוכנית</button>
  <button class="button" @click=${press(archiveCurrentPlan)}>🗄️ ארכב תוכנית נוכחית</button>
  ${templateButtons(templates)}`

function saveBar(): TemplateResult {
  // Asked once per drawing, so that the notice, the bar's class and the button's emphasis agree.
  // Without the right to edit no save button appears, yet the archive list is still drawn outside
  // self mode.
  const isUnsaved = hasUnsavedTraining()
  return html`
    ${
      mayEdit()
        ? html`
          <div class=${isUnsaved ? 'foot save-plan' : 'save-plan'}>
            ${isUnsaved ? html`<span class="grow">יש שינויים שלא נשמרו</span>` : nothing}
            <button class=${isUnsaved ? 'button main' : 'button'} @click=${press(() => saveTraining())}>שמור תוכנית</button>
          </div>`
        : nothing
    }
    ${panel.selfMode ? nothing : renderArchiveList()}`
}
