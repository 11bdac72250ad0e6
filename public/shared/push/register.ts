/** Says on which device whoever is signed in wants to be told: the one that he opened last. */
import { sb } from '../../backend.ts'
import { type DevicePush, devicePush, inAppShell } from '../../device/app-shell.ts'
import { rememberPushDevice } from '../../session/sign-out.ts'
import { settings } from '../../settings.ts'
import { browserPush } from './browser-push.ts'

const LOOK_AGAIN = 600
/** Some phones have the new subscription only a while after the permission. */
const SAVE_AGAIN = 4000

let isStarted = false

/**
 * Once a page, however often it is called. `asks`: opening this page counts as consent, so that a browser may ask
 * for permission; without it only notices that he has allowed there before go on. Phones ask in any case.
 */
export async function initOneSignal({ asks = false } = {}): Promise<void> {
  if (isStarted) return
  isStarted = true
  try {
    const inShell = inAppShell()
    const push = inShell ? await plugIn() : browserPush()
    if (!push) return
    await push.start(settings.pushAppId)
    push.onChange(() => void save(push))
    if (inShell || asks) await push.requestPermission()
    await save(push)
    if (inShell) setTimeout(() => void save(push), SAVE_AGAIN)
  } catch (error) {
    console.warn('push:', error)
  }
}

/** The shell brings it when it is ready, however late. */
async function plugIn(): Promise<DevicePush> {
  for (;;) {
    const push = devicePush()
    if (push) return push
    await new Promise((done) => setTimeout(done, LOOK_AGAIN))
  }
}

async function save(push: DevicePush): Promise<void> {
  const id = await push.subscriptionId()
  const session = id && (await sb.auth.session())
  if (!id || !session) return
  const row = { user_email: session.email, onesignal_player_id: id, updated_at: new Date().toISOString() }
  const { error } = await sb.from('push_tokens').upsert(row, ['user_email'])
  if (error) console.warn('push:', error.message)
  else rememberPushDevice(id)
}
