/** Signs the user out. Every page does it through this file. */
import { sb } from '../backend.ts'
import { within } from '../device/connection.ts'
import { remember, remembered } from '../device/memory.ts'
import { signInPage } from './link.ts'

/** The storage key of the ID under which this device receives push notifications. */
const DEVICE = 'zv_push_device'

export const pushDevice = (): string | null => remembered(DEVICE)
export const rememberPushDevice = (id: string | null): void => remember(DEVICE, id)

/** Set when the user signs out on purpose: their other tabs then leave too, instead of asking for the password. */
const LEFT = 'zv_left'

export const hasSignedOut = (): boolean => remembered(LEFT) !== null
export const forgetSignOut = (): void => remember(LEFT, null)

let isOnTheWay = false

/** Navigates only once: a second call would abort the first navigation. */
export function goToSignIn(): void {
  if (!isOnTheWay) location.replace(signInPage())
  isOnTheWay = true
}

/**
 * Ends the session and goes to the sign-in page. The next user of this device gets none of this one's notifications.
 */
export async function signOut(options?: { thisDevice?: boolean }): Promise<void> {
  if (!(await forgetNotices())) await within(3, unsubscribe())
  await endSession(options)
  goToSignIn()
}

async function endSession(options?: { thisDevice?: boolean }): Promise<void> {
  remember(LEFT, '1')
  await sb.auth.signOut(options)
}

/**
 * Deletes only this device's registration: the user may have registered another device since. Returns false if it may
 * still be stored.
 */
async function forgetNotices(): Promise<boolean> {
  const device = pushDevice()
  if (!device) return true
  const session = await within(3, sb.auth.session())
  const query = session && sb.from('push_tokens').delete().eq('user_email', session.email)
  const answer = query && (await within(3, query.eq('onesignal_player_id', device)))
  rememberPushDevice(null)
  return answer?.error === null
}

/** Makes this browser drop the notifications that the server still sends it. The phone app's plug-in can't do that. */
async function unsubscribe(): Promise<void> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined)
  const subscription = await worker?.pushManager?.getSubscription().catch(() => null)
  await subscription?.unsubscribe().catch(() => false)
}

/** Makes the user sign in again because of a bad token. Reloading the page would keep that token. */
export async function restartSignIn(): Promise<void> {
  await forgetNotices()
  await endSession({ thisDevice: true })
  try {
    for (const key of Object.keys(localStorage)) if (key.startsWith('sb-')) localStorage.removeItem(key)
  } catch {
    // Without storage there is nothing to remove.
  }
  goToSignIn()
}
