/** The field for the day of a trainee's weekly check-in. It is saved when a day is chosen, not with the form. */
import type { TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { lastChoice, SELECT_DELAY } from '../../rows/last-choice.ts'
import { weekdays } from '../../ui/dates.ts'
import { selectField } from '../../ui/field.ts'
import { toast } from '../../ui/toast.ts'

interface Page {
  /** Recipient of the check-in, as in "עדכון קצר אליך". */
  to: string
  /** Whether the user may change this trainee. Tells them if not. */
  requireChange(email: string): boolean
  /** Called after a day was stored, so that the page can update its own records. */
  isStored(email: string, day: number | null): void
}

/** Returns the function that renders the field. A page calls this once. */
export function checkinDayField({ to, requireChange, isStored }: Page) {
  const choice = lastChoice(async function setCheckinDay(email, day: number | null) {
    if (!requireChange(email)) return
    const change = sb.from('clients').update({ checkin_day: day }).eq('email', email)
    if (!succeeded(await change.returning('email'), 'אין הרשאה למתאמן הזה')) return
    isStored(email, day)
    toast(day === null ? 'התזכורת האוטומטית כובתה' : `✓ תזכורת כל יום ${weekdays[day]}`)
  }, SELECT_DELAY)
  return (email: string, stored: number | null): TemplateResult =>
    selectField({
      label: '⚖️ יום עדכון שבועי',
      name: 'e-checkin-day',
      value: choice.shown(email, stored),
      choices: [
        [null, 'בלי תזכורת אוטומטית'],
        ...weekdays.map((name, day) => [day, `כל יום ${name}`] as const),
      ],
      hint: `ביום שנבחר המתאמן מקבל התראה לשקילה, תמונות ועדכון קצר ${to}`,
      change: (day) => choice.choose(email, day),
    })
}
