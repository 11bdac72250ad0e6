/** Renders one food of a meal: a line with its values, or its fields while it is open. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { number } from '../../../domain/numbers.ts'
import {
  countOf,
  onQuantityInput,
  setItemAmount,
  setItemUnit,
  unitOf,
  withFood,
} from '../../../domain/nutrition/amounts.ts'
import { isObviousMatch, suggestedFoods } from '../../../domain/nutrition/food-names.ts'
import type { Food } from '../../../domain/nutrition/foods.ts'
import { type Meal, type MealItem, VALUES, type Values } from '../../../domain/nutrition/menu.ts'
import { GRAM, getUnitsForFood, gramsNamed, typedAmount, type Unit } from '../../../domain/nutrition/units.ts'
import { press } from '../../ui/button.ts'
import { redraw } from '../../ui/draw.ts'
import { numberInput, selectInput } from '../../ui/field.ts'
import { closeIcon, downIcon } from '../../ui/icons.ts'
import { keyOf } from '../../ui/records.ts'
import { suggest } from '../../ui/suggest.ts'
import { alternativesPart } from './alternatives.ts'
import { removeItem, toggleFields } from './meal-changes.ts'
import { changeItem, type EditedMenu, elementOf, idOf, isOpen, setOpen } from './menu.ts'
import './item.css'

const values: readonly [value: keyof Values, name: string, placeholder: string][] = [
  ['calories', 'קלוריות', 'קל׳'],
  ['protein', 'חלבון', 'P'],
  ['carbs', 'פחמימה', 'C'],
  ['fat', 'שומן', 'F'],
]

/** Whether a food is shown as a line. Only one food's fields are open at a time, and only if the user may edit. */
export const isFoldedFood = (menu: EditedMenu, item: MealItem): boolean =>
  !menu.page.mayEdit() || !isOpen(menu, item)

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
    <div class="food-unit">${unitFields(menu, meal, item)}</div>
    ${alternativesPart(menu, meal, item)}
  </div>`

function foodField(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult {
  const type = ({ currentTarget }: Event) => {
    const field = currentTarget as HTMLInputElement
    changeItem(menu, meal, item, (now) => ({ ...now, food: field.value }))
    suggest(
      field,
      suggestedFoods(field.value, menu.page.library().foods).map((food, index) => ({
        isMeant: !index && isObviousMatch(field.value, food),
        text: html`
          ${food.name}<br>
          <small class="quiet"><bdi>${food.calories}קק"ל</bdi> | <bdi dir="ltr">P${food.protein}g C${food.carbs}g F${food.fat}g</bdi></small>`,
        pick: () => {
          changeItem(menu, meal, item, (now) => withFood(now, food))
          redraw()
          elementOf(item)?.querySelector<HTMLElement>('.amount input')?.focus()
        },
      })),
    )
  }
  return html`
    <input
      class="input what" placeholder="מזון" aria-label="מזון" autocomplete="off" enterkeyhint="next"
      .value=${live(item.food)} @input=${type}
    >`
}

/** Shows the text as typed until the field loses focus. The stored amount has its unit already: "150 גרם" for "150". */
function amountField(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult {
  const { amount } = menu.open
  const type = ({ currentTarget }: Event) => {
    const { value } = currentTarget as HTMLInputElement
    const { before } = menu.open.amount ?? { before: item }
    setOpen(menu, { amount: { item: keyOf(item), text: value, before } })
    changeItem(menu, meal, item, () => onQuantityInput(before, value, ...foodOf(menu, before)))
  }
  return html`
    <label class="amount">
      <small class="only-phone" aria-hidden="true">כמות ${isUnclear(menu, item) ? html`— ${unclear}` : nothing}</small>
      <input
        class=${isUnclear(menu, item) ? 'input by-hand' : 'input'} placeholder="כמות" aria-label="כמות"
        autocomplete="off" enterkeyhint="next"
        inputmode=${isWeighed(item) ? 'decimal' : 'text'}
        .value=${live(amount?.item === keyOf(item) ? amount.text : item.quantity)}
        @focus=${({ currentTarget }: Event) => (currentTarget as HTMLInputElement).select()}
        @input=${type} @blur=${() => setOpen(menu, { amount: null })}
      >
    </label>`
}

/** Whether the amount is in grams. Then digits are enough; spoons and slices need a keyboard with letters. */
const isWeighed = ({ quantity }: MealItem): boolean => !quantity || /^[\d.]+\s*(גרם|g)?$/.test(quantity)

const unclear = html`<span class="tone warn">לא ברור כמה זה בגרמים</span>`

/**
 * Whether the amount can't be converted to grams, so that the values don't follow it. False while the user is typing:
 * "3 בי" may become "3 ביצים".
 */
function isUnclear(menu: EditedMenu, item: MealItem): boolean {
  const { food, quantity } = item
  const isTyped = menu.open.amount?.item === keyOf(item)
  if (isTyped || !quantity.trim() || gramsNamed(quantity) !== null) return false
  const [found, units] = foodOf(menu, item)
  return !!found && !typedAmount(quantity, units, food)
}

/**
 * Returns the food from the library, and the units in which it can be measured. The coach may have written "ביצים" for
 * "ביצה", whose units count then, unless the item still has a unit that only its own name offers.
 */
function foodOf({ page }: EditedMenu, { food, _unit }: MealItem): [Food | null, readonly Unit[]] {
  const found = page.findFood(food)
  const { foods } = page.library()
  const units = getUnitsForFood(found?.name ?? food, foods)
  const isKnown = !_unit || units.some(({ name }) => name === _unit)
  return [found, isKnown ? units : getUnitsForFood(food, foods)]
}

const unitLabel = ({ name, grams }: Unit) => (grams === 1 ? name : `${name} (${grams}g)`)

function unitFields(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult {
  const [food, units] = foodOf(menu, item)
  const unit = unitOf(item, units)
  const count = countOf(item, food)
  return html`
    <span class="quiet">מידה:</span>
    <span class="unit-choice">
      ${selectInput({
        label: 'מידה',
        value: unit.name,
        choices: units.map((choice) => [choice.name, unitLabel(choice)] as const),
        change: (name) => changeItem(menu, meal, item, (now) => setItemUnit(now, name, ...foodOf(menu, now))),
      })}
    </span>
    <span class="quiet">×</span>
    <span class="unit-count">
      ${numberInput({
        label: `כמה ${unit.name === GRAM.name ? 'גרמים' : unit.name}`,
        grouped: true,
        value: count || null,
        input: (typed) =>
          changeItem(menu, meal, item, (now) => setItemAmount(now, typed ?? 0, ...foodOf(menu, now))),
      })}
    </span>
    ${
      isUnclear(menu, item)
        ? html`<small class="only-desk">${unclear}</small>`
        : html`<bdi class="quiet num" dir="ltr">= ${Math.round((count || 1) * unit.grams * 10) / 10}g</bdi>`
    }`
}
