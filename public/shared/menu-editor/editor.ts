/** Renders the menu editor: the menu's totals, its meals, and the tools for the whole menu. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { press } from '../../ui/button.ts'
import { plusIcon } from '../../ui/icons.ts'
import { inTwoSteps } from '../../ui/in-two-steps.ts'
import { empty } from '../../ui/loading.ts'
import { type MenuItem, menuButton } from '../../ui/menu.ts'
import { keyOf } from '../../ui/records.ts'
import { menuArchive } from './archive.ts'
import { avoidedFoods, avoidedInShort } from './avoided.ts'
import { copyMenuDay, pasteButtons } from './clipboards.ts'
import { mealLine } from './meal.ts'
import { addMeal } from './meal-changes.ts'
import { type EditedMenu, storedMenus } from './menu.ts'
import { mergeBar, variableMenuSwitch } from './options.ts'
import { asksForSaving, saveNutrition } from './saving.ts'
import { menuGist, menuSums } from './sums.ts'
import { dayTargetsBar, syncMenuToClientTargets } from './targets.ts'
import './editor.css'

/** The line that opens as the editor: `fold({ ...menuHead(menu), body })`. */
export const menuHead = (menu: EditedMenu) => ({
  id: 'menu',
  icon: '🥗',
  title: 'תפריט תזונה',
  summary: menuGist(menu),
  editor: true,
  tools: tools(menu),
})

/** Buttons in the section's header. An empty menu shows its buttons in `firstMeal` instead. */
const tools = (menu: EditedMenu): TemplateResult | typeof nothing =>
  menu.isRead && menu.page.mayEdit() && menu.now.plan.length
    ? html`
      <button class="button" aria-label="+ הוסף ארוחה" @click=${press(() => addMeal(menu))}>
        ${plusIcon}<span class="only-desk">הוסף ארוחה</span>
      </button>
      ${menuButton('עוד לתפריט', () => wholeMenu(menu))}`
    : nothing

const wholeMenu = (menu: EditedMenu): MenuItem[] => [
  ...(menu.page.isOwn ? [] : [{ icon: '📋', label: 'העתק יום', run: () => copyMenuDay(menu) }]),
  ...pageTools(menu),
]

const pageTools = (menu: EditedMenu): MenuItem[] => [
  ...(menu.page.tools?.(menu) ?? []),
  { icon: '➕', label: 'מוצר למאגר שלי', run: () => menu.page.addFood('') },
]

export const menuEditor = (menu: EditedMenu): unknown =>
  storedMenus.view(menu, 'התפריט לא נטען', () => inTwoSteps((isWhole) => meals(menu, isWhole)), 4)

/** Number of meals that fill a phone's screen. The others are rendered in a second step. */
const SHOWN_FIRST = 4

function meals(menu: EditedMenu, isWhole: boolean): unknown {
  const { plan } = menu.now
  const mayEdit = menu.page.mayEdit()
  if (!plan.length)
    return [
      firstMeal(menu),
      avoidedFoods(menu),
      menuArchive(menu),
      mayEdit && asksForSaving(menu) ? saveBar(menu) : nothing,
    ]
  return [
    menuSums(menu),
    avoidedFoods(menu),
    mayEdit ? mergeBar(menu) : nothing,
    dayTargetsBar(menu),
    repeat(isWhole ? plan : plan.slice(0, SHOWN_FIRST), keyOf, (meal) => mealLine(menu, meal)),
    isWhole && mayEdit ? buttonsBelow(menu) : nothing,
    isWhole ? menuArchive(menu) : nothing,
    mayEdit && asksForSaving(menu) ? saveBar(menu) : nothing,
  ]
}

/** Shown while the menu is empty. Users who may only read it get no buttons. */
const firstMeal = (menu: EditedMenu) => html`
  <div class="stack">
    ${empty({ icon: '🥗', text: `אין ארוחות עדיין${menu.page.mayEdit() ? ' — לחץ + הוסף ארוחה' : ''}` })}
    ${
      menu.page.mayEdit()
        ? html`<div class="buttons"><button class="button main" @click=${press(() => addMeal(menu))}>+ הוסף ארוחה</button>
            ${pageTools(menu).map(({ icon, label, run }) => html`<button class="button" @click=${press(run)}>${icon} ${label}</button>`)}
            ${pasteButtons(menu)}
          </div>`
        : nothing
    }
  </div>`

/** Buttons below the last meal, so that adding another doesn't require scrolling back to the top. */
const buttonsBelow = (menu: EditedMenu) => html`
  <div class="row wrap menu-end">
    <button class="button bare" @click=${press(() => addMeal(menu))}>${plusIcon} הוסף ארוחה</button>
    ${pasteButtons(menu)}
    <span class="grow"></span>
    ${
      menu.page.isOwn || !menu.page.savesItself() // deputies may not
        ? nothing
        : html`
          <button
            class="button bare" title="מעתיק את סכומי התפריט ליעדי המאקרו בכרטיס הלקוח"
            @click=${press(() => syncMenuToClientTargets(menu))}
          >⇊ עדכן יעדים לפי התפריט</button>`
    }
    ${asksForSaving(menu) ? nothing : html`<button class="button bare" @click=${press(() => saveNutrition(menu))}>שמור תפריט</button>`}
  </div>
  ${variableMenuSwitch(menu)}`

/** Stays visible anywhere in the menu while there are changes that the user must save. */
const saveBar = (menu: EditedMenu) => html`
  <div class="foot">
    <span class="grow">יש שינויים שלא נשמרו${avoidedInShort(menu)}</span>
    <button class="button main" @click=${press(() => saveNutrition(menu))}>שמור תפריט</button>
  </div>`
