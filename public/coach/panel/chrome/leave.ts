/** Leaves the panel: signs out, or goes to another page. */
import { inAppShell } from '../../../device/app-shell.ts'
import { signOut } from '../../../session/sign-out.ts'
import { hasRunningBuilds } from '../../../shared/ai/builds.ts'
import { hasUnsaved } from '../../../ui/unsaved.ts'
import { leaveCard } from '../../card.ts'
import { mayLeaveCard } from '../../select-client.ts'
import { panel } from '../../state.ts'

/** Saves what is pending on the card, because nothing can be saved after leaving. Returns false if the coach stays. */
async function leavePanel(): Promise<boolean> {
  if (!(await mayLeaveCard())) return false
  await leaveCard()
  return true
}

export async function logout(): Promise<void> {
  if (await leavePanel()) await signOut()
}

/** Opens the trainee app, for coaches who are trainees too. */
export async function openOwnApp(): Promise<void> {
  if (await leavePanel()) location.assign('/dashboard/')
}

/** Opens the owner's console, where alerts about coaches' activity are listed. */
export async function openActivity(): Promise<void> {
  if (await leavePanel()) location.assign('/admin/?go=activity')
}

/** Opens the exercise or food library. These are separate pages, which lead back here. */
export const openLibrary = (page: 'exercises' | 'food') => async (): Promise<void> => {
  if (await leavePanel()) location.assign(`/${page}/?from=coach`)
}

/** Opens the guide in a new tab where there is room for both, so that the coach can try what it describes. */
export async function openCoachGuide(): Promise<void> {
  if (innerWidth > 768 && !inAppShell()) open('/coach-guide/', '_blank', 'noopener')
  else if (await leavePanel()) location.assign('/coach-guide/')
}

/** Makes the browser ask before the page closes while a card is open, changes are unsaved, or the AI works. */
export const warnBeforeLeaving = (): void =>
  addEventListener('beforeunload', (event) => {
    if (panel.activeEmail || hasUnsaved() || hasRunningBuilds()) event.preventDefault()
  })
