/** Shows a food: the values of an amount, and a button that adds it to the trainee's log. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../domain/calendar.ts'
import { contentOf, type LibraryFood } from '../../domain/nutrition/food-shelves.ts'
import { sb } from '../backend.ts'
import { once } from '../rows/once.ts'
import { press } from '../ui/button.ts'
import { update } from '../ui/draw.ts'
import { selectField } from '../ui/field.ts'
import { keyFigures } from '../ui/key-figures.ts'
import { status } from '../ui/loading.ts'
import { readNumber } from '../ui/numbers.ts'
import { openSheet } from '../ui/sheet.ts'
import { choice } from '../ui/tabs.ts'

/** These are also the names of the groups in the trainee's log. */
const MEALS = ['ארוחת בוקר', 'ארוחת צהריים', 'ארוחת ערב', 'ארוחת ביניים', 'לפני אימון', 'אחרי אימון'] as const

/**
 * Pairs of a field of `LibraryFood`, which holds the grams of one such measure, and its label. The
 * order here is the order on the sheet.
 */
const MEASURES = [
  ['unit_g', 'יחידה'],
  ['tbsp_g', 'כף'],
  ['tsp_g', 'כפית'],
  ['cup_g', 'כוס'],
] as const
/**
 * Taken from the table, so a measure added there is allowed here too.
 */
type Measure = (typeof MEASURES)[number][0]

/**
 * The state of one open sheet. Change it through `update`, as the functions below do.
 */
interface Portion {
  food: LibraryFood
  /** Grams, as typed. */
  typed: string
  /**
   * Null once the amount is typed by hand, even if the number equals that of a measure.
   */
  measure: Measure | null
  meal: (typeof MEALS)[number]
  /** The values in words are shown only once an amount was chosen. */
  isChosen: boolean
  /**
   * Disables the button, so that a second press can't log the food twice while the first is under
   * way.
   */
  isSending: boolean
  message: { text: string; kind: 'ok' | 'err' } | null
}

/**
 * Each opening starts anew with 100 grams and the first meal; nothing is kept from the sheet
 * before.
 */
export function openFood(food: LibraryFood, shelf: string): void {
  const portion: Portion = {
    food,
    typed: '100',
    measure: null,
    meal: MEALS[0],
    isChosen: false,
    isSending: false,
    message: null,
  }
  const note = html`${food.english ? html`<bdi dir="ltr">${food.english}</bdi> · ` : nothing}${shelf}`
  // The same object goes into every draw, so changes made to it show up in the next one.
  openSheet({ title: food.name || food.english, note }, () => view(portion))
}

/** An invalid or negative number counts as 0. */
const gramsOf = ({ typed }: Portion): number => Math.max(0, readNumber(typed, true) || 0)

function view(portion: Portion): TemplateResult {
  const { food, meal, message, isSending } = portion
  const grams = gramsOf(portion)
  // The figures, the preview and the logged row all come from `contentOf` with the same grams, so
  // they agree.
  const values = contentOf(food, grams)
  // Fiber and sodium are judged by the food and not by the amount: a small portion that comes to 0
  // keeps its tile. Typing clears the measure, since the number no longer stands for it. Focus
  // selects the old number, so that typing replaces it.
  return html`
    <div class="stack food-card">
      <p class="quiet">ערכים לכל ${grams} גרם</p>
      ${keyFigures({ value: values.calories, label: 'קילוקלוריות' }, [
        { value: inGrams(values.protein), label: 'חלבון' },
        { value: inGrams(values.carbs), label: 'פחמימות' },
        { value: inGrams(values.fat), label: 'שומן' },
        ...(food.fiber ? [{ value: inGrams(values.fiber), label: 'סיבים' }] : []),
        ...(food.sodium ? [{ value: html`<bdi>${values.sodium}mg</bdi>`, label: 'נתרן' }] : []),
      ])}
      ${measures(portion)}
      <h3>➕ הוסף ליומן</h3>
      <div class="taken">
        <label class="field">
          <span class="label">כמות:</span>
          <span class="number">
            <input
              class="input num" inputmode="decimal" dir="ltr" autocomplete="off" .value=${portion.typed}
              @focus=${(event: Event) => (event.currentTarget as HTMLInputElement).select()}
              @input=${(event: Event) => setAmount(portion, { typed: (event.currentTarget as HTMLInputElement).value, measure: null })}
            ><span class="unit">גרם</span>
          </span>
        </label>
        ${selectField({
          label: 'ארוחה',
          value: meal,
          choices: MEALS.map((name) => [name, name] as const),
          change: (meal) => update(portion, { meal }),
        })}
      </div>
      <p class="quiet preview">${portion.isChosen ? preview(grams, values) : nothing}</p>
    </div>
    <footer class="stack">
      <div class="food-told">${status(message?.text, message?.kind)}</div>
      <button type="button" class="button main tall wide" ?disabled=${isSending} @click=${press(() => addToLog(portion))}>
        ${isSending ? '⏳' : 'הוסף ליומן'}
      </button>
    </footer>`
}

/**
 * The `bdi` keeps number and unit together in the right order within the Hebrew text.
 */
const inGrams = (value: number): TemplateResult => html`<bdi>${value}g</bdi>`

const preview = (grams: number, { calories, protein, carbs, fat }: ReturnType<typeof contentOf>) =>
  html`${inGrams(grams)} = <bdi>${calories}</bdi> קק"ל · חלבון ${inGrams(protein)} · פחמימה ${inGrams(carbs)} · שומן ${inGrams(fat)}`

/**
 * Offers only measures whose grams are known for this food. A missing weight or 0 is left out, and
 * with none left the whole choice is.
 */
function measures(portion: Portion): unknown {
  const { food } = portion
  const known = MEASURES.filter(([measure]) => food[measure])
  return known.length
    ? choice<Measure | null>({
        label: 'מידה',
        unseen: true,
        chosen: portion.measure,
        choices: known.map(([measure, name]) => [measure, html`${name} <bdi>(${food[measure]}g)</bdi>`]),
        // The type allows null, which changes nothing. If a tablespoon weighs 15 grams, choosing
        // it puts "15" into the field, as if typed, and marks the measure.
        choose: (measure) => measure && setAmount(portion, { typed: String(food[measure]), measure }),
      })
    : nothing
}

/**
 * Needs both fields, so that no caller changes the amount and leaves an old measure marked.
 * `isChosen` stays true from the first change on.
 */
const setAmount = (portion: Portion, amount: Pick<Portion, 'typed' | 'measure'>): void =>
  update(portion, { ...amount, isChosen: true })

/**
 * Makes a new object each time, even for the same text. The timer in `addToLog` depends on that.
 */
const showMessage = (portion: Portion, text: string, kind: 'ok' | 'err'): void =>
  update(portion, { message: { text, kind } })

/** Logs the food, amount and meal as they were at the press, whatever is typed until the answer comes. */
async function addToLog(portion: Portion): Promise<void> {
  const { food, meal: meal_type } = portion
  const grams = gramsOf(portion)
  // Stops before anything is sent. Empty and invalid text end here too, because they count as 0
  // grams.
  if (!grams) return showMessage(portion, 'הכנס כמות', 'err')
  const { calories, protein, carbs, fat } = contentOf(food, grams)
  const eaten = {
    food_name: food.name || food.english,
    grams,
    calories,
    protein,
    carbs,
    fat,
    meal_type,
  }
  // Taken before the first wait: a press just before midnight belongs to that day, even if the
  // answer comes after it.
  const log_date = currentDay()
  update(portion, { isSending: true, message: null })
  try {
    const session = await sb.auth.session()
    if (!session) return showMessage(portion, 'לא מחובר', 'err')
    const row = { client_email: session.email, log_date, ...eaten }
    const { error } = await once(sb.from('food_logs').insert(row))
    // Must come before the general check, which would replace this error's own message with a
    // plain one.
    if (error?.code === 'stored_before') return showMessage(portion, error.message, 'err')
    // Status 0 is told as a missing connection, other errors without a cause.
    if (error) return showMessage(portion, error.status === 0 ? 'שגיאה — אין חיבור לאינטרנט' : 'שגיאה', 'err')
    showMessage(portion, '✓ נוסף!', 'ok')
    const { message } = portion
    // Removes only its own message. If the food is added again within the two seconds, `message`
    // is another object by then, and this timer leaves it alone.
    setTimeout(() => portion.message === message && update(portion, { message: null }), 2000)
  } finally {
    // Runs after each `return` above and after a thrown error too. Otherwise the button would stay
    // disabled.
    update(portion, { isSending: false })
  }
}
