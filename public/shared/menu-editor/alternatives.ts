/** Alternatives that the trainee may eat instead of a food: lists them, searches for more, and swaps one in. */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  addAlt,
  alternativesFor,
  type Choice,
  type Offer,
  offerOf,
  removeAlt,
  swapItemWithAlt,
} from '../../../domain/nutrition/alternatives.ts'
import { tenths } from '../../../domain/nutrition/foods.ts'
import {
  type Alternative,
  MACROS,
  type Meal,
  type MealItem,
  type Values,
} from '../../../domain/nutrition/menu.ts'
import { VALUE_LABEL } from '../../../domain/nutrition/roles.ts'
import { chipAmount } from '../../../domain/nutrition/units.ts'
import { press } from '../../ui/button.ts'
import { closeIcon } from '../../ui/icons.ts'
import { openSheet } from '../../ui/sheet.ts'
import { suggest } from '../../ui/suggest.ts'
import { toast } from '../../ui/toast.ts'
import { changeItem, type EditedMenu, foodsOf, latest, latestItem } from './menu.ts'
import './alternatives.css'

/**
 * Stored alternatives and the search field work on one food. Picking a suggestion adds to its
 * list, ✕ takes an entry out, and a swap first goes through a sheet that compares the values. Each
 * change is handed to `changeItem` as a function of the food as it is then, so it doesn't write
 * back the copy that was rendered.
 */
export const alternativesPart = (menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult => html`
  <div class="row wrap food-swaps">
    <span class="quiet">🔄 חלופות לפריט זה:</span>
    ${
      item.alternatives?.length
        ? item.alternatives.map((other, index) => alternative(menu, meal, item, other, index))
        : html`<small class="quiet">אין חלופות עדיין — חפש מאכל מהמאגר</small>`
    }
    ${picker(menu, meal, item)}
  </div>`

/**
 * An alternative is removed by its position in the list, but its offer is looked up by name.
 */
function alternative(menu: EditedMenu, meal: Meal, item: MealItem, { name }: Alternative, index: number) {
  // Without an offer, the amount shows as "?" and the swap button is left out. The entry can still
  // be removed.
  const offer = offerOf(item, name, foodsOf(menu))
  return html`
    <span class="swap">
      <span><bdi>${name}</bdi> · <bdi>${offer?.amount ?? '?'}</bdi></span>
      ${
        offer
          ? html`<button @click=${press(() => showSwapPreview(menu, meal, item, name))}>החלף ↙</button>`
          : nothing
      }
      <button
        aria-label=${`הסר את ${name} מהחלופות`}
        @click=${press(() => changeItem(menu, meal, item, (now) => removeAlt(now, index)))}
      >${closeIcon}</button>
    </span>`
}

/**
 * The list is worked out anew on focus and at each keystroke, so it opens even before anything is
 * typed.
 */
function picker(menu: EditedMenu, meal: Meal, item: MealItem): TemplateResult {
  const list = ({ currentTarget }: Event) => {
    const field = currentTarget as HTMLInputElement
    // A copy, so that the words for avoided foods reach the search without being written into the
    // shared library.
    const library = { ...menu.page.library.now(), avoid: menu.now.avoid }
    const choices = alternativesFor(item, latest(menu, meal), field.value, library)
    const suggestions = choices.map((choice) => ({
      text: choice.food.name,
      note: noteOf(item, choice),
      // `addAlt` may return nothing. The food then stays as it is.
      pick: () => {
        field.value = ''
        changeItem(menu, meal, item, (now) => addAlt(now, choice.food) ?? now)
      },
    }))
    // The count appears from 7 results on, and only if the library asks for it.
    suggest(
      field,
      suggestions,
      library.counted && choices.length > 6 ? `${choices.length} תוצאות · גלול לעוד` : undefined,
    )
  }
  return html`
    <input
      class="input" placeholder="הוסף חלופה — חפש מאכל..." aria-label="הוסף חלופה — חפש מאכל" autocomplete="off"
      @focus=${list} @input=${list}
    >`
}

/**
 * The amount is worked out from the calories of the food to be replaced. A score of 0.87 shows as
 * 87%, and a score of 0 shows no percentage.
 */
function noteOf(item: MealItem, { food, score }: Choice): TemplateResult {
  const amount = chipAmount(food.name, food, item.calories)
  return html`<bdi>${amount}</bdi>${score ? html` <b>${Math.round(score * 100)}%</b>` : nothing}`
}

/** Shows the values before and after a swap and asks for confirmation, because a swap changes what the trainee eats. */
function showSwapPreview(menu: EditedMenu, meal: Meal, shown: MealItem, name: string): void {
  // On a phone, the tap that ends the typing of a food or an amount can press this button at once.
  const item = latestItem(menu, meal, shown)
  // Worked out again from the latest food, because the offer on the pressed button may belong to
  // an older amount.
  const offer = offerOf(item, name, foodsOf(menu))
  if (!offer) return
  // `sheet` is assigned only below, which works because this runs at a press, when the sheet is
  // already open.
  const confirm = async () => {
    await sheet.close()
    // Closing is awaited, and the page may be gone by then. The offer passed on is the very one
    // that was previewed.
    if (menu.page.isOpen()) confirmSwap(menu, meal, item, offer)
  }
  const sheet = openSheet(
    { title: '🔄 השוואת ערכים — אישור החלפה' },
    html`
      <div class="swap-preview">
        ${side('לפני', item.food, item.quantity, item)}
        <span aria-hidden="true">←</span>
        ${side('אחרי', offer.name, offer.amount, offer, item)}
      </div>
      <div class="buttons">
        <button class="button" @click=${() => sheet.close()}>ביטול</button>
        <button class="button main" @click=${press(confirm)}>אשר החלפה ↙</button>
      </div>`,
  )
}

/**
 * Only the "after" side gets `before`, so only it shows differences. Calories of 0 appear as "?",
 * an empty quantity as a dash.
 */
const side = (title: string, name: string, quantity: string, values: Values, before?: Values) => html`
  <section>
    <h3 class="quiet">${title}</h3>
    <p><b>${name}</b><br><span class="quiet">${quantity || '—'}</span></p>
    <p><b class="num">${values.calories || '?'}</b> קל׳ ${difference(values.calories, before?.calories)}</p>
    ${MACROS.map(
      (macro) =>
        html`<p>${VALUE_LABEL[macro]}: <b class="num">${values[macro]}g</b> ${difference(values[macro], before?.[macro])}</p>`,
    )}
  </section>`

/**
 * Without `before`, the difference is 0 and nothing is shown. From 25 to 30 gives "+5", from 30 to
 * 25 gives "-5", whose sign comes with the number. The tone tells only the direction, and `dir`
 * keeps the sign in front of the digits within right-to-left text.
 */
function difference(after: number, before = after): TemplateResult | typeof nothing {
  const by = tenths(after - before)
  if (!by) return nothing
  return html`<bdi dir="ltr" class=${`tone ${by > 0 ? 'good' : 'bad'}`}>${by > 0 ? '+' : ''}${by}</bdi>`
}

/**
 * Runs only after the confirmation in the sheet.
 */
function confirmSwap(menu: EditedMenu, meal: Meal, item: MealItem, offer: Offer): void {
  changeItem(menu, meal, item, (now) => swapItemWithAlt(now, offer))
  toast(`✓ הוחלף ב-${offer.food.name} (${offer.grams}g)`)
}
