/**
 * The sheet for a user's own foods: products missing from the food file, entered once and offered in all their menus.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { checkFoodMacros } from '../../../domain/nutrition/macro-check.ts'
import { VALUES, type Values, valuesOf } from '../../../domain/nutrition/menu.ts'
import { sb } from '../../backend.ts'
import { refusal } from '../../rows/answers.ts'
import { storeRow } from '../../rows/latest.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import type { Dialog } from '../../ui/dialog.ts'
import { update } from '../../ui/draw.ts'
import { numberField, textField } from '../../ui/field.ts'
import { deleteIcon } from '../../ui/icons.ts'
import { status } from '../../ui/loading.ts'
import { openSheet } from '../../ui/sheet.ts'
import { toast } from '../../ui/toast.ts'
import type { Person } from './files.ts'
import { type OwnFood, ownFoods } from './foods.ts'
import './own-food.css'

/** What the form's fields hold. Values are per 100 grams, and empty ones count as 0. */
type Typed = { name: string; unit_g: number | null } & Record<keyof Values, number | null>

/**
 * State of one open sheet. The field handlers, the save and the delete all work on this one
 * object, and `typed` is replaced by a new object at every change instead of being edited in
 * place.
 */
interface Form {
  person: Person
  sheet: Dialog
  typed: Typed
  problem: string | null
  /** Called after a food was saved. */
  added?(name: string): unknown
}

/**
 * Both the start of a new form and the state after a successful save, so it is shared by all
 * sheets. Changes must go into a copy, as the field handlers do, or the next form would open with
 * old values.
 */
const nothingTyped: Typed = { name: '', calories: null, protein: null, carbs: null, fat: null, unit_g: null }

/**
 * Opens the form with `name` already filled in, for example with what the user has just searched
 * for. `added` gets the trimmed name, and only after a save that succeeded.
 */
export function openFoodAdd(person: Person, name: string, added?: (name: string) => unknown): void {
  const title = '➕ מוצר חדש למאגר שלי'
  // The cast is needed because `sheet` is still missing here. The view reads `form.sheet` only
  // inside the click handler of the cancel button, so drawing the form doesn't depend on it.
  const form = { person, typed: { ...nothingTyped, name }, problem: null, added } as Form
  form.sheet = openSheet({ title, layout: 'side' }, () => view(form))
}

function view(form: Form): TemplateResult {
  // Calculated anew from the typed values at each drawing, so the hint below the fields follows
  // the typing. It only informs: saving doesn't look at it.
  const check = checkFoodMacros(valuesOf(form.typed))
  const number = (field: Exclude<keyof Typed, 'name'>, label: string, placeholder = '0') =>
    numberField({
      label,
      placeholder,
      grouped: true,
      min: 0,
      value: form.typed[field],
      input: (typed) => update(form, { typed: { ...form.typed, [field]: typed } }),
    })
  return html`
    <form class="stack" novalidate @submit=${press(() => saveCoachFood(form))}>
      <p class="quiet">
        הערכים הם <b>ל-100 גרם</b>, כמו שרשום על האריזה. המוצר יהיה זמין רק לך, בכל התפריטים והחלופות.
      </p>
      ${textField({
        label: 'שם המוצר *',
        placeholder: 'לדוגמה: סטייק אנטריקוט מהקצב',
        autofocus: true,
        value: form.typed.name,
        input: (name) => update(form, { typed: { ...form.typed, name } }),
      })}
      <div class="own-food-values">
        ${number('calories', 'קלוריות ל-100ג')} ${number('protein', 'חלבון ל-100ג')}
        ${number('carbs', 'פחמימה ל-100ג')} ${number('fat', 'שומן ל-100ג')}
      </div>
      ${number('unit_g', 'משקל יחידה בגרמים (לא חובה)', 'לדוגמה: ביצה = 55')}
      <p class=${`own-food-check tone ${check?.tone ?? ''}`} role="status">${check?.text ?? nothing}</p>
      ${status(form.problem, 'err')}
      <div class="buttons">
        <button type="button" class="button" @click=${() => form.sheet.close()}>ביטול</button>
        <button class="button main">💾 הוסף למאגר</button>
      </div>
    </form>
    ${ownFoodList(form)}`
}

/**
 * Shows the same reading that `settle` loads again, so a saved or deleted food changes this list
 * without further work. An empty list leaves out the heading too.
 */
const ownFoodList = (form: Form): unknown =>
  ownFoods.view(form.person, 'המוצרים שלך לא נטענו', (foods) =>
    foods.length
      ? html`
        <h3>המוצרים שלי (${foods.length})</h3>
        <ul class="list">${foods.map((food) => row(form, food))}</ul>`
      : nothing,
  )

const row = (form: Form, food: OwnFood) => html`
  <li class="item">
    <span class="text"><b>${food.name}</b><small>${Math.round(food.calories)}קל׳ · ${food.protein}ח</small></span>
    <button class="button bare icon" aria-label=${`מחק את ${food.name}`} @click=${press(() => deleteOwnFood(form, food))}>${deleteIcon}</button>
  </li>`

/** Saves the food. If the user already has one of that name, it gets the new values, and keeps its weight if none is typed. */
async function saveCoachFood(form: Form): Promise<void> {
  // The name is part of the key, so " ביצה " and "ביצה" must lead to the same row. A name of
  // spaces only becomes empty and is refused.
  const name = form.typed.name.trim()
  const values = valuesOf(form.typed)
  if (!name) return update(form, { problem: 'יש להזין שם' })
  // Empty fields and zeros count alike here. One value is enough, such as 20 grams of protein with
  // the rest left empty, but a unit weight alone isn't.
  if (VALUES.every((value) => !values[value]))
    return update(form, { problem: 'יש להזין לפחות ערך תזונתי אחד' })
  // An empty weight or 0 adds no `unit_g` at all, so the write doesn't touch a stored weight. With
  // 55 typed, the row gets `unit_g: 55`.
  const food = { ...values, ...(form.typed.unit_g && { unit_g: form.typed.unit_g }) }
  const key = { coach_email: form.person.email, name }
  const answer = await storeRow('coach_foods', key, food, { ifNew: {} })
  const problem = refusal(answer, 'המוצר לא נשמר')
  await settle(form, problem, `"${name}" נוסף למאגר שלך ✓`)
  // Comes after `settle`, so the list of own foods has been loaded again by the time the caller
  // looks for the new name.
  if (problem === null) form.added?.(name)
}

/** Deletes the food from the library. Menus that contain it keep its values. */
async function deleteOwnFood(form: Form, { id, name }: OwnFood): Promise<void> {
  const question = `למחוק את "${name}" מהמאגר שלך?\n\nתפריטים שכבר מכילים אותו ישמרו את הערכים שנשמרו בהם.`
  if (!(await ask(question, { yes: 'מחק', danger: true }))) return
  // The returned ids tell a real deletion from one that matched no row, for example because
  // another tab was faster.
  const answer = await sb.from('coach_foods').delete().eq('id', id).returning('id')
  await settle(form, refusal(answer, 'המוצר כבר נמחק'), 'נמחק')
}

/**
 * The common end of saving and deleting. A `problem` of null means success; otherwise the text is
 * shown in the form and what was typed stays there for another try.
 */
async function settle(form: Form, problem: string | null, done: string): Promise<void> {
  if (problem !== null) {
    // Not awaited, so that the message appears without waiting for the list.
    void ownFoods.load(form.person) // another tab may have changed the list
    return update(form, { problem: `שגיאה: ${problem}` })
  }
  // Awaited, so that the list is read again before the toast reports success and the fields are
  // emptied.
  await ownFoods.load(form.person)
  toast(done)
  update(form, { typed: nothingTyped, problem: null })
}
