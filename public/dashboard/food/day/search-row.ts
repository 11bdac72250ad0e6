/** The form for adding a food from the library, by name and grams. */
import { html, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { isObviousMatch, suggestedFoods } from '../../../../domain/nutrition/food-names.ts'
import { type Food, tenths } from '../../../../domain/nutrition/foods.ts'
import { type Values, valuesFrom } from '../../../../domain/nutrition/menu.ts'
import { getUnitsForFood, typedAmount } from '../../../../domain/nutrition/units.ts'
import { press } from '../../../ui/button.ts'
import { changed, redraw, update } from '../../../ui/draw.ts'
import { numberInput } from '../../../ui/field.ts'
import { searchIcon } from '../../../ui/icons.ts'
import { readNumber } from '../../../ui/numbers.ts'
import { suggest } from '../../../ui/suggest.ts'
import { toast } from '../../../ui/toast.ts'
import { app, dayOfPress, type Today } from '../../state.ts'
import { foodItems } from './libraries.ts'
import { addFood, outcomeSoon } from './save.ts'
import { emptySearch, typed } from './typed.ts'

let isAdding = false

export const searchRow = (today: Today): TemplateResult => html`
  <form id="food-search" @submit=${press(() => addFoodLog(today))}>
    <label class="search">
      ${searchIcon}
      <input
        class="input" type="search" enterkeyhint="next" autocomplete="off" aria-label="חפש מאכל" placeholder="חפש מאכל..."
        .value=${live(typed.search.name)} @input=${onFoodInput} @focus=${({ currentTarget }: Event) => listFoods(currentTarget as HTMLInputElement)}
      >
    </label>
    ${numberInput({
      label: 'גרם',
      placeholder: 'גרם',
      value: typed.search.grams,
      read: (text) => gramsIn(text, typed.search.name),
      input: (grams) => {
        change({ grams })
      },
    })}
    <button class="button main" ?disabled=${isAdding}>${isAdding ? 'מוסיף...' : 'הוסף'}</button>
  </form>
  <p class="quiet" role="status">${preview()}</p>`

const change = (part: Partial<typeof typed.search>): void =>
  update(typed, { search: { ...typed.search, ...part } })

function onFoodInput(event: Event): void {
  const field = event.currentTarget as HTMLInputElement
  change({ name: field.value, food: null })
  listFoods(field)
  // On a slow connection, the foods may load after the name was typed.
  if (!foodItems.of(app)) void foodItems.answer(app).then(() => listFoods(field))
}

/** Removes a leading count: "3 ביצים" searches for "ביצים". */
const withoutCount = (text: string): string => text.replace(/^\s*[\d.,]+ (?=\p{L})/u, '')

const matchesOf = (name: string): readonly Food[] =>
  suggestedFoods(withoutCount(name), foodItems.of(app) ?? [])

/** The newest name whose matching foods the trainee has seen. */
let offered = ''

function listFoods(field: HTMLInputElement): void {
  const name = withoutCount(field.value)
  const found = typed.search.food ? [] : matchesOf(field.value)
  if (foodItems.of(app) && field.matches(':focus')) offered = field.value
  suggest(
    field,
    found.map((food, index) => ({
      isMeant: !index && isObviousMatch(name, food),
      text: html`<b>${food.name}</b><br><small class="quiet">ל-<bdi>100g</bdi>: ${food.calories}קק"ל · ${macros(food, String)}</small>`,
      pick: () => pickFood(food),
    })),
    undefined,
    field.form!,
  )
}

function pickFood(food: Food): void {
  const { name, grams } = typed.search
  const counted = name === withoutCount(name) ? null : gramsIn(name, food.name)
  change({ food, name: food.name, grams: counted || grams })
  redraw()
  fillIn('.num')
}

/** Returns the grams of a typed weight or amount, such as "180", "3 ביצים" or "חצי כוס". */
function gramsIn(text: string, food: string): number | null {
  const grams = readNumber(text, true)
  if (!Number.isNaN(grams)) return grams
  const amount = typedAmount(text, getUnitsForFood(food, foodItems.of(app) ?? []), food)
  return amount ? amount.count * (amount.unit?.grams ?? 1) : Number.NaN
}

const fillIn = (field: string): void => document.querySelector<HTMLElement>(`#food-search ${field}`)?.focus()

const macros = ({ protein, carbs, fat }: Values, shown: (value: number) => string): TemplateResult =>
  html`<bdi>P${shown(protein)}g</bdi> · <bdi>C${shown(carbs)}g</bdi> · <bdi>F${shown(fat)}g</bdi>`

/** Shows the values of the chosen food, for 100 g until a weight is typed. */
function preview(): unknown {
  const { food, grams, name } = typed.search
  if (!food && name.trim() && !foodItems.of(app))
    return foodItems.failure(app) ? 'מאגר המזון לא נטען' : 'מאגר המזון נטען...'
  if (!food) return ''
  const share = (grams && grams > 0 ? grams : 100) / 100
  const whole = (value: number) => String(Math.round(value * share))
  return html`← ${whole(food.calories)} קק"ל · ${macros(food, whole)}`
}

/**
 * For a name that was typed before the foods had loaded: waits for them, and offers those that match. Returns true when
 * none does; the food is then logged without values.
 */
async function isUnknownFood(sent: typeof typed.search): Promise<boolean> {
  isAdding = true
  changed()
  const { error } = await foodItems.answer(app)
  isAdding = false
  changed()
  if (typed.search !== sent) return false
  if (error) toast('מאגר המזון לא נטען. נסה שוב.', 'err')
  else if (!matchesOf(sent.name).length) return true
  else fillIn('[type="search"]')
  return false
}

async function addFoodLog(today: Today): Promise<void> {
  const sent = typed.search
  const { food, grams } = sent
  const food_name = sent.name.trim()
  if (!food_name || !grams || grams <= 0) return fillIn(food_name ? '.num' : '[type="search"]')
  if (!food && sent.name !== offered && !(await isUnknownFood(sent))) return
  const of = food?.name === food_name ? food : null
  const values = valuesFrom((value) => tenths(((of?.[value] ?? 0) * grams) / 100))
  // After Enter, the trainee goes on typing. After a tap on the button, a focused field would open the phone's keyboard.
  const field = document.activeElement
  const goesOn = field?.matches('#food-search input')
  isAdding = true
  changed()
  const outcome = await outcomeSoon(
    addFood([{ log_date: dayOfPress(today), meal_type: typed.meal, food_name, grams, ...values }]),
  )
  isAdding = false
  if (outcome !== 'refused' && typed.search === sent) typed.search = emptySearch()
  redraw()
  if (goesOn && outcome !== 'refused' && document.activeElement === field) fillIn('[type="search"]')
}
