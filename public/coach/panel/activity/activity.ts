/**
 * What a coach does with his trainees' data is recorded for the platform's owner. It runs beside the panel:
 * nothing waits for it, nothing is shown of it, and what can't be sent is lost.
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

/** The platform's administrators are not recorded, nor is anybody before the panel knows him. */
export const isWatched = (): boolean => panel.coachEmail !== '' && panel.coachRole !== 'admin'

export function caTrack(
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
    void caFlush()
    void sb.call('coach-alert', { event, meta, coach_role: panel.coachRole, session_id: browserId() })
  } else {
    clearTimeout(timer)
    timer = setTimeout(caFlush, QUIET)
    if (buffer.length >= BUFFER) void caFlush()
  }
}

export async function caFlush(): Promise<void> {
  clearTimeout(timer)
  const rows = buffer.splice(0)
  if (rows.length) await sb.from('coach_activity').insert(rows)
}

/** One for this browser, whoever signs in. */
function browserId(): string {
  const known = remembered('ca_sid')
  if (known) return known
  // Without a safe connection there is no randomUUID.
  const made = globalThis.crypto?.randomUUID?.() ?? `${Date.now()}${Math.random()}`
  remember('ca_sid', made)
  return remembered('ca_sid') ?? 'no-ls'
}

const WINDOW = 60_000
const MANY = 12
const REST = 120_000

let openings: number[] = []
let toldAt = -Infinity

/** Counts one opened card: card after card, faster than one can read them, looks like copying. */
export function caRapidCheck(now = Date.now()): void {
  openings = [...openings, now].filter((time) => now - time < WINDOW)
  if (openings.length <= MANY || now - toldAt < REST) return
  toldAt = now
  caTrack('rapid_access', { count: openings.length, window_s: WINDOW / 1000 }, 'alert')
}
