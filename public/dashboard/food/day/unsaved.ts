/** Tells the trainee that some logged foods aren't stored yet, with a retry button. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import type { Today } from '../../state.ts'
import { foodReading, loadFoodDay } from './day.ts'
import { sendUnsaved } from './save.ts'
import './unsaved.css'

const trouble = (text: string, retry: () => unknown): TemplateResult => html`
  <p class="food-trouble" role="status">
    <b class="tone warn">${text}</b>
    <button type="button" class="button small" @click=${press(retry)}>נסה שוב</button>
  </p>`

export const unsavedLine = (isUnsaved: boolean): TemplateResult | typeof nothing =>
  isUnsaved ? trouble('לא נשמר', sendUnsaved) : nothing

/** Says that the food log didn't load. Until then no meal can be marked: an eaten one would count twice. */
export const unreadLine = (today: Today): TemplateResult | typeof nothing =>
  foodReading(today) === 'failed' ? trouble('מה שרשמת היום לא נטען', () => loadFoodDay(today)) : nothing
