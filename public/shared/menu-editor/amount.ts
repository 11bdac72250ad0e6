/** Renders a food's amount, as text and as a count of a unit, and recalculates the food's values when it changes. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import {
  amountOf,
  onQuantityInput,
  setItemAmount,
  setItemUnit,
} from '../../../domain/nutrition/food-amounts.ts'
import { tenths } from '../../../domain/nutrition/foods.ts'
import type { Meal, MealItem } from '../../../domain/nutrition/menu.ts'
import { GRAM, type Unit } from '../../../domain/nutrition/units.ts'
import { numberInput, selectInput } from '../../ui/field.ts'
import { keyOf, replaced } from '../../ui/records.ts'
import { withLibrary } from '../libraries/late.ts'
import { changeItem, changeMeal, type EditedMenu, foodsOf, latest, latestItem, setOpen } from './menu.ts'

/** Shows the text as typed until the field loses focus. The stored amount has its unit already: "150 גרם" for "150". */
export function amountField(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult {
  const { amount } = menu.open
  const type = ({ currentTarget }: Event) => {
    const { value } = currentTarget as HTMLInputElement
    // Not `item`: if the food was typed since the last render, that would restore its old name.
    const before = menu.open.amount?.before ?? latestItem(menu, meal, item)
    setOpen(menu, { amount: { item: keyOf(item), text: value, before } })
    let typed: MealItem
    const measure = () => {
      typed = onQuantityInput(before, value, foodsOf(menu))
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
  const isTyped = menu.open.amount?.item === keyOf(item)
  if (isTyped || !item.quantity.trim()) return false
  const { food, grams } = amountOf(item, foodsOf(menu))
  return !!food && grams === null
}

const unitLabel = ({ name, grams }: Unit) => (grams === 1 ? name : `${name} (${tenths(grams)}g)`)

/** Empty until the library has loaded: before that, a food's own units aren't known. */
export function unitFields(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult | typeof nothing {
  if (!menu.page.library.now().isLoaded) return nothing
  const { units, unit, count } = amountOf(item, foodsOf(menu))
  return html`
    <span class="quiet">מידה:</span>
    <span class="unit-choice">
      ${selectInput({
        label: 'מידה',
        value: unit.name,
        choices: units.map((choice) => [choice.name, unitLabel(choice)] as const),
        change: (name) => changeItem(menu, meal, item, (now) => setItemUnit(now, name, foodsOf(menu))),
      })}
    </span>
    <span class="quiet">×</span>
    <span class="unit-count">
      ${numberInput({
        label: `כמה ${unit.name === GRAM.name ? 'גרמים' : unit.name}`,
        grouped: true,
        value: item._qty === 0 ? null : count, // the user has cleared the field
        input: (typed) =>
          changeItem(menu, meal, item, (now) => setItemAmount(now, typed ?? 0, foodsOf(menu))),
      })}
    </span>
    ${
      isUnclear(menu, item)
        ? html`<small class="only-desk">${unclear}</small>`
        : html`<bdi class="quiet num" dir="ltr">= ${tenths(count * unit.grams)}g</bdi>`
    }`
}
