/** Says on which device whoever is signed in wants to be told: the one that he opened last. */
import { sb } from '../../backend.ts'
import { type DevicePush, devicePush, inAppShell } from '../../device/app-shell.ts'
import { within } from '../../device/line.ts'
import { rememberPushDevice } from '../../session/sign-out.ts'
import { settings } from '../../settings.ts'
import { changed } from '../../ui/draw.ts'
import { browserPush } from './browser-push.ts'

const LOOK_AGAIN = 600
/** Some phones have the new subscription only a while after the permission. */
const SAVE_AGAIN = 4000

interface Start {
  /**
   * Opening this page counts as consent, so that a browser may ask for permission; without it only notices that he has
   * allowed there before go on. Phones ask in any case.
   */
  asks?: boolean
  /** He has turned them off in this browser: it is not registered anew. */
  isOff?: boolean
}

/** How far this device's notices have come. */
export const notices = {
  /** Null until they have started. */
  push: null as DevicePush | null,
  /** In a browser whether it is subscribed; in the phone app the device's own permission decides. */
  isOn: false,
  /** Why they did not start. */
  problem: null as string | null,
}

let isStarted = false

/** Once a page, however often it is called. */
export async function initOneSignal({ asks, isOff }: Start = {}): Promise<void> {
  if (isStarted) return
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
    console.warn('push:', error)
  }
  changed()
}

/** A browser's maker may be out of reach. */
const PATIENCE = 20

/**
 * In answer to a press. Some browsers ask for permission at no other moment, so nothing is awaited before that. False:
 * he, or his device, does not allow it.
 */
export async function turnOn(): Promise<boolean> {
  const push = inAppShell() ? devicePush() : browserPush()
  if (!push) throw new Error('המכשיר הזה לא תומך בהתראות')
  const isAllowed = inAppShell() ? await push.requestPermission() : await asked()
  const done = isAllowed && (await within(PATIENCE, subscribe(push)))
  notices.isOn = !!done
  if (isAllowed && !done) throw new Error('ההתראות לא הופעלו. נסה שוב בעוד רגע.')
  return isAllowed
}

async function asked(): Promise<boolean> {
  await Notification.requestPermission()
  return Notification.permission === 'granted'
}

async function subscribe(push: DevicePush): Promise<true> {
  if (!notices.push) await push.start(settings.pushAppId)
  if (!inAppShell()) await push.requestPermission() // given by now: it subscribes
  const problem = await save(push)
  if (problem) throw new Error(problem)
  notices.push = push
  return true
}

/** In a browser. Its row stays, and nothing reaches it any more. */
export async function turnOff(): Promise<void> {
  await within(PATIENCE, browserPush()?.turnOff() ?? Promise.resolve())
  notices.isOn = false
}

/** The shell brings it when it is ready, however late. */
async function plugIn(): Promise<DevicePush> {
  for (;;) {
    const push = devicePush()
    if (push) return push
    await new Promise((done) => setTimeout(done, LOOK_AGAIN))
  }
}

/** Gives what went wrong. A device without a subscription has nothing to store. */
async function save(push: DevicePush): Promise<string | null> {
  const id = await push.subscriptionId()
  const session = id && (await sb.auth.session())
  if (!id || !session) return null
  const row = { user_email: session.email, onesignal_player_id: id, updated_at: new Date().toISOString() }
  const { error } = await sb.from('push_tokens').upsert(row, ['user_email'])
  if (!error) rememberPushDevice(id)
  else console.warn('push:', error.message)
  return error?.message ?? null
}
