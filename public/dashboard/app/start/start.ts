/** The app's start: from whoever is signed in to his home screen, or to one card that says why not. */
import { sb } from '../../../backend.ts'
import { lineIsBack } from '../../../device/line.ts'
import { loadRow } from '../../../rows/load-row.ts'
import { isPassing } from '../../../rows/once.ts'
import { whenAddressChanges } from '../../../session/address.ts'
import { zvTokenDiag } from '../../../session/session.ts'
import { watchSession } from '../../../session/watch.ts'
import { painted, redraw } from '../../../ui/draw.ts'
import { hideLoader } from '../../../ui/loading.ts'
import { ownRow } from '../../first.ts'
import { where } from '../../go.ts'
import { wishes } from '../../places.ts'
import { readPlans } from '../../read.ts'
import { bring, bringAll } from '../../soon.ts'
import { app, asHim, ownTrainee, type Trainee } from '../../state.ts'
import { loadInvitation } from '../../team/deputy/invitation.ts'
import { sendWaiting } from '../../training/workout/waiting.ts'
import { isOpenRequest, ownCoachRow } from '../coaching/coach.ts'
import { settleRoom } from '../home/launcher.ts'
import { beginEarly, beginHome, loadRest, readDay, watchDays } from './day.ts'
import { findSession, know } from './session.ts'
import { stage } from './stage.ts'

export async function init(): Promise<void> {
  const wish = takeWish()
  hearWishes()
  followAddress()
  const session = await findSession()
  if (!session) return location.replace('/login/')
  know(session.email)
  watchSession(() => app.currentEmail)
  void sendWaiting()

  void ownCoachRow.load(app) // nothing waits for it: it only brings him the way to his panel
  const ahead = { email: app.currentEmail, plans: readPlans() }
  ownTrainee.know(app, await findTrainee())
  const isLate = stage.now !== 'starting' || ahead.email !== app.currentEmail
  await beginHome()
  stage.now = 'app'
  show()
  watchDays()
  await painted()
  beginEarly()
  // A gym may lie in a cellar: soon after the home screen shows, a workout needs no line from its first set to its last.
  void bring('plan-training-section')

  await loadRest(isLate ? readPlans() : ahead.plans)
  settleRoom()
  // He may have gone somewhere himself meanwhile.
  if (where.screen === 'home') wish?.()
  await bringAll()
}

function show(): void {
  redraw()
  hideLoader()
  void loadInvitation()
}

/**
 * While the row can't be read, isn't there, or only asks for the self-serve track, the page says so. It reads again when
 * the connection is back, when the trainee looks at the page again, and every half minute: somebody may have let them in.
 */
async function findTrainee(): Promise<Trainee> {
  for (;;) {
    const { data, error } = await asHim((email) => loadRow(() => ownRow(email), sb.auth.renew))
    stage.request = data && isOpenRequest(data) ? data : null
    // A coach becomes somebody's trainee by this visit, if the device came in by the coach's mail.
    const isLetIn =
      data && !stage.request && (!data.is_asked || (await sb.rpc('update_own_last_seen')).data !== false)
    if (isLetIn) return data
    stage.error = error && { failure: error, token: await zvTokenDiag() }
    stage.now = error ? 'failed' : stage.request ? 'asked' : data ? 'unproved' : 'waiting'
    show()
    await (error && isPassing(error) ? lineIsBack() : looksAgain())
  }
}

const OFTEN = 30_000

const looksAgain = (): Promise<void> =>
  new Promise((done) => {
    const look = () => {
      if (document.hidden) return
      document.removeEventListener('visibilitychange', look)
      clearInterval(timer)
      done()
    }
    const timer = setInterval(look, OFTEN)
    document.addEventListener('visibilitychange', look)
  })

/** What was being read under the old address came back empty, so it is read again. */
const followAddress = (): unknown =>
  whenAddressChanges((email) => {
    know(email)
    if (stage.now === 'app') void readDay()
  })

/** A notice was pressed while the app is open. */
function hearWishes(): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (stage.now === 'app') wishes[data?.go]?.()
  })
}

/** What a notice asked for. Out of the address at once, or loading the page again would ask again. */
function takeWish(): (() => unknown) | undefined {
  const address = new URL(location.href)
  const wish = wishes[address.searchParams.get('go') ?? '']
  address.searchParams.delete('go')
  history.replaceState(history.state, '', address)
  return wish
}
