/** Records for the platform's owner what coaches do with trainees' data. Records that can't be sent are lost. */
import type { NewRow } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { remember, remembered } from '../device/memory.ts'
import { newRequestKey } from '../rows/once.ts'
import { panel } from './state.ts'

type Severity = 'info' | 'warn' | 'alert'

/** Records are sent together: once there are this many, or this many ms after the last one. */
const MOST_WAITING = 15
const DELAY = 5000

const buffer: NewRow<'coach_activity'>[] = []
let timer: ReturnType<typeof setTimeout> | undefined

/** Administrators aren't recorded. Recording starts when the panel knows who is signed in. */
export const isWatched = (): boolean => panel.coachEmail !== '' && panel.coachRole !== 'admin'

export function trackActivity(
  event: string,
  meta: Record<string, unknown> = {},
  severity: Severity = 'info',
): void {
  if (!isWatched()) return
  buffer.push({
    coach_email: panel.coachEmail,
    coach_role: panel.coachRole,
    event,
    severity,
    meta,
    session_id: browserId(),
    ua: navigator.userAgent.slice(0, 200),
  })
  if (severity === 'alert') {
    void sendActivity()
    void sb.call('coach-alert', { event, meta, coach_role: panel.coachRole, session_id: browserId() })
  } else {
    clearTimeout(timer)
    timer = setTimeout(sendActivity, DELAY)
    if (buffer.length >= MOST_WAITING) void sendActivity()
  }
}

export async function sendActivity(): Promise<void> {
  clearTimeout(timer)
  const rows = buffer.splice(0)
  if (rows.length) await sb.from('coach_activity').insert(rows)
}

/** Returns this browser's id, which is the same for everyone who signs in on it. */
function browserId(): string {
  if (!remembered('ca_sid')) remember('ca_sid', newRequestKey())
  return remembered('ca_sid') ?? 'no-ls'
}

/** More openings than this within the window raise an alert. Times are in ms. */
const MOST_OPENINGS = 12
const WINDOW = 60_000
const ALERT_PAUSE = 120_000

let openings: number[] = []
let toldAt = -Infinity

/** Call when a card is opened. Opening cards faster than one can read them looks like copying, and alerts the owner. */
export function watchRapidAccess(): void {
  const now = Date.now()
  openings = [...openings, now].filter((time) => now - time < WINDOW)
  if (openings.length <= MOST_OPENINGS || now - toldAt < ALERT_PAUSE) return
  toldAt = now
  trackActivity('rapid_access', { count: openings.length, window_s: WINDOW / 1000 }, 'alert')
}
