/**
 * Shows a notification about a new message while the app is open in the background. It goes through the service worker:
 * phones show no others, and the worker knows which messages a push notification has announced already.
 */
import { isTurnedOff } from './switch.ts'

const LONGEST = 80

/** `go`: what a press on the notification opens, by its name in `notificationTargets`. */
export async function notifyOfMessage(title: string, body: string, go: string): Promise<void> {
  if (globalThis.Notification?.permission !== 'granted' || isTurnedOff()) return
  const worker = (await navigator.serviceWorker?.getRegistration())?.active
  const text = [...body].slice(0, LONGEST).join('')
  worker?.postMessage({ title, body: text, url: `/dashboard/?go=${go}` })
}
