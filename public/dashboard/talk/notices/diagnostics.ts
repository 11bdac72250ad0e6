/** Shows which requirements for push notifications this browser meets, for trainees who ask for support. */
import { within } from '../../../device/connection.ts'
import { browserPush } from '../../../shared/push/browser-push.ts'
import { notices } from '../../../shared/push/register.ts'
import { tell } from '../../../ui/ask.ts'

export async function diagnoseNotices(): Promise<void> {
  const { standalone } = navigator as { standalone?: boolean } // exists only in some phones' browsers
  const isInstalled = matchMedia('(display-mode: standalone)').matches || !!standalone
  const hasNotices = 'Notification' in window
  const lines = [
    `מותקן כ-PWA: ${isInstalled ? 'כן' : 'לא'}`,
    `פרוטוקול: ${isolated(location.protocol)}`,
    `Notification API: ${isThere(hasNotices)}`,
    hasNotices && `הרשאה: ${Notification.permission}`,
    `Service Worker API: ${isThere('serviceWorker' in navigator)}`,
    `שירות ההתראות: ${notices.push || browserPush() ? 'נטען' : 'לא נטען (חסום?)'}`,
    `הפעלת שירות ההתראות: ${notices.push ? 'הצליח' : 'לא רץ'}`,
    notices.problem && `שגיאת שירות ההתראות: ${notices.problem}`,
    ...(await subscription()),
    ...(await workers()),
  ]
  await tell(['בדיקת מצב התראות', ...lines.filter(Boolean)].join('\n'))
}

/** Keeps a left-to-right address intact within Hebrew text. */
const isolated = (address: string): string => `\u2066${address}\u2069`

const isThere = (isIt: boolean): string => (isIt ? 'יש' : 'אין')

async function subscription(): Promise<string[]> {
  if (!notices.push) return []
  try {
    const id = notices.isOn ? await within(3, notices.push.subscriptionId()) : null
    return [`מנוי פעיל (optedIn): ${notices.isOn}`, `subscription id: ${id ? endOf(id) : 'אין'}`]
  } catch (error) {
    return [(error as Error).message]
  }
}

/** Shortens a browser's subscription: whoever reads all of it, as in a screenshot, could send to it. */
function endOf(id: string): string {
  if (!id.startsWith('{')) return id
  return `…${(JSON.parse(id) as { endpoint: string }).endpoint.slice(-12)}`
}

async function workers(): Promise<string[]> {
  if (!('serviceWorker' in navigator)) return []
  try {
    const all = await navigator.serviceWorker.getRegistrations()
    return [
      `Service Workers רשומים: ${all.length}`,
      ...all.map(({ scope, active }) => `- ${isolated(scope)} ← ${isolated(active?.scriptURL ?? '?')}`),
    ]
  } catch (error) {
    return [`שגיאת SW: ${(error as Error).message}`]
  }
}
