/** The platform owner's page. Anybody else goes where he belongs. */
import { sb } from '../backend.ts'
import { gate } from '../brand/gate.ts'
import { registerServiceWorker } from '../device/service-worker.ts'
import { account } from '../session/account.ts'
import { settings } from '../settings.ts'
import { draw, drawnBy } from '../ui/draw.ts'
import { hideLoader } from '../ui/loading.ts'

async function open(): Promise<void> {
  const session = await sb.auth.session()
  if (session?.email !== settings.adminEmail) return location.replace('/login/')
  drawnBy(() => draw('page', gate('מנהל המערכת', account(session.email))))
  hideLoader()
}

void open()
registerServiceWorker()
