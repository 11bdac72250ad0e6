/** The date in a window about money: today, until the coach chooses another day. */
import type { TemplateResult } from 'lit-html'
import { currentDay } from '../../../domain/calendar.ts'
import { update } from '../../ui/draw.ts'
import { dateField } from '../../ui/field.ts'

export interface Dated {
  /** Null until the coach chooses a day or saves. So a window that stays open overnight shows the new day. */
  day: string | null
}

export const dayField = (
  draft: Dated,
  type: (change: { day: string }) => void = (change) => update(draft, change),
  error?: string | null,
): TemplateResult =>
  dateField({
    label: 'תאריך',
    yearless: 'last',
    value: draft.day ?? currentDay(),
    error,
    change: (day) => type({ day }),
  })

/** Returns the day to save. Keeps it in the draft, so that a retry after midnight saves the same day. */
export function dayToSave(draft: Dated): string {
  draft.day ||= currentDay()
  return draft.day
}
