/** The panel's start: from whoever is signed in to a working panel, or to one screen that says why not. */
import { sb } from '../../backend.ts'
import { hideLoader } from '../../ui/loading.ts'
import { caInitGuards, caTrack } from '../activity/activity.ts'
import { loadNotifications } from '../bell/bell.ts'
import { selectClient } from '../card/select-client.ts'
import { renderTopBar } from '../chrome/top-bar.ts'
import { loadChurnAlerts } from '../churn/churn.ts'
import { loadDeputyState } from '../deputies/deputies.ts'
import { panel, traineeOf } from '../state.ts'
import { loadClients } from '../trainees/trainees.ts'
import { loadRow } from './coach-row.ts'
import { rememberedClient, rememberOpenClient } from './last-open.ts'
import { loadLibraries } from './libraries.ts'

/**
 * Someone without a session, or signed in without a row in `coaches`, goes to the login page.
 * `replace` keeps the panel out of the history, so Back doesn't lead to it again.
 */
export async function init(): Promise<void> {
  const session = await sb.auth.session()
  if (!session) return location.replace('/login/')

  const { data: coach } = await loadRow(() =>
    sb.from('coaches').select().eq('email', session.email).maybeOne(),
  )
  if (!coach) return location.replace('/login/')

  panel.coachEmail = session.email
  panel.coachName = coach.name ?? ''
  panel.coachPhone = coach.phone || null
  // A missing or empty role becomes `regular`, which can't edit. A `senior` gets `canEdit` but not
  // `isStudioOwner`; a `studio_owner` gets both.
  panel.coachRole = coach.role || 'regular'
  panel.isStudioOwner = panel.coachRole === 'studio_owner'
  panel.canEdit = ['senior', 'admin', 'studio_owner'].includes(panel.coachRole)
  renderTopBar()

  await loadDeputyState()
  await loadClients()
  hideLoader()

  loadLibraries()
  // Must come after the awaited loads, because `traineeOf` searches `panel.clients`, which joins
  // the coach's own trainees with those shown by senior coaches.
  reopenLastTrainee()
  void loadChurnAlerts()
  void loadNotifications()
  caTrack('tracker_start', { clients: panel.clients.length })
  caInitGuards()
}

function reopenLastTrainee(): void {
  const email = rememberedClient()
  if (!email) return
  // An email that is no longer on the list is forgotten, so later reloads don't look for it again.
  if (traineeOf(email)) void selectClient(email)
  else rememberOpenClient(null)
}
