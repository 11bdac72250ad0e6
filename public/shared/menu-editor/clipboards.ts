/**
 * Copies a meal or a whole menu, to paste it on the same trainee's card or on another's. Both clipboards are lost when
 * the page is closed.
 */
import { html, nothing } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { type Meal, withPasted } from '../../../domain/nutrition/menu.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { changePlan, type EditedMenu, latest } from './menu.ts'

let mealClipboard: Meal | null = null
let nutritionDayClipboard: Meal[] = []

/** Buttons for pasting. There are none until something was copied. */
export const pasteButtons = (menu: EditedMenu) => html`
  ${
    mealClipboard
      ? html`<button class="button bare" @click=${press(() => pasteMeal(menu))}>📋 הדבק ארוחה — ${mealClipboard.meal || 'ארוחה'}</button>`
      : nothing
  }
  ${
    nutritionDayClipboard.length && !menu.page.isOwn
      ? html`<button class="button bare" @click=${press(() => pasteMenuDay(menu))}>📋 הדבק יום (${counted(nutritionDayClipboard.length, 'ארוחה אחת', 'ארוחות')})</button>`
      : nothing
  }`

export function copyMeal(menu: EditedMenu, meal: Meal): void {
  mealClipboard = latest(menu, meal)
  changed()
  toast('ארוחה הועתקה ✓')
}

export function copyMenuDay({ now }: EditedMenu): void {
  if (now.plan.length) {
    nutritionDayClipboard = now.plan
    changed()
    toast(`יום הועתק ✓ (${counted(now.plan.length, 'ארוחה אחת', 'ארוחות')})`)
  } else {
    toast('אין תפריט להעתקה', 'err')
  }
}

function pasteMeal(menu: EditedMenu): void {
  paste(menu, [mealClipboard!])
  toast('ארוחה הודבקה ✓')
}

function pasteMenuDay(menu: EditedMenu): void {
  paste(menu, nutritionDayClipboard)
  toast(`יום הודבק ✓ (${counted(nutritionDayClipboard.length, 'ארוחה אחת', 'ארוחות')})`)
}

/** Adds the meals to the menu without saving it, so that the coach can check them first. */
const paste = (menu: EditedMenu, meals: readonly Meal[]): void =>
  changePlan(menu, (plan) => withPasted(plan, meals), 'placed')
