/** Closing or reloading the page with a trainee's card open: the browser asks first. */
import { hasUnsavedNutrition } from '../menu/section.ts'
import { panel } from '../state.ts'

export const warnBeforeLeaving = (): void =>
  addEventListener('beforeunload', (event) => {
    if (panel.activeEmail || hasUnsavedNutrition()) event.preventDefault()
  })
