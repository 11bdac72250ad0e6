/** Cards with the nutrition values of what the trainee ate today: one for each meal, and one for the whole day. */
import { html, nothing, svg, type TemplateResult } from 'lit-html'
import { counted, number } from '../../../../domain/numbers.ts'
import { type EatenMeal, eatenMeals, gramsEaten } from '../../../../domain/nutrition/eaten.ts'
import { macroSum, type Values } from '../../../../domain/nutrition/menu.ts'
import { isUploadedFile } from '../../../../domain/uploaded-file.ts'
import { press } from '../../../ui/button.ts'
import { dayMonth } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { branding } from '../../app/brand/brand.ts'
import { myCoach } from '../../coach.ts'
import type { Today } from '../../state.ts'
import './cards.css'
import type { FoodRow } from './rows.ts'
import { removeFoods } from './save.ts'
import { unsavedLine } from './unsaved.ts'
import { cardColours, macroPercentages, shortNumber } from './values.ts'

/**
 * A line of the table: a food on a meal's card, or a whole meal on the day's card.
 */
interface CardRow extends Values {
  name: string
  quantity: string
  /** The logged food, which can be deleted. */
  row?: FoodRow
}

interface CardOptions {
  title: string
  more: string
  total: string
}

/**
 * No food gives no cards. With a single meal there is no summary, since it would repeat that
 * meal's totals.
 */
export function dayCards({ date }: Today, rows: readonly FoodRow[]): TemplateResult[] {
  const groups = eatenMeals(rows)
  const cards = groups.map(mealCard)
  if (groups.length < 2) return cards
  // These lines carry no `row`, so the summary has no delete buttons. The inner `rows` are those
  // of one meal and hide the parameter of the same name.
  const whole = groups.map(({ title, rows }) => ({ name: title, quantity: parts(rows), ...macroSum(rows) }))
  const more = `${groups.length} ארוחות · ${dayMonth(date)}`
  return [...cards, eatenMealCard(whole, { title: 'סיכום היום', more, total: 'סה״כ היום' })]
}

const parts = (rows: readonly unknown[]): string => counted(rows.length, 'מרכיב אחד', 'מרכיבים')

/**
 * The quantity stays blank when no grams are known or they are 0. `macroSum` of a single row gives
 * its values in the same form as the totals. Passing `row` along is what makes the line deletable.
 */
const mealCard = ({ title, fromMenu, rows }: EatenMeal<FoodRow>): TemplateResult =>
  eatenMealCard(
    rows.map((row) => ({
      name: row.food_name,
      quantity: gramsEaten(row) ? `${number(gramsEaten(row))} גרם` : '',
      ...macroSum([row]),
      row,
    })),
    {
      title: `פירוט תזונתי · ${title}`,
      more: `${parts(rows)}${fromMenu ? ' · מהתפריט' : ''}`,
      total: 'סה״כ לארוחה',
    },
  )

/**
 * Draws both kinds of card. The total is summed from the values before they are rounded for
 * display, so the numbers shown in a column needn't add up exactly to the one below them.
 */
function eatenMealCard(rows: readonly CardRow[], { title, more, total }: CardOptions): TemplateResult {
  // Adds a column to the head and foot, while each body line decides by its own `row`. The callers
  // therefore give a `row` to all lines or to none; a mixture would leave some lines a cell short.
  const canDelete = rows.some(({ row }) => row)
  const sum = macroSum(rows)
  const colours = cardColours(branding.brand?.color)
  // The order matters: protein, carbs, fat.
  const [protein, carbs, fat] = macroPercentages(sum)
  // Feeds both the ring and the list beside it, so that an arc and its label share one colour and
  // percentage. The arcs follow this order.
  const legend = [
    { name: 'חלבון', grams: sum.protein, colour: 'var(--accent-text)', share: protein },
    { name: 'פחמימות', grams: sum.carbs, colour: colours.carbs, share: carbs },
    { name: 'שומן', grams: sum.fat, colour: colours.fat, share: fat },
  ]
  // Four cells for body and foot alike. Their order must match the column heads: calories,
  // protein, carbs, fat.
  const values = (of: Values) => html`
    <td>${number(Math.round(of.calories))}</td><td class="tone accent">${shortNumber(of.protein)}</td>
    <td>${shortNumber(of.carbs)}</td><td>${shortNumber(of.fat)}</td>`
  return html`
    <section class="card nutrition-card">
      <header class="row">
        <div class="grow"><h2>${title}</h2><small class="quiet">${more}</small></div>
        ${coachMark()}
      </header>
      <div class="row">
        ${calorieRing(sum.calories, legend)}
        <dl>
          ${legend.map(
            ({ name, grams, colour, share }) => html`
            <div style=${`--tone: ${colour}`}>
              <dt class="num">${number(Math.round(grams))} ג׳</dt><dd>${name} · ${share}%</dd>
            </div>`,
          )}
        </dl>
      </div>
      <div class="table">
        <table>
          <thead>
            <tr>
              <th>מרכיב</th><th>קלוריות</th><th>חלבון</th><th>פחמ׳</th><th>שומן</th>
              ${canDelete ? html`<th><span class="unseen">מחיקה</span></th>` : nothing}
            </tr>
          </thead>
          <tbody>
            ${rows.map(
              ({ name, quantity, row, ...of }) => html`
              <tr>
                <td><b>${name}</b><small class="quiet">${quantity}</small>${unsavedLine(row?.state === 'unsaved')}</td>
                ${values(of)}
                ${row ? html`<td>${deleteButton(row)}</td>` : nothing}
              </tr>`,
            )}
          </tbody>
          <tfoot><tr><td>${total}</td>${values(sum)}${canDelete ? html`<td></td>` : nothing}</tr></tfoot>
        </table>
      </div>
    </section>`
}

const deleteButton = (row: FoodRow): TemplateResult => html`
  <button
    type="button" class="button bare small icon" aria-label="מחק" title="מחק" @click=${press(() => deleteFoodLog(row))}
  >${closeIcon}</button>`

const deleteFoodLog = (row: FoodRow): unknown => removeFoods([row])

/**
 * The address of the logo that failed last, shared by all cards: one failure switches each of them
 * to the initials. A logo with another address is still tried.
 */
let brokenLogo = ''

/** Renders the coach's logo, or the product's initials if there is none or it fails to load. */
function coachMark(): TemplateResult {
  const logo = myCoach()?.logo_url
  if (!isUploadedFile(logo) || logo === brokenLogo) return html`<b class="chip accent">ZV</b>`
  // The redraw is what replaces the broken image. Without remembering the address first, it would
  // render the same image again.
  const forget = () => {
    brokenLogo = logo
    changed()
  }
  return html`<img src=${logo} alt="" @error=${forget}>`
}

/** Draws a ring of the calories' sources, clockwise from the top, with the total inside. The shares are in percent. */
function calorieRing(calories: number, shares: readonly { colour: string; share: number }[]): TemplateResult {
  // Where the arcs so far end, in percent. `pathLength="100"` lets the shares serve as lengths
  // directly.
  let from = 0
  const arcs = shares.map(({ colour, share }) => {
    // Added before the arc is drawn, so `share - from` is minus the arc's start, and a negative
    // offset moves the dash forward. Shares of 30, 50 and 20 end at 30, 80 and 100, with offsets
    // 0, -30 and -80. The gap of 100 keeps a dash from repeating within the circle.
    from += share
    return share
      ? svg`<circle cx="40" cy="40" r="32" pathLength="100" style=${`stroke: ${colour}`}
          stroke-dasharray=${`${share} 100`} stroke-dashoffset=${share - from} />`
      : nothing
  })
  // The plain circle comes first, so the arcs are painted over it. It is all that remains when
  // every share is 0.
  return html`
    <div class="donut">
      <svg viewBox="0 0 80 80" aria-hidden="true"><circle cx="40" cy="40" r="32" />${arcs}</svg>
      <p><b class="num big">${number(Math.round(calories))}</b><br>קלוריות</p>
    </div>`
}
