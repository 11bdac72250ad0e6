/** The options of a meal, of which the trainee eats one a day: their tabs, and adding, merging and splitting them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { counted } from '../../../domain/numbers.ts'
import { tenths } from '../../../domain/nutrition/foods.ts'
import { type Meal, type MealOption, macroSum } from '../../../domain/nutrition/menu.ts'
import { balanceVariant, fatExcess, trimFat } from '../../../domain/nutrition/option-items.ts'
import {
  addVariant,
  autoMergeOptions,
  kindLabel,
  mergeableKinds,
  mergeGroups,
  mergeMealDown,
  type Outcome,
  optionCount,
  removeVariant,
  splitMealOptions,
} from '../../../domain/nutrition/options.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { changed, redraw } from '../../ui/draw.ts'
import { checkField, selectInput } from '../../ui/field.ts'
import { closeIcon } from '../../ui/icons.ts'
import { elementOf, indexOf } from '../../ui/records.ts'
import { tabs } from '../../ui/tabs.ts'
import { toast } from '../../ui/toast.ts'
import { offerUndo } from './meal-changes.ts'
import { changeMeal, changePlan, type EditedMenu, foodsOf, latest, setOpen } from './menu.ts'
import { optionItems } from './option-item.ts'
import './options.css'

/** Whether the user has switched options on. Lasts until the page is closed. Menus with options always show them. */
let isSetByHand = false

/**
 * The flag belongs to the module, not to a menu, so switching it on applies to whichever menu is
 * shown next too.
 */
const variableMenu = ({ now }: EditedMenu): boolean =>
  isSetByHand || now.plan.some((meal) => meal.variants?.length)

function toggleVariableMenu(menu: EditedMenu): void {
  // Negates what the switch shows, not the flag. If a meal has options, the flag becomes false but
  // the switch stays on, because the plan alone keeps it so. The flag isn't part of the menu, so
  // the redraw has to be requested here.
  isSetByHand = !variableMenu(menu)
  changed()
}

/** Says who chooses among a meal's options: the trainee, or "you" if trainees edit their own menu. */
export const choosesOne = ({ page }: EditedMenu): string => (page.isOwn ? 'תבחר אחת' : 'המתאמן יבחר אחת')

/** The switch for meals with options. It can't be turned off while a meal has some. */
export const variableMenuSwitch = (menu: EditedMenu): TemplateResult =>
  checkField({
    label: '🔀 תפריט משתנה',
    hint: `כמה אופציות לארוחה — ${menu.page.isOwn ? 'אתה' : 'המתאמן'} בוחר אחת ביום`,
    value: variableMenu(menu),
    change: () => toggleVariableMenu(menu),
  })

/** Offers to merge options that older menus store as separate meals, and to undo the last merge. */
export function mergeBar(menu: EditedMenu): TemplateResult | typeof nothing {
  const kinds = mergeableKinds(menu.now.plan)
  // The remembered kind counts only while it can still be merged; otherwise the first one is
  // taken. With no kinds left this is undefined, and the bar appears only if there is a merge to
  // undo.
  const chosen = kinds.find((kind) => kind === menu.open.merge) ?? kinds[0]
  if (!menu.mergeUndo && chosen === undefined) return nothing
  return html`
    <div class="menu-merge">
      ${
        chosen === undefined
          ? nothing
          : html`
            ${selectInput({
              label: 'סוג הארוחה לאיחוד',
              value: chosen,
              choices: kinds.map((kind) => [kind, kindLabel(kind)] as const),
              change: (merge) => setOpen(menu, { merge }),
            })}
            <button
              class="button" title="מאחד את האופציות של סוג הארוחה שנבחר בלבד"
              @click=${press(() => mergeKind(menu, chosen))}
            >🔀 אחד אופציות</button>`
      }
      ${menu.mergeUndo ? html`<button class="button" @click=${press(() => undoMerge(menu))}>↩ בטל איחוד</button>` : nothing}
    </div>`
}

/**
 * Merges the meals of one kind after asking. The groups are computed here only for the question:
 * groups of 3 and 2 meals are announced as 2 meals made from 5 rows.
 */
async function mergeKind(menu: EditedMenu, choice: string): Promise<void> {
  if (!menu.page.requireEdit()) return
  const groups = mergeGroups(menu.now.plan, choice)
  const rows = groups.reduce((sum, { meals }) => sum + meals.length, 0)
  const outcome = menu.page.isOwn ? 'תראה ארוחה אחת ותבחר אופציה.' : 'המתאמן יראה ארוחה אחת ויבחר אופציה.'
  const question = `${counted(groups.length, 'ארוחה אחת תמוזג', 'ארוחות ימוזגו')} מ-${rows} שורות.\n\n${outcome} להמשיך?`
  // Without groups there is nothing to confirm, so the merge runs at once and its outcome supplies
  // the message.
  if (groups.length && !(await ask(question, { yes: 'אחד' }))) return
  if (!menu.page.isOpen()) return
  // Read after the answer, so that the merge and its undo start from the plan as it is now.
  // `mergeUndo` is set only if the plan changed, so a merge without effect keeps the earlier undo.
  const before = menu.now.plan
  if (apply(menu, autoMergeOptions(before, choice))) menu.mergeUndo = before
}

/**
 * Puts back the whole plan from before the merge, not just the meals that were merged.
 */
function undoMerge(menu: EditedMenu): void {
  const before = menu.mergeUndo
  if (!before) return
  // Cleared before the change, so the button is already gone from the state when `changePlan` asks
  // for a redraw.
  menu.mergeUndo = null
  changePlan(menu, () => before)
  toast('האיחוד בוטל — התפריט הוחזר')
}

export function mergeDown(menu: EditedMenu, meal: Meal): void {
  // The index is looked up in the current plan, since the line may have been rendered from an
  // older one.
  if (menu.page.requireEdit()) apply(menu, mergeMealDown(menu.now.plan, indexOf(menu.now.plan, meal)))
}

export async function split(menu: EditedMenu, meal: Meal): Promise<void> {
  if (!menu.page.requireEdit()) return
  const count = optionCount(meal)
  const question = `הארוחה "${meal.meal}" תפוצל ל-${count} ארוחות נפרדות.\n\nכל אופציה תהפוך לארוחה בפני עצמה. להמשיך?`
  // Only a meal with several options needs the question. The position is looked up after the
  // answer, because the plan may have changed while the question was open.
  if (count > 1 && !(await ask(question, { yes: 'פצל' }))) return
  if (menu.page.isOpen()) apply(menu, splitMealOptions(menu.now.plan, indexOf(menu.now.plan, meal)))
}

/** Applies the outcome and shows its message. Returns whether the menu was changed. */
function apply(menu: EditedMenu, outcome: Outcome<Meal[]> | null): boolean {
  // Null means there is nothing to do or say. An outcome without `changed` leaves the plan alone
  // but still shows its text.
  if (!outcome) return false
  // Inside this function `changed` is the new plan and hides the imported redraw function of that
  // name.
  const { changed, text, kind } = outcome
  if (changed) changePlan(menu, () => changed)
  toast(text, kind)
  return !!changed
}

/** Index of the option on the screen. 0 means the meal's own foods. */
export const shownOption = ({ open }: EditedMenu, { variants = [] }: Meal): number =>
  Math.min(open.option, variants.length)

/** The tabs for a meal's options. The first shows its totals, the others their difference in calories. */
export function optionTabs(menu: EditedMenu, meal: Meal): TemplateResult | typeof nothing {
  const { variants = [] } = meal
  // A further option can be added only once the meal has a named food of its own, and only while
  // the switch for options is on.
  const mayAdd = menu.page.mayEdit() && variableMenu(menu) && meal.items.length > 0
  if (!variants.length && !mayAdd) return nothing
  const first = macroSum(meal.items)
  const add = () => {
    changeMeal(menu, meal, addVariant)
    // `variants` is still the list from before the addition, so its length plus one is the new
    // tab: with 2 later options the tabs are 0 to 2, and the new one is 3.
    setOpen(menu, { option: variants.length + 1, fields: 0 })
    // The new tab must be in the page before it can be looked up and scrolled to, so this can't
    // wait for the next regular drawing.
    redraw()
    const tab = elementOf(meal)?.querySelector('[role="tab"][aria-selected="true"]')
    tab?.scrollIntoView({ block: 'nearest' })
  }
  const summary = `🔀 ${optionCount(meal)} אופציות — ${choosesOne(menu)}`
  return html`
    ${variants.length ? html`<small class="quiet">${summary}</small>` : nothing}
    <div class="meal-options">
      ${
        variants.length
          ? tabs({
              label: summary,
              chosen: shownOption(menu, meal),
              choices: [
                [
                  0,
                  html`אופציה 1 <small>${Math.round(first.calories)} קל׳ · ${Math.round(first.protein)}ח</small>`,
                ],
                ...variants.map(
                  (option, i) => [i + 1, html`${option.label} ${caloriesBeside(meal, option)}`] as const,
                ),
              ],
              choose: (option) => setOpen(menu, { option, fields: 0 }),
            })
          : nothing
      }
      ${mayAdd ? html`<button class="button bare" aria-label="+ הוסף אופציה" @click=${press(add)}>+ <span class=${variants.length ? 'only-desk' : ''}>הוסף אופציה</span></button>` : nothing}
    </div>`
}

/**
 * The page's text runs from right to left, so the isolated left-to-right element keeps the sign in
 * front of the digits. Negative numbers bring their own minus.
 */
const signedNumber = (by: number) => html`<bdi dir="ltr">${by > 0 ? '+' : ''}${by}</bdi>`

function caloriesBeside(meal: Meal, option: MealOption): unknown {
  // Rounded after subtracting: 512.4 against 480.2 gives 32.2, shown as +32. A difference that
  // rounds to 0 isn't shown.
  const by = Math.round(macroSum(option.items).calories - macroSum(meal.items).calories)
  return by ? html`<small>${signedNumber(by)} קל׳</small>` : nothing
}

/** Renders a later option: its totals compared with the first option's, the tools that align them, and its foods. */
export function optionPart(menu: EditedMenu, meal: Meal, index: number): TemplateResult {
  // `index` counts later options from 0 and must exist; `mealBody` ensures that through
  // `shownOption`, which never exceeds their number.
  const option = meal.variants![index]!
  const sum = macroSum(option.items)
  const first = macroSum(meal.items)
  // The difference is rounded before it is compared with the limit of 5, so 4.6 counts as 5 and
  // brings up the warning with its button, while 4.4 shows nothing. Protein warns from 2 in either
  // direction, fat only for an excess above 0.5.
  const calories = Math.round(sum.calories - first.calories)
  const protein = tenths(sum.protein - first.protein)
  const fat = fatExcess(meal, option)
  // Makes a button handler from `balanceVariant` or `trimFat`, which take the same arguments and
  // return the same kind of outcome.
  const tool = (work: typeof balanceVariant) =>
    press(async () => {
      await menu.page.library.loaded()
      // The meal may have been edited while the library loaded, so the work starts from its latest
      // version. Nothing is awaited between here and `changeOption`, so no edit can slip in and be
      // overwritten.
      const now = latest(menu, meal)
      const { changed, text, kind } = work(now, now.variants?.[index] ?? option, foodsOf(menu))
      if (changed) changeOption(menu, meal, index, () => changed)
      toast(text, kind)
    })
  const mayEdit = menu.page.mayEdit()
  const label = ({ currentTarget }: Event) => {
    const { value } = currentTarget as HTMLInputElement
    changeOption(menu, meal, index, (now) => ({ ...now, label: value }))
  }
  return html`
    <div class="row wrap option-head">
      ${
        mayEdit
          ? html`<input class="input" aria-label="שם האופציה" autocomplete="off" .value=${live(option.label)} @input=${label}>`
          : nothing
      }
      <span><b class="num">${Math.round(sum.calories)}</b> קל׳ · ${Math.round(sum.protein)}ח</span>
      ${
        Math.abs(calories) >= 5
          ? html`
            <span class="tone warn">${signedNumber(calories)} קל׳</span>
            ${mayEdit ? html`<button class="button small" @click=${tool(balanceVariant)}>אזן</button>` : nothing}`
          : nothing
      }
      ${Math.abs(protein) >= 2 ? html`<span class="tone warn">${signedNumber(protein)}ח</span>` : nothing}
      ${
        fat > 0.5
          ? html`
            <span class="tone warn">${signedNumber(fat)}ש</span>
            ${
              mayEdit
                ? html`
                  <button class="button small" title="קזז את עודף השומן ממקור השומן בארוחה" @click=${tool(trimFat)}>
                    🔻 הורד שומן
                  </button>`
                : nothing
            }`
          : nothing
      }
      ${
        mayEdit
          ? html`<button class="button bare icon" aria-label=${`הסר את ${option.label}`} @click=${press(() => remove(menu, meal, index))}>${closeIcon}</button>`
          : nothing
      }
    </div>
    ${optionItems(menu, meal, option, (next) => changeOption(menu, meal, index, next))}`
}

/**
 * Replaces one later option in a copy of the list, leaving the old meal intact for an undo or a
 * pending save. The check comes first because `with` throws for an index outside the list; a
 * missing option leaves the meal as it is.
 */
const changeOption = (
  menu: EditedMenu,
  meal: Meal,
  index: number,
  change: (now: MealOption) => MealOption,
): void =>
  changeMeal(menu, meal, (now) =>
    now.variants?.[index] ? { ...now, variants: now.variants.with(index, change(now.variants[index])) } : now,
  )

/** Removes an option without asking first: the notice that follows offers to undo it. */
function remove(menu: EditedMenu, meal: Meal, index: number): void {
  // Taken from the latest meal before the removal, so that undo brings back the label and foods as
  // they last were.
  const option = latest(menu, meal).variants![index]!
  changeMeal(menu, meal, (now) => removeVariant(now, index))
  // Returns to the meal's own foods, since the same tab number would now mean the next option.
  setOpen(menu, { option: 0 })
  // Inserts the option at its old index into the list as it is by then. Removing B from B, C
  // leaves C, and undo gives B, C again. The empty list covers a meal that has no `variants` any
  // more.
  const undo = () =>
    changeMeal(menu, meal, (now) => ({ ...now, variants: (now.variants ?? []).toSpliced(index, 0, option) }))
  offerUndo(menu, `${option.label}: הוסרה`, undo)
}
