/** The switch at the top of every tab that turns push notifications on or off for this device. */
import { html, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { inAppShell } from '../../../device/app-shell.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { initOneSignal, notices, turnOff, turnOn } from '../../../shared/push/register.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { headCell } from '../../head-cell.ts'
import type { AppSection } from '../../parts.ts'
import { loadAndOpen } from '../../soon.ts'
import { app } from '../../state.ts'
import './switch.css'
import { coachOrOwner, hasCoach } from '../../coach.ts'

/** The key for the switch's last state, "1" or "0". The next start shows it until the real state is known. */
const STATE = 'notif_state'
/** The key that remembers that the trainee turned notifications off in this browser. */
const offKey = () => `notif_off_${app.currentEmail}`

const isTurnedOff = (): boolean => remembered(offKey()) !== null

/** The longest text of a notification, in letters. */
const LONGEST = 80

/**
 * Announces a new message while the app is open in the background. The service worker shows it: phones show no others,
 * and the worker knows which messages a push notification has announced already. `go`: a name in `notificationTargets`.
 */
export async function notifyOfMessage(title: string, body: string, go: string): Promise<void> {
  if (globalThis.Notification?.permission !== 'granted' || isTurnedOff()) return
  const worker = (await navigator.serviceWorker?.getRegistration())?.active
  const text = [...body].slice(0, LONGEST).join('')
  worker?.postMessage({ title, body: text, url: `/dashboard/?go=${go}` })
}

let isChanging = false

const hasNotices = (): boolean => inAppShell() || 'Notification' in window

export const noticesSwitch: AppSection = {
  id: 'notif-banner',
  view: () => (hasNotices() ? view() : null),
}

function view(): TemplateResult {
  const on = isOn()
  return headCell({
    id: 'notif-banner',
    icon: '🔔',
    title: 'התראות',
    value: on ? 'ON' : 'OFF',
    details: () => switchRow(on),
  })
}

const switchRow = (on: boolean): TemplateResult => html`
  <div class="row">
    <label class="tick switch grow">
      <input
        type="checkbox" role="switch" aria-label="התראות" ?disabled=${isChanging} .checked=${live(on)}
        @change=${(event: Event) => switchNotices((event.currentTarget as HTMLInputElement).checked)}
      >
      <span class="grow">${on ? '🔔 התראות פעילות' : `🔔 הפעל התראות כדי לקבל עדכונים והודעות${hasCoach() ? ` מ${coachOrOwner().the}` : ''}`}</span>
    </label>
    <button
      type="button" class="button bare icon" title="בדיקת מצב התראות" aria-label="בדיקת מצב התראות"
      @click=${press(diagnose)}
    >ℹ️</button>
  </div>`

const diagnose = loadAndOpen(async () => (await import('./diagnostics.ts')).diagnoseNotices)

function isOn(): boolean {
  if (notices.push) return notices.isOn
  const before = remembered(STATE)
  return before === null ? globalThis.Notification?.permission === 'granted' : before === '1'
}

const rememberSwitch = (): void => {
  if (notices.push) remember(STATE, notices.isOn ? '1' : '0')
}

/**
 * Runs at the start, on each new day and when the trainee returns to the app. Registers this device, unless the trainee
 * has turned notifications off, and remembers the state.
 */
export async function registerForNotices(): Promise<void> {
  await initOneSignal({ isOff: isTurnedOff() })
  rememberSwitch()
}

async function switchNotices(on: boolean): Promise<void> {
  // Must come first: browsers ask for permission only in direct response to a press.
  const work = on ? enableNotifications() : disableNotifications()
  isChanging = true
  changed()
  await work
  isChanging = false
  rememberSwitch()
  changed()
}

async function enableNotifications(): Promise<void> {
  try {
    const isAllowed = await turnOn()
    if (isAllowed) remember(offKey(), null)
    if (isAllowed) toast('🔔 התראות הופעלו בהצלחה ✓')
    else toast(`לא הופעלו התראות — ניתן לאפשר זאת בהגדרות ${inAppShell() ? 'המכשיר' : 'הדפדפן'}`, 'info')
  } catch (error) {
    const { message } = error as Error // the browser's own messages are in English
    toast(`שגיאה בהפעלת התראות: ${/[א-ת]/.test(message) ? message : 'נסה שוב בעוד רגע'}`, 'err')
  }
}

async function disableNotifications(): Promise<void> {
  if (inAppShell()) return toast('את ההתראות של האפליקציה מכבים בהגדרות המכשיר', 'info')
  remember(offKey(), '1')
  await turnOff().catch((error) => console.warn('Push notifications could not be turned off:', error))
  toast('🔕 התראות כבויות', 'info')
}
