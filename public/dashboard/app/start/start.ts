/** Starts the trainee's app. It ends on the home screen, or on a card that says why the app can't open. */
import type { Session } from '../../../../backend/client/client.ts'
import { isOpenRequest } from '../../../../domain/self-serve.ts'
import { sb } from '../../../backend.ts'
import { backOnline, within } from '../../../device/connection.ts'
import { isTemporary } from '../../../rows/answers.ts'
import { loadRow } from '../../../rows/load-row.ts'
import { whenAddressChanges } from '../../../session/address.ts'
import { describeToken } from '../../../session/session.ts'
import { goToSignIn } from '../../../session/sign-out.ts'
import { watchSession } from '../../../session/watch.ts'
import { settings } from '../../../settings.ts'
import { changed, painted, redraw } from '../../../ui/draw.ts'
import { hideLoader } from '../../../ui/loading.ts'
import { ownCoachRow } from '../../coach.ts'
import { ownRow } from '../../first.ts'
import { where } from '../../go.ts'
import { notificationTargets } from '../../places.ts'
import { readPlans } from '../../read.ts'
import { loadAllSections, loadSection } from '../../soon.ts'
import { app, asTrainee, ownTrainee, type Trainee } from '../../state.ts'
import { loadQuestion } from '../../team/coach/question.ts'
import { loadInvitation } from '../../team/deputy/invitation.ts'
import { sendWaiting } from '../../training/workout/waiting.ts'
import { rememberHeight } from '../home/launcher.ts'
import { beginEarly, beginHome, loadRest, readDay, watchDays } from './day.ts'
import { stage } from './stage.ts'
import { wasCoach } from './stopped.ts'

export async function init(): Promise<void> {
  const target = takeNotificationTarget()
  followNotifications()
  followAddress()
  const session = await findSession()
  if (!session) return goToSignIn()
  setEmailOnPage(session.email)
  watchSession(() => app.currentEmail)
  void sendWaiting()

  void ownCoachRow.load(app) // only for the button to the coach panel, so nothing waits for it
  const ahead = { email: app.currentEmail, plans: readPlans() }
  ownTrainee.know(app, await findTrainee())
  const isLate = stage.now !== 'starting' || ahead.email !== app.currentEmail
  await beginHome()
  stage.now = 'app'
  show()
  watchDays()
  await painted()
  beginEarly()
  // Gyms often have no reception. Load the workout's code first, so that a workout soon works offline from the first
  // set to the last.
  void loadSection('plan-training-section')

  await loadRest(isLate ? readPlans() : ahead.plans)
  rememberHeight()
  // The trainee may have opened another screen by now.
  if (where.screen === 'home') target?.()
  await loadAllSections()
}

/** How long a missing session may still come, in seconds. */
const TIMEOUT = 3

/** Returns null if nobody is signed in and nobody signs in within three seconds. */
async function findSession(): Promise<Session | null> {
  const coming = new Promise<Session | null>((done) => {
    sb.auth.onChange((event, session) => {
      // This session comes from the device, before its expired token is renewed. Without a connection the renewal never
      // ends.
      if (event === 'initial') return session && setEmailOnPage(session.email)
      done(session)
    })
  })
  return (await sb.auth.session()) ?? within(TIMEOUT, coming)
}

function setEmailOnPage(email: string): void {
  app.currentEmail = email
  changed()
}

function show(): void {
  redraw()
  hideLoader()
  void loadInvitation()
}

/**
 * Loads the trainee's row. Until the app may open, the page says why not: the row can't be loaded or doesn't exist, it is
 * only an application for the self-serve track, or a coach asks to train this person. It looks again when the connection is
 * back, when the trainee returns to the page, and every half minute, because a coach or the owner may have let them in.
 */
async function findTrainee(): Promise<Trainee> {
  for (;;) {
    const { data, error } = await asTrainee((email) => loadRow(() => ownRow(email), sb.auth.renew))
    stage.request = data && isOpenRequest(data, settings.adminEmail) ? data : null
    if (data && !stage.request && !data.is_asked) return data
    if (data?.is_asked) await loadQuestion()
    if (!data && !error) await wasCoach.load(app)
    stage.error = error && { failure: error, token: await describeToken() }
    stage.now = error ? 'failed' : stage.request ? 'applied' : data ? 'asked' : 'waiting'
    show()
    await (error && isTemporary(error) ? backOnline() : nextCheck())
  }
}

/** In ms. */
const INTERVAL = 30_000

const nextCheck = (): Promise<void> =>
  new Promise((done) => {
    const look = () => {
      if (document.hidden) return
      document.removeEventListener('visibilitychange', look)
      clearInterval(timer)
      done()
    }
    const timer = setInterval(look, INTERVAL)
    document.addEventListener('visibilitychange', look)
  })

/** After a correction of the trainee's email, all loads again: requests under the old one came back empty. */
const followAddress = (): unknown =>
  whenAddressChanges((email) => {
    setEmailOnPage(email)
    if (stage.now === 'app') void readDay()
  })

/** Follows a notification that is pressed while the app is open. */
function followNotifications(): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (stage.now === 'app') notificationTargets[data?.go]?.()
  })
}

/** Returns what a pressed notification opens, and clears the address, so that a reload doesn't open it again. */
function takeNotificationTarget(): (() => unknown) | undefined {
  const address = new URL(location.href)
  const target = notificationTargets[address.searchParams.get('go') ?? '']
  address.searchParams.delete('go')
  history.replaceState(history.state, '', address)
  return target
}
