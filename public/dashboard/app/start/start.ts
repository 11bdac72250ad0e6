/** The app's start: from whoever is signed in to his home screen, or to one card that says why not. */
import { sb } from '../../../backend.ts'
import { whenAddressChanges } from '../../../session/address.ts'
import { loadRow } from '../../../session/load-row.ts'
import { zvTokenDiag } from '../../../session/session.ts'
import { redraw } from '../../../ui/draw.ts'
import { hideLoader } from '../../../ui/loading.ts'
import { where } from '../../go.ts'
import { wishes } from '../../places.ts'
import { readPlans } from '../../read.ts'
import { bring, bringAll } from '../../soon.ts'
import { app } from '../../state.ts'
import { loadInvitation } from '../../team/deputy/invitation.ts'
import { sendWaiting } from '../../training/workout/waiting.ts'
import { beginEarly, loadAll, readDay, watchDays } from './day.ts'
import { findSession, know } from './session.ts'
import { stage } from './stage.ts'

export async function init(): Promise<void> {
  const wish = takeWish()
  followAddress()
  const session = await findSession()
  if (!session) return location.replace('/login/')
  know(session.email)
  void sendWaiting()

  // A gym may lie in a cellar: once the home screen shows, a workout soon needs no line from its first set to its last.
  void bring('plan-training-section')
  const ahead = { email: app.currentEmail, plans: readPlans() }
  const [coach, trainee] = await readWho()
  app.isCoach = !!coach.data
  app.clientData = trainee.data
  if (trainee.error) stage.error = { failure: trainee.error, token: await zvTokenDiag() }
  stage.now = trainee.error ? 'failed' : trainee.data ? 'app' : 'waiting'
  if (trainee.data) beginEarly()
  redraw()
  hideLoader()
  if (!trainee.error) void loadInvitation()
  if (!trainee.data) return

  watchDays()
  await ahead.plans
  if (ahead.email !== app.currentEmail || Object.values(app.reading).includes('failed')) await readPlans()
  await loadAll()
  // He may have gone somewhere himself meanwhile.
  if (where.screen === 'home') wish?.()
  await bringAll()
}

/** Asked again when the first question brought to light that he has another address by now. */
async function readWho() {
  for (;;) {
    const email = app.currentEmail
    const rows = await Promise.all([
      loadRow(() => sb.from('coaches').select('email').eq('email', email).maybeOne(), sb.auth.renew),
      loadRow(() => sb.from('clients').select().eq('email', email).maybeOne(), sb.auth.renew),
    ])
    if (email === app.currentEmail) return rows
  }
}

/** What was being read under the old address came back empty, so it is read again. */
const followAddress = (): unknown =>
  whenAddressChanges((email) => {
    know(email)
    if (stage.now === 'app') void readDay()
  })

/** What a notice asked for. Out of the address at once, or loading the page again would ask again. */
function takeWish(): (() => unknown) | undefined {
  const address = new URL(location.href)
  const wish = wishes[address.searchParams.get('go') ?? '']
  address.searchParams.delete('go')
  history.replaceState(history.state, '', address)
  return wish
}
