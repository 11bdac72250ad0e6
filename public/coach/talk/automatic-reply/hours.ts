/** The automatic replies that a coach has bought by the hour: the AI answers trainees in the coach's name. */
import type { Tables } from '../../../../backend/client/client.ts'
import { changed } from '../../../ui/draw.ts'

export const autopilot = {
  active: false,
  /** When the bought hours end. Switching the replies off doesn't stop the clock. */
  until: null as string | null,
}

export function updateAutopilot({
  autopilot_active,
  autopilot_until,
}: Pick<Tables['coaches']['row'], 'autopilot_active' | 'autopilot_until'>): void {
  Object.assign(autopilot, { active: autopilot_active === true, until: autopilot_until })
  changed()
}

/** Returns the hours left, rounded up. */
export const autopilotHoursLeft = (): number =>
  autopilot.until ? Math.max(0, Math.ceil((Date.parse(autopilot.until) - Date.now()) / 3_600_000)) : 0

export const autopilotIsLive = (): boolean => autopilot.active && autopilotHoursLeft() > 0

/** "לשעה אחת", "ל-3 שעות". */
export const forHours = (hours: number): string => (hours === 1 ? 'לשעה אחת' : `ל-${hours} שעות`)

export function hoursLeftText(): string {
  const hours = autopilotHoursLeft()
  return hours === 1 ? '1 שעה' : `${hours} שעות`
}
