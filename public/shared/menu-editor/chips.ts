/**
 * Suggests alternatives below a meal: for each macro, the foods most similar to the meal's main source of it. A press
 * adds a food to the alternatives of that source.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { addAlt, dominantItemIndex, getChipOptions } from '../../../domain/nutrition/alternatives.ts'
import type { Food } from '../../../domain/nutrition/foods.ts'
import { MACROS, type Meal, type Role } from '../../../domain/nutrition/menu.ts'
import { VALUE_LABEL } from '../../../domain/nutrition/roles.ts'
import { chipAmount } from '../../../domain/nutrition/units.ts'
import { keyOf } from '../../ui/records.ts'
import { toast } from '../../ui/toast.ts'
import { keepPosition } from '../../ui/under-thumb.ts'
import { changeItem, type EditedMenu, latestItem, setOpen } from './menu.ts'

/**
 * A food offered as an alternative, with the text of its amount. `chipsOf` drops foods whose
 * amount is empty.
 */
interface Chip {
  food: Food
  amount: string
}

/**
 * Finds the meal's main source of the macro, then gives each similar food an amount based on that
 * source's calories.
 */
function chipsOf(menu: EditedMenu, meal: Meal, role: Role): Chip[] {
  // A meal without such an item counts as 0 calories instead of failing.
  const calories = meal.items[dominantItemIndex(meal, role)]?.calories ?? 0
  // The trainee's list goes along with the library, so that the choice of foods can take it into
  // account.
  return getChipOptions(meal, role, { ...menu.page.library.now(), avoid: menu.now.avoid })
    .map((food) => ({ food, amount: chipAmount(food.name, food, calories) }))
    .filter(({ amount }) => amount)
}

export function chipRows(menu: EditedMenu, meal: Meal): TemplateResult | typeof nothing {
  // The chips of every macro are needed at each drawing, though at most one group is shown: a
  // macro without chips has its button disabled. The cast is there because `Object.fromEntries`
  // loses the key type.
  const chips = Object.fromEntries(MACROS.map((role) => [role, chipsOf(menu, meal, role)])) as Record<
    Role,
    Chip[]
  >
  const { role: shown } = menu.open
  return html`
    <div class="meal-roles">
      <span class="quiet">חלופות לארוחה זו:</span>
      ${MACROS.map(
        (role) => html`
        <button
          class="button bare" aria-expanded=${shown === role} ?disabled=${!chips[role].length}
          @click=${() => setOpen(menu, { role: shown === role ? null : role })}
        >${VALUE_LABEL[role]}</button>`,
      )}
    </div>
    ${
      shown
        ? html`
          <div class="chips" role="group" aria-label=${`חלופות: ${VALUE_LABEL[shown]}`}>
            ${chips[shown].map(
              (chip) => html`
                <button class="chip" title="לחץ להוסיף לחלופות" @click=${addAltFromChip(menu, meal, chip, shown)}>
                  ${chip.food.name} <small class="quiet">(<bdi>${chip.amount}</bdi>)</small>
                </button>`,
            )}
          </div>`
        : nothing
    }`
}

/** Adds the alternative and opens its item to show it. The pressed button keeps its position on the screen. */
const addAltFromChip =
  (menu: EditedMenu, meal: Meal, { food, amount }: Chip, role: Role) =>
  (event: Event) => {
    // The main source is found again from the meal that was drawn. Its chips were made for that
    // same item, so the `!` expects it to exist.
    const item = meal.items[dominantItemIndex(meal, role)]!
    // This first call only tests whether the food can be added, and its result is dropped. The
    // real change is made below on the item's state at that moment, which stays as it is if
    // `addAlt` returns nothing.
    if (addAlt(latestItem(menu, meal, item), food)) {
      // Opening the item's fields changes the height above the chips. Both changes therefore run
      // inside `keepPosition`, which gets the button while the event still has its
      // `currentTarget`.
      keepPosition(event.currentTarget as Element, () => {
        changeItem(menu, meal, item, (now) => addAlt(now, food) ?? now)
        setOpen(menu, { fields: keyOf(item) })
      })
      toast(`✓ ${food.name} (${amount}) נוסף לחלופות`)
    } else {
      toast(`${food.name} כבר בחלופות`, 'err')
    }
  }
