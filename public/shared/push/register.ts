/** Registers this device for the signed-in user's push notifications. Only the device opened last receives them. */
import { sb } from '../../backend.ts'
import { type DevicePush, devicePush, inAppShell } from '../../device/app-shell.ts'
import { within } from '../../device/connection.ts'
import { rememberPushDevice } from '../../session/sign-out.ts'
import { settings } from '../../settings.ts'
import { changed } from '../../ui/draw.ts'
import { browserPush } from './browser-push.ts'

/** Interval for checking whether the phone app's push plug-in is ready, in ms. */
const LOOK_AGAIN = 600
/** Delay before saving a second time, in ms: some phones create the subscription only after the permission. */
const SAVE_AGAIN = 4000

interface Start {
  /**
   * Lets a browser ask for permission, because opening this page counts as consent. Without it, a browser only continues
   * notifications that the user has allowed before. The phone app always asks.
   */
  asks?: boolean
  /** The user has turned notifications off in this browser, so it isn't registered again. */
  isOff?: boolean
}

/** State of push notifications on this device. */
export const notices = {
  /** Null until they have started. */
  push: null as DevicePush | null,
  /** In a browser: whether it is subscribed. In the phone app: whether the device allows notifications. */
  isOn: false,
  /** Error message if they could not start. */
  problem: null as string | null,
}

let isStarted = false

/**
 * Starts push notifications. Later calls only register this device again, because the user may have opened another one
 * since.
 */
export async function initOneSignal({ asks, isOff }: Start = {}): Promise<void> {
  if (isStarted) return void (notices.push && !isOff && (await save(notices.push)))
  isStarted = true
  try {
    const inShell = inAppShell()
    const push = inShell ? await plugIn() : browserPush()
    if (!push) return
    await push.start(settings.pushAppId)
    push.onChange(() => void save(push))
    const isAllowed = (inShell || asks) && (await push.requestPermission())
    if (!isOff) await save(push)
    if (inShell) setTimeout(() => void save(push), SAVE_AGAIN)
    notices.isOn = inShell ? !!isAllowed : !!(await browserPush()?.isOn())
    notices.push = push
  } catch (error) {
    notices.problem = (error as Error).message
    console.warn('Push notifications could not start:', error)
  }
  changed()
}

/** Seconds to wait for the browser vendor's push service, which may be unreachable. */
const TIMEOUT = 20

/**
 * Turns notifications on after a press. Don't await anything before the permission request: some browsers show it only
 * directly after a press. Returns false if the user or the device refuses.
 */
export async function turnOn(): Promise<boolean> {
  const push = inAppShell() ? devicePush() : browserPush()
  if (!push) throw new Error('המכשיר הזה לא תומך בהתראות')
  const isAllowed = inAppShell() ? await push.requestPermission() : await askBrowser()
  const done = isAllowed && (await within(TIMEOUT, subscribe(push)))
  notices.isOn = !!done
  if (isAllowed && !done) throw new Error('ההתראות לא הופעלו. נסה שוב בעוד רגע.')
  return isAllowed
}

async function askBrowser(): Promise<boolean> {
  await Notification.requestPermission()
  return Notification.permission === 'granted'
}

async function subscribe(push: DevicePush): Promise<true> {
  if (!notices.push) await push.start(settings.pushAppId)
  if (!inAppShell()) await push.requestPermission() // the permission is given by now, so this only subscribes
  const problem = await save(push)
  if (problem) throw new Error(problem)
  notices.push = push
  return true
}

/** Turns notifications off in a browser. Its row in `push_tokens` stays, but no longer reaches it. */
export async function turnOff(): Promise<void> {
  await within(TIMEOUT, browserPush()?.turnOff() ?? Promise.resolve())
  notices.isOn = false
}

/** Waits until the phone app provides its push plug-in, however long that takes. */
async function plugIn(): Promise<DevicePush> {
  for (;;) {
    const push = devicePush()
    if (push) return push
    await new Promise((done) => setTimeout(done, LOOK_AGAIN))
  }
}

/** Stores this device's subscription, if it has one. Returns an error message, or null. */
async function save(push: DevicePush): Promise<string | null> {
  const id = await push.subscriptionId()
  const session = id && (await sb.auth.session())
  if (!id || !session) return null
  const row = { user_email: session.email, onesignal_player_id: id, updated_at: new Date().toISOString() }
  const { error } = await sb.from('push_tokens').upsert(row, ['user_email'])
  if (!error) rememberPushDevice(id)
  else console.warn('Push subscription not stored:', error.message)
  return error?.message ?? null
}
