/**
 * Records what coaches do with their trainees' data, for the platform's owner. It runs in the background: nothing waits
 * for it, and records that can't be sent are lost.
 */
import type { NewRow } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { panel } from '../../state.ts'

type Severity = 'info' | 'warn' | 'alert'

const BUFFER = 15
const QUIET = 5000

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
    timer = setTimeout(sendActivity, QUIET)
    if (buffer.length >= BUFFER) void sendActivity()
  }
}

export async function sendActivity(): Promise<void> {
  clearTimeout(timer)
  const rows = buffer.splice(0)
  if (rows.length) await sb.from('coach_activity').insert(rows)
}

/** Returns this browser's id, which is the same for everyone who signs in on it. */
function browserId(): string {
  const known = remembered('ca_sid')
  if (known) return known
  // `randomUUID` exists only on secure connections.
  const made = globalThis.crypto?.randomUUID?.() ?? `${Date.now()}${Math.random()}`
  remember('ca_sid', made)
  return remembered('ca_sid') ?? 'no-ls'
}

const WINDOW = 60_000
const MANY = 12
const REST = 120_000

let openings: number[] = []
let toldAt = -Infinity

/** Call when a card is opened. Opening cards faster than one can read them looks like copying, and alerts the owner. */
export function watchRapidAccess(now = Date.now()): void {
  openings = [...openings, now].filter((time) => now - time < WINDOW)
  if (openings.length <= MANY || now - toldAt < REST) return
  toldAt = now
  trackActivity('rapid_access', { count: openings.length, window_s: WINDOW / 1000 }, 'alert')
}
