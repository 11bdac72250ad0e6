/** The form for a food that isn't in the library, with the values from its package. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { valuesIn } from '../../../../domain/nutrition/foods.ts'
import { VALUES, type Values, valuesFrom } from '../../../../domain/nutrition/menu.ts'
import { press } from '../../../ui/button.ts'
import { changed, update } from '../../../ui/draw.ts'
import { numberField, textField } from '../../../ui/field.ts'
import { tabs } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { dayOfPress, type Today } from '../../state.ts'
import { addFood, outcomeSoon } from './save.ts'
import { emptyManual, typed } from './typed.ts'

/**
 * Lives outside the form's template, so it outlasts redraws. It is a plain variable: each
 * assignment needs a `changed()` after it for the button to follow.
 */
let isAdding = false

export const manualFood = (today: Today): TemplateResult => html`
  <button type="button" class="button bare" aria-expanded=${typed.manualIsOpen} @click=${toggleManualFood}>
    ${typed.manualIsOpen ? '▲ סגור' : '+ הוסף מזון ידני (לא במאגר)'}
  </button>
  ${typed.manualIsOpen ? form(today) : nothing}`

/**
 * Closing the form leaves `typed.manual` as it is, so half-typed values are back when it opens
 * again.
 */
const toggleManualFood = (): void => update(typed, { manualIsOpen: !typed.manualIsOpen })

const LABELS: Readonly<Record<keyof Values, string>> = {
  calories: 'קלוריות',
  protein: 'חלבון g',
  carbs: 'פחמימה g',
  fat: 'שומן g',
}

function form(today: Today): TemplateResult {
  const { manual, manualMode } = typed
  const isPer100 = manualMode === 'per100'
  return html`
    <form id="manual-food" class="card" @submit=${press(() => addManualFood(today))}>
      ${tabs({
        label: 'הערכים הם',
        chosen: manualMode,
        choices: [
          ['per100', 'ערכים ל-100 גרם'],
          ['unit', 'ערכים למנה / יחידה'],
        ],
        choose: setManualMode,
      })}
      ${textField({ label: 'שם המאכל', name: 'name', value: manual.name, input: (name) => change({ name }) })}
      <p class="quiet">${isPer100 ? 'ערכים ל-100 גרם:' : 'ערכים למנה / יחידה אחת:'}</p>
      <div class="grid">
        ${VALUES.map((value) =>
          numberField({
            label: LABELS[value],
            grouped: true,
            value: manual.values[value],
            input: (amount) => change({ values: { ...typed.manual.values, [value]: amount } }),
          }),
        )}
      </div>
      ${numberField({
        label: isPer100 ? 'כמות בגרמים (למשל 150)' : 'כמות יחידות (ברירת מחדל 1)',
        name: 'amount',
        grouped: true,
        value: manual.amount,
        input: (amount) => change({ amount }),
      })}
      <p class="tone accent" role="status">${preview()}</p>
      <button class="button main" ?disabled=${isAdding}>${isAdding ? 'מוסיף...' : '➕ הוסף למעקב היומי'}</button>
    </form>`
}

/**
 * Keeps the typed numbers and changes only how they are read: an amount of 150 means 1.5 times the
 * values per 100 grams, but 150 portions in the other mode.
 */
const setManualMode = (mode: typeof typed.manualMode): void => update(typed, { manualMode: mode })

/**
 * Makes a new `manual` object for each edit. `addManualFood` compares object identity to notice
 * typing during a request, so don't change the object in place.
 */
const change = (part: Partial<typeof typed.manual>): void =>
  update(typed, { manual: { ...typed.manual, ...part } })

/** How many times the typed values the trainee ate. 0 while the amount is missing. */
function factor(): number {
  const amount = Math.max(0, typed.manual.amount ?? 0)
  // 150 grams give 1.5. In units, 2 gives 2, and an empty or zero amount counts as one portion, so
  // only the gram mode can return 0.
  return typed.manualMode === 'per100' ? amount / 100 : amount || 1
}

/** Returns the values to log, or null when all of them are 0. */
function eaten(): Values | null {
  const values = valuesFrom((value) => Math.max(0, typed.manual.values[value] ?? 0))
  // Here 100 stands for the typed values taken once: 150 grams pass 150, two portions pass 200.
  // Both modes thus share one calculation.
  const amounts = valuesIn(values, 100 * factor())
  // One value above 0 is enough, as for an oil that has only fat and calories.
  return VALUES.some((value) => amounts[value]) ? amounts : null
}

/**
 * Uses the same `eaten()` as the submission, so the line shows the numbers that will be logged.
 */
function preview(): unknown {
  const values = eaten()
  if (!values) return nothing
  const { calories, protein, carbs, fat } = values
  return html`← סה״כ שיתווסף: ${calories} קק"ל · חלבון <bdi>${protein}g</bdi> · פחמימה <bdi>${carbs}g</bdi> · שומן <bdi>${fat}g</bdi>`
}

async function addManualFood(today: Today): Promise<void> {
  const sent = typed.manual
  const name = sent.name.trim()
  const grams = typed.manualMode === 'per100' ? (sent.amount ?? 0) : 0
  if (!name) return ask('name', 'הזן שם מאכל')
  // Must come before the check of the values: without grams these are all 0 too, and the trainee
  // would be asked for the wrong thing.
  if (!factor()) return ask('amount', 'הזן כמות בגרמים')
  const values = eaten()
  if (!values) return toast('הזן ערכים תזונתיים', 'err')
  isAdding = true
  changed()
  const outcome = await outcomeSoon(
    addFood([{ log_date: dayOfPress(today), meal_type: typed.meal, food_name: name, grams, ...values }]),
  )
  isAdding = false
  // A refused food stays in the form to be corrected. If the trainee typed on while waiting,
  // `typed.manual` is another object and the new input is kept.
  if (outcome !== 'refused' && typed.manual === sent)
    Object.assign(typed, { manual: emptyManual(), manualIsOpen: false })
  if (outcome === 'stored') toast(`${name} נוסף למעקב ✓`, 'ok', { seconds: 4 })
  changed()
}

/**
 * Finds the field by its `name` attribute, which only the food's name and the amount have.
 */
function ask(field: string, text: string): void {
  document.querySelector<HTMLElement>(`#manual-food [name="${field}"]`)?.focus()
  toast(text, 'err')
}
