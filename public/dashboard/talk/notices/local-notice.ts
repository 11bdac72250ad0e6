/**
 * An app that is open, but not looked at, tells of a new message itself. It goes through the service worker: phones show
 * no other notices, and the worker also knows what a push has told already.
 */
import { isTurnedOff } from './switch.ts'

const LONGEST = 80

/** A press on it does what `go` wishes. */
export async function notifyNewMsg(title: string, body: string, go: string): Promise<void> {
  if (globalThis.Notification?.permission !== 'granted' || isTurnedOff()) return
  const worker = (await navigator.serviceWorker?.getRegistration())?.active
  const text = [...body].slice(0, LONGEST).join('')
  worker?.postMessage({ title, body: text, url: `/dashboard/?go=${go}` })
}
