/** Push notifications in browsers, with the same interface as the phone app's push plug-in. */
import type { DevicePush } from '../../device/app-shell.ts'
import { registerServiceWorker } from '../../device/service-worker.ts'
import { pushDevice } from '../../session/sign-out.ts'
import { settings } from '../../settings.ts'

interface BrowserPush extends DevicePush {
  isOn(): Promise<boolean>
  /** Unsubscribes this browser. The page must remember that: `subscriptionId` would subscribe it again. */
  turnOff(): Promise<void>
}

/** Null without push support: in old browsers, without TLS, and on phones that require the site to be installed. */
export const browserPush = (): BrowserPush | null =>
  'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window ? push : null

const push: BrowserPush = {
  async start() {
    await registerServiceWorker()
  },

  async requestPermission() {
    if (!(await isAllowed())) return false
    await subscribe()
    return true
  },

  async subscriptionId() {
    const manager = await managerOf()
    const own = await manager.getSubscription()
    if (own && keyOf(own) === settings.webPushKey) return JSON.stringify(own)
    // The subscription was lost with its service worker, or made for another key of this installation. The user hasn't
    // turned it off, so subscribe again.
    const wasOn = own || pushDevice()
    if (!wasOn || Notification.permission !== 'granted') return null
    await own?.unsubscribe()
    return JSON.stringify(await subscribe())
  },

  async isOn() {
    return Notification.permission === 'granted' && !!(await (await managerOf()).getSubscription())
  },

  async turnOff() {
    await (await (await managerOf()).getSubscription())?.unsubscribe()
  },

  /** Nothing to do: the service worker renews a changed subscription, and the next page load registers it. */
  onChange() {},
}

const managerOf = async (): Promise<PushManager> => (await navigator.serviceWorker.ready).pushManager

const subscribe = async (): Promise<PushSubscription> =>
  (await managerOf()).subscribe({ userVisibleOnly: true, applicationServerKey: settings.webPushKey })

function keyOf({ options }: PushSubscription): string {
  const bytes = new Uint8Array(options.applicationServerKey ?? new ArrayBuffer(0))
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '')
}

/** A refusal within this time, in ms, came from the browser itself: the user hasn't seen a question. */
const AT_ONCE = 300

/** Asks for permission. Some browsers ask only after a click: there, the user's first click on the page triggers it. */
function isAllowed(): Promise<boolean> {
  return new Promise((done) => {
    const ask = async () => {
      const start = performance.now()
      await Notification.requestPermission()
      const { permission } = Notification
      if (permission === 'default' && performance.now() - start < AT_ONCE) return
      removeEventListener('click', ask, true)
      done(permission === 'granted')
    }
    if (Notification.permission === 'default') addEventListener('click', ask, { capture: true, once: true })
    void ask()
  })
}
