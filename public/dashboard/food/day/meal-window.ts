/** The dialog for one meal of the menu: choose an option, replace foods, and mark the meal as eaten. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { number } from '../../../../domain/numbers.ts'
import { type MealOption, macroSum } from '../../../../domain/nutrition/menu.ts'
import { press } from '../../../ui/button.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { isCoached } from '../../coach.ts'
import type { Today } from '../../state.ts'
import { openChat } from '../../talk/chat/button.ts'
import { alternativesPanel, hasAlternatives } from './alternatives.ts'
import { foodReading } from './day.ts'
import './meal-window.css'
import { alternativesAreOpen, logMeal, pickMeal, tilesOf, toggleAltPanel, unlogMeal } from './menu-day.ts'
import { mealIcon, NO_OPTION, type Tile, type TileItem } from './tiles.ts'
import { unreadLine, unsavedLine } from './unsaved.ts'

/**
 * Takes from the pressed tile only what identifies the meal, and the title and note, which stay
 * fixed while the dialog is open. The content comes from a tile looked up anew in the callback, so
 * picks, swaps and marks show up in it.
 */
export function openMealOptions(today: Today, { meal, index, option, isEmpty }: Tile): void {
  const title = `${mealIcon(meal.meal)} ${meal.meal}`
  const changed = 'התפריט השתנה מאז. זה מה שנרשם שאכלת:'
  const note = isEmpty ? undefined : option === NO_OPTION ? changed : 'בחר אפשרות אחת'
  const sheet = openSheet({ title, note }, () => {
    // The index alone could hit a different meal once the menu has changed, so the name must match
    // too.
    const tile = tilesOf(today).find((tile) => tile.index === index && tile.meal.meal === meal.meal)
    // Close it after midnight, or when a new menu has replaced this meal.
    if (!tile || currentDay() !== today.date) {
      // Closing waits until this callback has returned. If `openSheet` calls it at once, `sheet`
      // has no value yet, and using it directly would throw.
      queueMicrotask(() => sheet.close())
      return nothing
    }
    return mealView(today, tile, () => sheet.close())
  })
}

/**
 * Rounds for display only, after adding up. Three foods of 33.4 kcal show 33 each, while their sum
 * of 100.2 shows 100.
 */
const whole = (value: number): string => number(Math.round(value))

/**
 * An empty meal returns early and so gets no button to mark it. With `NO_OPTION` the choices and
 * the invitation are left out, and the items stand alone.
 */
function mealView(today: Today, tile: Tile, close: () => unknown): TemplateResult {
  const { meal, options, items, totals, isEaten, isEmpty, isUnsaved } = tile
  if (isEmpty) return html`<p class="quiet">אין עדיין מזון בארוחה הזאת.</p>`
  return html`
    <div class="meal-options">
      ${tile.option === NO_OPTION ? nothing : options.map((option, index) => optionView(today, tile, option, index))}
      <ul class="list">${items.map((item, index) => itemView(today, tile, item, index))}</ul>
      ${tile.option !== NO_OPTION && !meal.variants && isCoached() ? invitation(close) : nothing}
      <div>
        <p>סה"כ: <b class=${`num huge ${isEaten ? 'tone good' : ''}`}>${whole(totals.calories)}</b> קק"ל</p>
        <p class="row wrap quiet">
          <span>חלבון: <bdi>${whole(totals.protein)}g</bdi></span>
          <span>פחמימה: <bdi>${whole(totals.carbs)}g</bdi></span>
          <span>שומן: <bdi>${whole(totals.fat)}g</bdi></span>
        </p>
      </div>
      <footer>
        ${unreadLine(today)}
        ${unsavedLine(isUnsaved)}
        ${markButton(today, tile, close)}
      </footer>
    </div>`
}

function optionView(today: Today, tile: Tile, { label, items }: MealOption, index: number): TemplateResult {
  const { calories, protein } = macroSum(items)
  // An option can be on show without being picked: it then has the `shown` look but no tick, and
  // `markButton` still asks for a choice. Once the meal is eaten the options are locked until it
  // is unmarked.
  const isChosen = tile.isPicked && tile.option === index
  // Names two foods at most: a third or later one appears only as "more", and an option without
  // foods shows a dash.
  const names = items.slice(0, 2).map(({ food }) => food)
  return html`
    <button type="button" class=${`option ${tile.option === index ? 'shown' : ''}`} aria-pressed=${isChosen} ?disabled=${tile.isEaten} @click=${() => pickMeal(today, tile, index)}>
      <span class="title">
        <b>${isChosen ? '✓ ' : ''}${label}</b>
        <span class="quiet">${whole(calories)} קק"ל · חלבון <bdi>${whole(protein)}g</bdi></span>
      </span>
      <span class="clip">${names.join(' + ') || '—'}${items.length > 2 ? ' + עוד' : ''}</span>
    </button>`
}

/** For meals with a single option: a button to ask the coach for a second one. */
function invitation(close: () => unknown): TemplateResult {
  // Waits for the dialog to close before the chat opens, so that the two don't overlap.
  const toChat = async () => {
    await close()
    await openChat()
  }
  return html`
    <button type="button" class="invitation" @click=${press(toChat)}>
      אופציה 2 · לגיוון בתפריט — צור קשר עם המאמן שלך <span>💬 פתח צ'אט</span>
    </button>`
}

function itemView(today: Today, tile: Tile, { item, swap }: TileItem, index: number): TemplateResult {
  // A swapped food brings its own values, so name, amount and numbers on the line belong together.
  const { calories, protein } = swap ?? item
  const isOpen = alternativesAreOpen(today, tile, index)
  // `!tile.option` is true for index 0, so foods of the second and later options can't be
  // replaced. A food already swapped keeps its button even if no alternatives are found now,
  // otherwise its panel would be out of reach.
  const mayChange = !tile.isEaten && !tile.option && (!!swap || hasAlternatives(tile, index))
  return html`
    <li>
      <div class="row">
        <span class="grow">
          ${swap ? html`<b class="tone accent">${swap.name}</b>` : item.food}
          <small class="quiet"><bdi>${swap ? `${swap.grams}g` : item.quantity}</bdi></small>
        </span>
        ${
          mayChange
            ? html`<button
                type="button" class="button small" aria-expanded=${isOpen} @click=${() => toggleAltPanel(today, tile, index)}
              >${swap ? '🔄 שונה' : '🔄 חלופות'}</button>`
            : nothing
        }
        <small class="values">${whole(calories)} קק"ל${protein ? html` · <bdi>P${whole(protein)}g</bdi>` : nothing}</small>
      </div>
      ${mayChange && isOpen ? alternativesPanel(today, tile, index) : nothing}
    </li>`
}

/** Marking a meal as eaten closes the dialog at once, so that the trainee sees the tile and the sums change. */
function markButton(today: Today, tile: Tile, close: () => unknown): TemplateResult {
  // Without a `mark` the button is disabled, and its text only tells what is missing.
  const button = (text: string, mark?: typeof logMeal, look = '') => {
    const work = () => {
      // Not awaited: the call puts the rows on the page before its first wait, and a slow
      // connection must not hold the dialog open.
      void mark?.(today, tile)
      return close()
    }
    return html`<button type="button" class=${`button tall wide ${look}`} ?disabled=${!mark} @click=${press(work)}>${text}</button>`
  }
  // Comes first, because an eaten meal may have no picked option and must still offer to be
  // unmarked.
  if (tile.isEaten) return button('✓ נרשם — בטל סימון', unlogMeal)
  if (!tile.isPicked) return button('בחר אפשרות כדי לסמן')
  return button('✓ אכלתי את זה', foodReading(today) === 'read' ? logMeal : undefined, 'main')
}
