/** Tracks how much the trainee drinks today. Each press adds one portion. */
import { html, type TemplateResult } from 'lit-html'
import { WATER } from '../../../../domain/nutrition/eaten.ts'
import { amountTyped } from '../../../../domain/peak-week.ts'
import { press } from '../../../ui/button.ts'
import { bar } from '../../../ui/progress.ts'
import { peakDayOn } from '../../body/peak-week/plan.ts'
import type { AppSection } from '../../parts.ts'
import { app, dayOfPress, type Today } from '../../state.ts'
import { foodReading } from './day.ts'
import './water.css'
import { type FoodRow, foodRows } from './rows.ts'
import { addFood, removeFoods } from './save.ts'
import { unreadLine, unsavedLine } from './unsaved.ts'

/**
 * The id is also that of the section element that `view` draws, so the two must stay equal.
 */
export const waterCard: AppSection = { id: 'water-card', view }

/**
 * Name, label and millilitres. Only the last is logged, so a changed size needs both the label and
 * the number.
 */
const PORTIONS = [
  ['כוס', '150 מ"ל', 150],
  ['בקבוק קטן', '500 מ"ל', 500],
  ['בקבוק גדול', '1.5 ל׳', 1500],
] as const

/**
 * Water is kept in the same log as food and told apart only by its meal type, in the order of the
 * log.
 */
const drunk = ({ date }: Today): FoodRow[] => foodRows(date).filter(({ meal_type }) => meal_type === WATER)

/** The day's target in ml. The coach sets it in litres, and for each day in the week before a competition. */
const waterTarget = ({ date }: Today): number =>
  Math.round((amountTyped(peakDayOn(date)?.day.water_l) || Number(app.clientData?.target_water)) * 1000) ||
  2500

/**
 * From 1000 ml on, the amount is in litres with one decimal: 500 stays in millilitres, and 1500
 * becomes 1.5.
 */
const shown = (millilitres: number): string =>
  millilitres >= 1000 ? `${(millilitres / 1000).toFixed(1)} ל׳` : `${millilitres} מ"ל`

function view(today: Today): TemplateResult {
  const rows = drunk(today)
  // Without a loaded log, the total would look like a real 0. The card then shows a dash and an
  // empty bar.
  const isKnown = foodReading(today) === 'read'
  // For water rows, `grams` holds millilitres, as `addWater` stores them.
  const total = rows.reduce((sum, { grams }) => sum + grams, 0)
  const target = waterTarget(today)
  // A small bottle and a cup are 650 ml, which is 26% of 2500. The bar stops at 100, but the total
  // goes on counting. `waterTarget` falls back to 2500 when nothing is set, so this never divides
  // by zero.
  const percent = isKnown ? Math.min(100, Math.round((total / target) * 100)) : 0
  return html`
    <section id="water-card" class="card">
      <header class="head">
        <div>
          <h2>💧 מעקב שתייה</h2>
          <small class="quiet">יעד: ${shown(target)} · <bdi>${percent}%</bdi></small>
        </div>
        <b class="num big">${isKnown ? shown(total) : '—'}</b>
        <button
          type="button" class="button bare icon" title="בטל הוספה אחרונה" aria-label="בטל הוספה אחרונה"
          ?disabled=${!rows.length} @click=${press(() => undoLastWater(today))}
        >↩</button>
      </header>
      ${bar({ label: 'שתייה', value: percent, tone: percent < 100 ? 'cold' : 'good' })}
      <div class="portions">
        ${PORTIONS.map(
          ([name, size, millilitres]) => html`
          <button type="button" class="button" @click=${() => addWater(today, millilitres)}>
            <span>${name}<small class="quiet">${size}</small></span>
          </button>`,
        )}
      </div>
      ${unreadLine(today)}${unsavedLine(rows.some(({ state }) => state === 'unsaved'))}
    </section>`
}

/**
 * Each press passes one new row instead of raising a total, which lets `undoLastWater` take back a
 * single portion. The day is asked for at the press, and the zeros keep water out of the calorie
 * and macro sums.
 */
const addWater = (today: Today, grams: number): unknown =>
  addFood([
    {
      log_date: dayOfPress(today),
      meal_type: WATER,
      food_name: '💧 מים',
      grams,
      calories: 0,
      protein: 0,
      carbs: 0,
      fat: 0,
    },
  ])

/**
 * Reads the log again at the press, so it removes the row that is last now, not the one that was
 * last when the card was drawn. With no water logged it does nothing.
 */
function undoLastWater(today: Today): unknown {
  const last = drunk(today).at(-1)
  return last && removeFoods([last])
}
