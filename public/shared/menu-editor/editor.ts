/** The menu editor: what the menu adds up to, its meals, and what can be done with the whole of it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { press } from '../../ui/button.ts'
import { plusIcon } from '../../ui/icons.ts'
import { empty, loadFailed, skeleton } from '../../ui/loading.ts'
import { keyOf } from '../../ui/records.ts'
import { mealLine } from './meal.ts'
import { addMeal } from './meal-changes.ts'
import { type EditedMenu, isUnsaved, readMenu } from './menu.ts'
import { hasSavedChip, hasUnsavedNutrition, saveNutrition } from './saving.ts'
import { menuSums } from './sums.ts'
import './editor.css'

export const menuTitle = (menu: EditedMenu): TemplateResult => html`
  תפריט תזונה${hasSavedChip(menu) ? html` <small class="menu-saved" role="status">✓ נשמר</small>` : nothing}`

/** In the section's own line. */
export const menuTools = (menu: EditedMenu): TemplateResult | typeof nothing =>
  menu.read === 'loaded' && menu.page.mayEdit() && menu.now.plan.length
    ? html`
      <button class="button" aria-label="+ הוסף ארוחה" @click=${press(() => addMeal(menu))}>
        ${plusIcon}<span class="only-desk">הוסף ארוחה</span>
      </button>`
    : nothing

export function menuEditor(menu: EditedMenu): unknown {
  if (menu.read === 'loading') return skeleton(4)
  // Not an empty editor: its next save would wipe the menu that could not be read.
  if (menu.read === 'failed') return loadFailed(() => readMenu(menu), 'התפריט לא נטען')
  const { plan } = menu.now
  const mayEdit = menu.page.mayEdit()
  if (!plan.length) return [firstMeal(menu), mayEdit && waitsForButton(menu) ? saveBar(menu) : nothing]
  return [
    menuSums(menu),
    repeat(plan, keyOf, (meal) => mealLine(menu, meal)),
    mayEdit ? end(menu) : nothing,
    mayEdit && waitsForButton(menu) ? saveBar(menu) : nothing,
  ]
}

const waitsForButton = (menu: EditedMenu) => isUnsaved(menu) && !hasUnsavedNutrition(menu)

const firstMeal = (menu: EditedMenu) => html`
  <div class="stack">
    ${empty({ icon: '🥗', text: 'אין ארוחות עדיין — לחץ + הוסף ארוחה' })}
    ${
      menu.page.mayEdit()
        ? html`<div class="buttons"><button class="button main" @click=${press(() => addMeal(menu))}>+ הוסף ארוחה</button></div>`
        : nothing
    }
  </div>`

/** Where the last meal ends: what joins the menu is added here, without the way back to the top. */
const end = (menu: EditedMenu) => html`
  <div class="row wrap menu-end">
    <button class="button bare" @click=${press(() => addMeal(menu))}>${plusIcon} הוסף ארוחה</button>
    ${waitsForButton(menu) ? nothing : html`<button class="button bare" @click=${press(() => saveNutrition(menu))}>שמור תפריט</button>`}
  </div>`

/** In reach from anywhere in the menu, as long as something waits for it. */
const saveBar = (menu: EditedMenu) => html`
  <div class="foot">
    <span class="grow">יש שינויים שלא נשמרו</span>
    <button class="button main" @click=${press(() => saveNutrition(menu))}>שמור תפריט</button>
  </div>`
