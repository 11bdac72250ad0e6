/**
 * Renders the foods of a meal's options, except for the first option. Each food is there for one macro, such as
 * protein, and can be swapped for another source of it.
 */
import { html, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { heldIn } from '../../../domain/nutrition/avoided-foods.ts'
import { isProposed } from '../../../domain/nutrition/food-category.ts'
import { searchFoods } from '../../../domain/nutrition/food-names.ts'
import type { Meal, MealItem, MealOption, Role, Values } from '../../../domain/nutrition/menu.ts'
import { optionItemRole, type Swap, swapVariantItem } from '../../../domain/nutrition/option-items.ts'
import { roleFoods, VALUE_LABEL } from '../../../domain/nutrition/roles.ts'
import { ask } from '../../ui/ask.ts'
import { numberInput, selectAll } from '../../ui/field.ts'
import { type Change, keyOf, replaced } from '../../ui/records.ts'
import { suggest } from '../../ui/suggest.ts'
import { toast } from '../../ui/toast.ts'
import { foodSlot } from './item.ts'
import { type EditedMenu, foodsOf, latest } from './menu.ts'

type ChangeOption = (change: Change<MealOption>) => void

/**
 * `change` replaces this one option in the menu. A swap addresses its food by index, since the
 * role and the replacement are worked out from the position in the option, whereas edits to
 * amounts find the food by its record.
 */
export const optionItems = (
  menu: EditedMenu,
  meal: Meal,
  option: MealOption,
  change: ChangeOption,
): unknown =>
  repeat(option.items, keyOf, (item, index) => {
    // The role decides which macro the row is about: its label, the foods on offer and the second
    // number of a food entered by hand.
    const role = optionItemRole(meal, option, index)
    const tools: Tools = {
      swap: (typed) => swap(menu, meal, index, typed, change),
      change: (next) => change((now) => ({ ...now, items: replaced(now.items, item, next) })),
    }
    return foodSlot(menu, item, () => fields(menu, item, role, tools))
  })

interface Tools {
  swap(typed: string): unknown
  change(change: Change<MealItem>): void
}

function fields(menu: EditedMenu, item: MealItem, role: Role, { swap, change }: Tools): TemplateResult {
  const label = VALUE_LABEL[role]
  const list = (field: HTMLInputElement, typed: string) => {
    // Blank text leaves this empty, which selects the other filter below. The matches become a set
    // because they only decide membership: the order on screen stays that of `roleFoods`.
    const found = typed.trim() && new Set(searchFoods(typed, foodsOf(menu)))
    // A search may also find foods that the trainee avoids or that aren't normally proposed.
    // Without typed text, both kinds are left out.
    const foods = roleFoods(role, foodsOf(menu)).filter((food) =>
      found ? found.has(food) : isProposed(food.name) && !heldIn(food.name, menu.now.avoid),
    )
    suggest(
      field,
      foods.slice(0, 30).map((food) => ({
        text: food.name,
        note: html`${label} ${food[role]}g`,
        // Setting the value from code fires no `change` event, so the swap is called directly.
        pick: () => {
          field.value = food.name
          swap(food.name)
        },
      })),
    )
  }
  /** The present food is selected, so that typing replaces it: the list is that of an empty field. */
  const enter = (event: Event) => {
    selectAll(event)
    list(event.currentTarget as HTMLInputElement, '')
  }
  const type = ({ currentTarget }: Event) => {
    const field = currentTarget as HTMLInputElement
    list(field, field.value)
  }
  const leave = ({ currentTarget }: Event) => {
    const field = currentTarget as HTMLInputElement
    // A field left blank gets the present food's name back, and an unchanged name does nothing.
    // Any other text is tried as a swap, even if it wasn't picked from the list.
    if (!field.value.trim()) field.value = item.food
    else if (field.value !== item.food) swap(field.value)
  }
  const number = (value: keyof Values, name: string) =>
    numberInput({
      label: name,
      placeholder: name,
      grouped: true,
      value: item[value] || null,
      // A missing number is stored as 0, and `item[value] || null` shows a 0 as an empty field
      // again.
      input: (typed) => change((now) => ({ ...now, [value]: typed ?? 0 })),
    })
  return html`
    <div class="row wrap option-food">
      <span class="quiet">${label}</span>
      <input
        class=${`input grow ${item.manual ? 'by-hand' : ''}`} placeholder=${`מקור ${label}`} aria-label=${`מקור ${label}`}
        autocomplete="off" .value=${item.food} @focus=${enter} @input=${type} @change=${leave}
      >
      ${
        item.manual
          ? html`
            <input
              class="input by-hand-amount" placeholder="כמות" aria-label="כמות" autocomplete="off" .value=${live(item.quantity)}
              @input=${({ currentTarget }: Event) => {
                const { value } = currentTarget as HTMLInputElement
                change((now) => ({ ...now, quantity: value }))
              }}
            >
            ${number('calories', 'קל׳')} ${number(role, label)}`
          : html`<span>${item.quantity || '—'} · <b class="num">${Math.round(item.calories)}</b> קל׳</span>`
      }
    </div>`
}

/**
 * Swaps the food at `index` for the one typed, then deals with a name the library lacks or with
 * another problem. After a food is added to the library, it runs again with the name stored there.
 */
async function swap(
  menu: EditedMenu,
  meal: Meal,
  index: number,
  typed: string,
  change: ChangeOption,
): Promise<void> {
  // Until the library is loaded, a food that it does contain could pass for unknown.
  await menu.page.library.loaded()
  let swapped: Swap | null = null
  // The swap is worked out inside the change, so it starts from the option as it is after the
  // wait. The result is kept outside for the messages below. If the meal or option is gone, this
  // function isn't called, `swapped` stays null and no message follows.
  change((now) => {
    swapped = swapVariantItem(latest(menu, meal), now, index, typed, foodsOf(menu))
    return swapped?.option ?? now
  })
  const { unknown, problem }: Partial<Swap> = swapped ?? {}
  const name = typed.trim()
  const offer = `"${name}" אינו במאגר.\n\nלהוסיף אותו למאגר שלך עם ערכים תזונתיים?\nכך הוא יהיה זמין בכל תפריט.`
  // The page may have been closed while the library was loading, and a question would then appear
  // out of place.
  if (!menu.page.isOpen()) return
  const swapAgain = (added: string) => swap(menu, meal, index, added, change)
  // The press that left the field was meant for something else.
  if (unknown && (await ask(offer, { yes: 'הוסף למאגר', no: 'אמלא ידנית', unexpected: true })))
    menu.page.addFood(name, swapAgain)
  else if (problem) toast(problem, 'err')
}
