/** One meal of the menu: which option, which foods in place of others, and that it is eaten. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { todayStr } from '../../../../domain/calendar.ts'
import { type MealOption, macroSum } from '../../../../domain/nutrition/menu.ts'
import { press } from '../../../ui/button.ts'
import { number } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { buildsForHimself } from '../../app/coaching/coach.ts'
import type { Today } from '../../state.ts'
import { openChat } from '../../talk/chat/button.ts'
import { alternativesPanel } from './alternatives.ts'
import { foodReading } from './day.ts'
import './meal-window.css'
import { alternativesAreOpen, logMeal, pickMeal, tilesOf, toggleAltPanel, unlogMeal } from './menu-day.ts'
import { mealIcon, mealTitle, type Tile, type TileItem } from './tiles.ts'
import { unreadLine, unsavedLine } from './unsaved.ts'

export function openMealOptions(today: Today, { meal, index }: Tile): void {
  const title = `${mealIcon(meal.meal)} ${mealTitle(meal)}`
  const sheet = openSheet({ title, note: 'בחר אפשרות אחת' }, () => {
    const tile = tilesOf(today).find((tile) => tile.index === index)
    // Yesterday's meal is not today's, and another menu may have come with the morning.
    if (tile?.meal.meal !== meal.meal || todayStr() !== today.date) {
      queueMicrotask(() => sheet.close())
      return nothing
    }
    return mealView(today, tile, () => sheet.close())
  })
}

const whole = (value: number): string => number(Math.round(value))

function mealView(today: Today, tile: Tile, close: () => unknown): TemplateResult {
  const { meal, options, items, totals, isEaten, isUnsaved } = tile
  return html`
    <div class="meal-options">
      ${options.map((option, place) => optionView(today, tile, option, place))}
      <ul class="list">${items.map((item, place) => itemView(today, tile, item, place))}</ul>
      ${meal.variants || buildsForHimself() ? nothing : invitation()}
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
        ${unsavedLine([{ state: isUnsaved ? 'unsaved' : 'stored' }])}
        ${markButton(today, tile, close)}
      </footer>
    </div>`
}

function optionView(today: Today, tile: Tile, { label, items }: MealOption, place: number): TemplateResult {
  const { calories, protein } = macroSum(items)
  const isChosen = tile.isPicked && tile.option === place
  const names = items.slice(0, 2).map(({ food }) => food)
  return html`
    <button type="button" class=${`option ${tile.option === place ? 'shown' : ''}`} aria-pressed=${isChosen} @click=${() => pickMeal(today, tile, place)}>
      <b>${isChosen ? '✓ ' : ''}${label}</b>
      <span class="quiet">${whole(calories)} קק"ל · חלבון <bdi>${whole(protein)}g</bdi></span>
      <span class="clip">${names.join(' + ') || '—'}${items.length > 2 ? ' + עוד' : ''}</span>
    </button>`
}

/** A meal without a second option has the way to one. */
const invitation = (): TemplateResult => html`
  <button type="button" class="invitation" @click=${press(openChat)}>
    אופציה 2 · לגיוון בתפריט — צור קשר עם המאמן שלך <span>💬 פתח צ'אט</span>
  </button>`

function itemView(today: Today, tile: Tile, { item, swap }: TileItem, place: number): TemplateResult {
  const { calories, protein } = swap ?? item
  const isOpen = alternativesAreOpen(today, tile, place)
  const hasAlternatives = !tile.option && !!item.alternatives?.length
  return html`
    <li>
      <div class="row">
        <span class="grow">
          ${swap ? html`<b class="tone accent">${swap.name}</b>` : item.food}
          <small class="quiet"><bdi>${swap ? `${swap.grams}g` : item.quantity}</bdi></small>
        </span>
        ${
          hasAlternatives
            ? html`<button
                type="button" class="button small" aria-expanded=${isOpen} @click=${() => toggleAltPanel(today, tile, place)}
              >${swap ? '🔄 שונה' : '🔄 חלופות'}</button>`
            : nothing
        }
        <small class="values">${whole(calories)} קק"ל${protein ? html` · <bdi>P${whole(protein)}g</bdi>` : nothing}</small>
      </div>
      ${hasAlternatives && isOpen ? alternativesPanel(today, tile, place) : nothing}
    </li>`
}

/** Closes at once, so that the tile and the sums are seen to change. */
function markButton(today: Today, tile: Tile, close: () => unknown): TemplateResult {
  const button = (text: string, work: (() => unknown) | null, look = '') => html`
    <button type="button" class=${`button tall wide ${look}`} ?disabled=${!work} @click=${press(() => work?.())}>${text}</button>`
  if (tile.isEaten)
    return button('✓ נרשם — בטל סימון', () => {
      void unlogMeal(today, tile)
      return close()
    })
  if (!tile.isPicked) return button('בחר אפשרות כדי לסמן', null)
  const mayMark = foodReading(today) === 'read'
  const mark = () => {
    void logMeal(today, tile)
    return close()
  }
  return button('✓ אכלתי את זה', mayMark ? mark : null, 'main')
}
