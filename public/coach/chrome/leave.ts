/** The ways out of the panel. */
import { sb } from '../../backend.ts'
import { closeCard } from '../card/select-client.ts'
import { hasUnsavedNutrition } from '../menu/section.ts'
import { panel } from '../state.ts'

/** The open card is left first, with what is pending in it: afterwards nothing could be saved any more. */
const mayLeave = async (): Promise<boolean> => !panel.activeEmail || (await closeCard())

export async function logout(): Promise<void> {
  if (!(await mayLeave())) return
  await sb.auth.signOut()
  location.replace('/login/')
}

/** A coach who trains as well changes over to his own app. */
export async function openOwnApp(): Promise<void> {
  if (await mayLeave()) location.assign('/dashboard/')
}

/** Closing or reloading the page with a trainee's card open: the browser asks first. */
export const warnBeforeLeaving = (): void =>
  addEventListener('beforeunload', (event) => {
    if (panel.activeEmail || hasUnsavedNutrition()) event.preventDefault()
  })
