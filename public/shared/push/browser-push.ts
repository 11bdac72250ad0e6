/** A browser's own notices, behind the calls that the phone app's plug-in has. */
import type { DevicePush } from '../../device/app-shell.ts'
import { registerServiceWorker } from '../../device/service-worker.ts'
import { pushDevice } from '../../session/sign-out.ts'
import { settings } from '../../settings.ts'

interface BrowserPush extends DevicePush {
  isOn(): Promise<boolean>
  /** Nothing subscribes this browser anew by itself, for as long as its page knows that it was turned off. */
  turnOff(): Promise<void>
}

/** Null where there are none: an old browser, a page without TLS, a phone's browser that wants it installed first. */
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
    // Lost with its service worker, or made for another key of this installation: he has not turned it off.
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

  /** A browser tells its service worker, which subscribes anew; the next page registers that. */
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

/** An answer as quick as this is the browser's own: nobody has seen a question. */
const AT_ONCE = 300

/** Some browsers ask only after a click: there his first one on this page will do. */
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
