/** Tells the trainee that some logged foods aren't stored yet, with a retry button. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import type { Today } from '../../state.ts'
import { foodReading, loadFoodDay } from './day.ts'
import type { FoodRow } from './rows.ts'
import { sendUnsaved } from './save.ts'
import './unsaved.css'

export const unsavedLine = (rows: readonly Pick<FoodRow, 'state'>[]): TemplateResult | typeof nothing =>
  rows.some(({ state }) => state === 'unsaved')
    ? html`
      <p class="food-trouble" role="status">
        <b class="tone warn">לא נשמר</b>
        <button type="button" class="button small" @click=${press(sendUnsaved)}>נסה שוב</button>
      </p>`
    : nothing

/** Says that the food log didn't load. Until then no meal can be marked: an eaten one would count twice. */
export const unreadLine = (today: Today): TemplateResult | typeof nothing =>
  foodReading(today) === 'failed'
    ? html`
      <p class="food-trouble" role="alert">
        <b class="tone warn">מה שרשמת היום לא נטען</b>
        <button type="button" class="button small" @click=${press(() => loadFoodDay(today))}>נסה שוב</button>
      </p>`
    : nothing
