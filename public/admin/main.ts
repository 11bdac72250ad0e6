/** The platform owner's page, the console. Sends anybody else to the sign-in page. */
import { sb } from '../backend.ts'
import { within } from '../device/connection.ts'
import { registerServiceWorker } from '../device/service-worker.ts'
import { goToSignIn } from '../session/sign-out.ts'
import { watchSession } from '../session/watch.ts'
import { settings } from '../settings.ts'
import { draw, drawnBy, redraw } from '../ui/draw.ts'
import { hideLoader } from '../ui/loading.ts'
import { wallets } from './coaches/wallet.ts'
import { frame } from './frame.ts'
import { navigation } from './navigation.ts'
import { coaches, traineeList, trainees, wholePage } from './people.ts'
import { readWaiting } from './requests/waiting.ts'
import { show } from './screen.ts'

/** How often the page reloads what is waiting for the owner, in ms. It stays open for days while others work. */
const INTERVAL = 60_000
/** A list with more trainees loads slowly, so it reloads only after `A_WHILE`. */
const LONG_LIST = 1000
const A_WHILE = 10 * 60_000

async function open(): Promise<void> {
  const session = await sb.auth.session()
  if (session?.email !== settings.adminEmail) return goToSignIn()
  drawnBy(() => draw('page', frame()))
  redraw()
  hideLoader()
  openWanted()
  watchSession(() => session.email)
  // Show what waits before the large list has loaded.
  const readWhatWaits = () => Promise.all([readWaiting(), coaches.load(wholePage)])
  await within(3, readWhatWaits())
  void trainees.load(wholePage)
  let readAt = Date.now()
  const reload = () => {
    if (document.hidden) return
    void readWhatWaits()
    void wallets.load(wholePage)
    if (traineeList().length > LONG_LIST && Date.now() - readAt < A_WHILE) return
    readAt = Date.now()
    void trainees.load(wholePage)
  }
  document.addEventListener('visibilitychange', reload)
  setInterval(reload, INTERVAL)
}

/** Opens the screen that a notice in the owner's bell links to, as in `/admin/?go=activity`. */
function openWanted(): void {
  const wanted = new URLSearchParams(location.search).get('go')
  const item = navigation.flat().find(({ id }) => id === wanted)
  if (!item?.view) return
  history.replaceState(history.state, '', location.pathname)
  void show({ id: item.id, view: item.view })
}

void open()
registerServiceWorker()
