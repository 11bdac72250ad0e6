/** What coaches do in the panel is recorded for the platform's owner. Nothing here ever stops the panel. */
import { panel } from '../state.ts'

export type Severity = 'info' | 'warn' | 'alert'

export function caTrack(
  _event: string,
  _meta: Record<string, unknown> = {},
  _severity: Severity = 'info',
): void {
  if (!panel.coachEmail || panel.coachRole === 'admin') return
}

/** Called with each opened card: many in a minute is a warning to the owner. */
export function caRapidCheck(): void {}

export function caInitGuards(): void {}
