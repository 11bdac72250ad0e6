/** Renders a food's amount, as text and as a count of a unit, and recalculates the food's values when it changes. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import {
  countOf,
  onQuantityInput,
  setItemAmount,
  setItemUnit,
  unitOf,
} from '../../../domain/nutrition/amounts.ts'
import type { Food } from '../../../domain/nutrition/foods.ts'
import type { Meal, MealItem } from '../../../domain/nutrition/menu.ts'
import { GRAM, getUnitsForFood, gramsNamed, typedAmount, type Unit } from '../../../domain/nutrition/units.ts'
import { numberInput, selectInput } from '../../ui/field.ts'
import { indexOf, keyOf, replaced } from '../../ui/records.ts'
import { withLibrary } from '../libraries/late.ts'
import { changeItem, changeMeal, type EditedMenu, itemsOf, latest, setOpen } from './menu.ts'

/** Shows the text as typed until the field loses focus. The stored amount has its unit already: "150 גרם" for "150". */
export function amountField(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult {
  const { amount } = menu.open
  const type = ({ currentTarget }: Event) => {
    const { value } = currentTarget as HTMLInputElement
    const items = itemsOf(menu, latest(menu, meal))
    // Not `item`: if the food was typed since the last render, that would restore its old name.
    const before = menu.open.amount?.before ?? items[indexOf(items, item)] ?? item
    setOpen(menu, { amount: { item: keyOf(item), text: value, before } })
    let typed: MealItem
    const measure = () => {
      typed = onQuantityInput(before, value, ...foodOf(menu, before))
      return typed
    }
    withLibrary(menu.page.library, (isLate) => {
      if (!isLate) changeItem(menu, meal, item, measure)
      else if (latest(menu, meal).items.includes(typed))
        // otherwise the food was changed again
        changeMeal(menu, meal, (now) => ({ ...now, items: replaced(now.items, item, measure) }))
    })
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

export const unclear = html`<span class="tone warn">לא ברור כמה זה בגרמים</span>`

/**
 * Whether the amount can't be converted to grams, so that the values don't follow it. False while the user is typing:
 * "3 בי" may become "3 ביצים".
 */
export function isUnclear(menu: EditedMenu, item: MealItem): boolean {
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
  const { foods } = page.library.now()
  const units = getUnitsForFood(found?.name ?? food, foods)
  const isKnown = !_unit || units.some(({ name }) => name === _unit)
  return [found, isKnown ? units : getUnitsForFood(food, foods)]
}

const unitLabel = ({ name, grams }: Unit) => (grams === 1 ? name : `${name} (${grams}g)`)

/** Empty until the library has loaded: before that, a food's own units aren't known. */
export function unitFields(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult | typeof nothing {
  if (!menu.page.library.now().isLoaded) return nothing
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
