/** The ways out of the panel. */
import { inAppShell } from '../../../device/app-shell.ts'
import { signOut } from '../../../session/sign-out.ts'
import { runsBuilds } from '../../../shared/ai/builds.ts'
import { hasUnsaved } from '../../../ui/unsaved.ts'
import { leaveCard } from '../../card.ts'
import { panel } from '../../state.ts'
import { mayLeaveCard } from '../card/select-client.ts'

/** What is pending on the open card is saved first: afterwards nothing could be saved any more. */
async function leavePanel(): Promise<boolean> {
  if (!(await mayLeaveCard())) return false
  await leaveCard()
  return true
}

export async function logout(): Promise<void> {
  if (await leavePanel()) await signOut()
}

/** A coach who trains as well changes over to his own app. */
export async function openOwnApp(): Promise<void> {
  if (await leavePanel()) location.assign('/dashboard/')
}

/** What the owner is warned of stands in his console. */
export async function openActivity(): Promise<void> {
  if (await leavePanel()) location.assign('/admin/?go=activity')
}

/** The libraries are pages of their own, which lead back here. */
export const openLibrary = (page: 'exercises' | 'food') => async (): Promise<void> => {
  if (await leavePanel()) location.assign(`/${page}/?from=coach`)
}

/** Beside the panel where there is room for both: one does what one reads. */
export async function openCoachGuide(): Promise<void> {
  if (innerWidth > 768 && !inAppShell()) open('/coach-guide/', '_blank', 'noopener')
  else if (await leavePanel()) location.assign('/coach-guide/')
}

/** Closing or reloading the page with a trainee's card open, or while the AI works: the browser asks first. */
export const warnBeforeLeaving = (): void =>
  addEventListener('beforeunload', (event) => {
    if (panel.activeEmail || hasUnsaved() || runsBuilds()) event.preventDefault()
  })
