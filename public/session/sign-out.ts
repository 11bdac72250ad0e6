/** The one way out for whoever is signed in, on every page. */
import { sb } from '../backend.ts'
import { within } from '../device/line.ts'
import { remember, remembered } from '../device/memory.ts'

/** Under what this device registered for notices. */
const DEVICE = 'zv_push_device'

export const pushDevice = (): string | null => remembered(DEVICE)
export const rememberPushDevice = (id: string | null): void => remember(DEVICE, id)

/** He left on purpose: his other tabs go too, instead of waiting for him. */
const LEFT = 'zv_left'

export const hasLeft = (): boolean => remembered(LEFT) !== null
export const stays = (): void => remember(LEFT, null)

let isOnTheWay = false

/** Once: another step there would break off the first. */
export function goToSignIn(): void {
  if (!isOnTheWay) location.replace('/login/')
  isOnTheWay = true
}

/** Ends his session and goes to the sign-in page. The next person on this device gets none of his notices. */
export async function signOut(options?: { thisDevice?: boolean }): Promise<void> {
  await end(options)
  goToSignIn()
}

async function end(options?: { thisDevice?: boolean }): Promise<void> {
  await forgetNotices()
  remember(LEFT, '1')
  await sb.auth.signOut(options)
}

/** He may have registered on another device since: then the row is that one's, and stays. */
async function forgetNotices(): Promise<void> {
  const device = pushDevice()
  const session = device && (await within(3, sb.auth.session()))
  if (!device || !session) return
  const own = sb.from('push_tokens').delete().eq('user_email', session.email)
  await within(3, own.eq('onesignal_player_id', device))
  rememberPushDevice(null)
}

/** Signing in anew, where loading again would not help: the bad token would stay. */
export async function zvRelogin(): Promise<void> {
  await end({ thisDevice: true })
  try {
    for (const key of Object.keys(localStorage)) if (key.startsWith('sb-')) localStorage.removeItem(key)
  } catch {
    // Without storage there is nothing to forget.
  }
  goToSignIn()
}
