/** The platform owner's page. Anybody else goes where he belongs. */
import { sb } from '../backend.ts'
import { within } from '../device/line.ts'
import { registerServiceWorker } from '../device/service-worker.ts'
import { watchSession } from '../session/watch.ts'
import { settings } from '../settings.ts'
import { draw, drawnBy, redraw } from '../ui/draw.ts'
import { hideLoader } from '../ui/loading.ts'
import { frame } from './frame.ts'
import { coaches, desk, trainees } from './people.ts'
import { readWaiting } from './requests/waiting.ts'
import { show } from './screen.ts'
import { ways } from './ways.ts'

/** The page stays open for days. So long the large list may be behind what coaches add and change. */
const A_WHILE = 10 * 60_000

async function open(): Promise<void> {
  const session = await sb.auth.session()
  if (session?.email !== settings.adminEmail) return location.replace('/login/')
  drawnBy(() => draw('page', frame()))
  redraw()
  hideLoader()
  openWanted()
  watchSession(() => session.email)
  // What waits stands before the large list has come, and is read anew when he comes back to the page.
  const readWhatWaits = () => Promise.all([readWaiting(), coaches.load(desk)])
  await within(3, readWhatWaits())
  void trainees.load(desk)
  let readAt = Date.now()
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) return
    void readWhatWaits()
    if (Date.now() - readAt < A_WHILE) return
    readAt = Date.now()
    void trainees.load(desk)
  })
}

/** What a notice in the owner's bell asked for, as in `/admin/?go=activity`. */
function openWanted(): void {
  const wanted = new URLSearchParams(location.search).get('go')
  const way = ways.flat().find(({ id }) => id === wanted)
  if (!way?.view) return
  history.replaceState(history.state, '', location.pathname)
  void show({ id: way.id, view: way.view })
}

void open()
registerServiceWorker()
