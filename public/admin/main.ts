/** The platform owner's page. Anybody else goes where he belongs. */
import { sb } from '../backend.ts'
import { within } from '../device/line.ts'
import { registerServiceWorker } from '../device/service-worker.ts'
import { watchSession } from '../session/watch.ts'
import { settings } from '../settings.ts'
import { draw, drawnBy, redraw } from '../ui/draw.ts'
import { hideLoader } from '../ui/loading.ts'
import { frame } from './frame.ts'
import { coaches, desk, traineeList, trainees } from './people.ts'
import { readWaiting } from './requests/waiting.ts'
import { show } from './screen.ts'
import { ways } from './ways.ts'

/** The page stays open for days, while coaches add trainees and people ask for things. */
const OFTEN = 60_000
/** A list of this many trainees takes long to load, so it is read less often. */
const LONG_LIST = 1000
const A_WHILE = 10 * 60_000

async function open(): Promise<void> {
  const session = await sb.auth.session()
  if (session?.email !== settings.adminEmail) return location.replace('/login/')
  drawnBy(() => draw('page', frame()))
  redraw()
  hideLoader()
  openWanted()
  watchSession(() => session.email)
  // What waits is shown before the large list has come.
  const readWhatWaits = () => Promise.all([readWaiting(), coaches.load(desk)])
  await within(3, readWhatWaits())
  void trainees.load(desk)
  let readAt = Date.now()
  const readAnew = () => {
    if (document.hidden) return
    void readWhatWaits()
    if (traineeList().length > LONG_LIST && Date.now() - readAt < A_WHILE) return
    readAt = Date.now()
    void trainees.load(desk)
  }
  document.addEventListener('visibilitychange', readAnew)
  setInterval(readAnew, OFTEN)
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
