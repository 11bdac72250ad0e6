/** Renders one food of a meal: a line with its values, or its fields while it is open. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { number } from '../../../domain/numbers.ts'
import { withFood, withTypedFood } from '../../../domain/nutrition/food-amounts.ts'
import { isObviousMatch, suggestedFoods } from '../../../domain/nutrition/food-names.ts'
import { type Meal, type MealItem, VALUES, type Values } from '../../../domain/nutrition/menu.ts'
import { press } from '../../ui/button.ts'
import { redraw } from '../../ui/draw.ts'
import { numberInput } from '../../ui/field.ts'
import { closeIcon, downIcon } from '../../ui/icons.ts'
import { elementOf, idOf } from '../../ui/records.ts'
import { suggest } from '../../ui/suggest.ts'
import { withLibrary } from '../libraries/late.ts'
import { alternativesPart } from './alternatives.ts'
import { amountField, isUnclear, unclear, unitFields } from './amount.ts'
import { removeItem, toggleFields } from './meal-changes.ts'
import { changeItem, type EditedMenu, foodsOf, isOpen, latestItem, setOpen } from './menu.ts'
import './item.css'

/**
 * Calories must stay first: the folded line shows them separately and takes the others with
 * `slice(1)`. The name also labels the input and marks the number in the line.
 */
const values: readonly [value: keyof Values, name: string, placeholder: string][] = [
  ['calories', 'קלוריות', 'קל׳'],
  ['protein', 'חלבון', 'P'],
  ['carbs', 'פחמימה', 'C'],
  ['fat', 'שומן', 'F'],
]

/** Whether a food is shown as a line. Only one food's fields are open at a time, and only if the user may edit. */
export const isFoldedFood = (menu: EditedMenu, item: MealItem): boolean =>
  !menu.page.mayEdit() || !isOpen(menu, item)

/**
 * The fields are passed as a function, so they are built only for an open food and not for each
 * folded line.
 */
export const itemRow = (menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult =>
  foodSlot(menu, item, () => [fields(menu, meal, item), furtherFields(menu, meal, item)])

/** Renders a food's line and its fields in the same element, so that the keyboard can move from one to the other. */
export const foodSlot = (menu: EditedMenu, item: MealItem, opened: () => unknown): TemplateResult => {
  const isFolded = isFoldedFood(menu, item)
  return html`
    <div id=${idOf(item)} class=${isFolded ? 'food' : 'food opened'} role="group" aria-label=${item.food || 'מזון'}>
      ${isFolded ? foodLine(menu, item) : opened()}
    </div>`
}

/**
 * Editors get a button that opens the fields, with the number of alternatives and a mark on an
 * unclear amount. Readers get plain text with the alternatives' names, since they can't open the
 * food to see them.
 */
function foodLine(menu: EditedMenu, item: MealItem): TemplateResult {
  const { food, quantity, alternatives = [] } = item
  const mayEdit = menu.page.mayEdit()
  const count = mayEdit && alternatives.length ? html` <small>🔄 ${alternatives.length}</small>` : nothing
  const doubt = mayEdit && isUnclear(menu, item) ? html` · <small>${unclear}</small>` : nothing
  const shown = html`
    <b class="what clip">${food || 'מזון'}</b>
    <span class="num calories">${number(item.calories)}</span>
    <span class="how">
      <span class="amount">${quantity || '—'}${doubt}${count}</span>
      ${values.slice(1).map(([value, name]) => html`<span class="num" data-of=${name}>${number(item[value])}</span>`)}
    </span>`
  if (mayEdit)
    return html`
      <button class="menu-food line" aria-expanded="false" @click=${() => toggleFields(menu, item)}>${shown}${downIcon}</button>`
  return html`
    <div class="menu-food line">${shown}</div>
    ${alternatives.length ? html`<small class="others">🔄 ${alternatives.map(({ name }) => name).join(' · ')}</small>` : nothing}`
}

/**
 * A value of 0 is shown as an empty field, and an emptied field is stored as 0. Clearing "12"
 * therefore stores 0, and the placeholder returns. One value other than 0 is enough to mark the
 * row as filled.
 */
const fields = (menu: EditedMenu, meal: Meal, item: MealItem) => html`
  <div class=${VALUES.some((value) => item[value]) ? 'menu-food filled' : 'menu-food'}>
    ${foodField(menu, meal, item)}
    ${amountField(menu, meal, item)}
    ${values.map(
      ([value, name, placeholder]) => html`
        <label>
          <small class="only-phone" aria-hidden="true">${name}</small>
          ${numberInput({
            label: name,
            placeholder,
            grouped: true,
            value: item[value] || null,
            input: (typed) => changeItem(menu, meal, item, (now) => ({ ...now, [value]: typed ?? 0 })),
          })}
        </label>`,
    )}
    <button class="button bare icon" aria-label="הסר מזון" @click=${press(() => removeItem(menu, meal, item))}>${closeIcon}</button>
  </div>`

const furtherFields = (menu: EditedMenu, meal: Meal, item: MealItem) => html`
  <div class="food-more">
    <div class="row wrap food-unit">${unitFields(menu, meal, item)}</div>
    ${alternativesPart(menu, meal, item)}
  </div>`

/**
 * Typing changes the name at once and offers foods. The name is settled either by picking one of
 * them or by leaving the field, and `menu.open.renamed` tells the two apart: it holds the item
 * from before the typing until one of them clears it.
 */
function foodField(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult {
  const type = ({ currentTarget }: Event) => {
    const field = currentTarget as HTMLInputElement
    // Keeps the item only at the first keystroke; `??` preserves it through later ones. When
    // "אורז" is retyped as "פסטה", `renamed` still holds "אורז" after the last letter. This must
    // come before `changeItem`, which overwrites the name.
    setOpen(menu, { renamed: menu.open.renamed ?? latestItem(menu, meal, item) })
    changeItem(menu, meal, item, (now) => ({ ...now, food: field.value }))
    // The suggestions are made from the field's text when the callback runs. Only the first can be
    // marked as meant, and only if it clearly matches that text.
    withLibrary(menu.page.library, () =>
      suggest(
        field,
        suggestedFoods(field.value, foodsOf(menu)).map((food, index) => ({
          isMeant: !index && isObviousMatch(field.value, food),
          text: html`
            ${food.name}<br>
            <small class="quiet"><bdi>${food.calories}קק"ל</bdi> | <bdi dir="ltr">P${food.protein}g C${food.carbs}g F${food.fat}g</bdi></small>`,
          // Clears `renamed` before anything else, because moving the focus below can fire the
          // field's change event, and `leave` must then find nothing to do.
          pick: () => {
            const { renamed } = menu.open
            setOpen(menu, { renamed: null })
            // `withFood` gets the item with its name from before the typing, not with the
            // half-typed search text. If nothing was kept, the current name is used.
            changeItem(menu, meal, item, (now) =>
              withFood({ ...now, food: renamed?.food ?? now.food }, food, foodsOf(menu)),
            )
            // Draws at once, so that the amount field matches the picked food before it gets the
            // focus.
            redraw()
            elementOf(item)?.querySelector<HTMLElement>('.amount input')?.focus()
          },
        })),
      ),
    )
  }
  // Handles a name that was typed out without picking a suggestion, by looking it up among the
  // known foods.
  const leave = async ({ currentTarget }: Event) => {
    // The value is read before the wait, because `currentTarget` is null once the event has been
    // dispatched.
    const { value } = currentTarget as HTMLInputElement
    const { renamed } = menu.open
    if (!renamed) return // a suggestion was picked
    setOpen(menu, { renamed: null })
    // The lookup needs the foods, which may still be loading when the user leaves the field.
    await menu.page.library.loaded()
    // The name may have changed again during the wait. The item is then left as it is, so that a
    // late lookup doesn't overwrite newer typing.
    changeItem(menu, meal, item, (now) =>
      now.food === value ? withTypedFood(now, renamed, foodsOf(menu)) : now,
    )
  }
  // `live` compares with what the field really contains and not with the last drawn value, so a
  // name changed in code also replaces text that the user typed.
  return html`
    <input
      class="input what" placeholder="מזון" aria-label="מזון" autocomplete="off" enterkeyhint="next"
      .value=${live(item.food)} @input=${type} @change=${leave}
    >`
}
