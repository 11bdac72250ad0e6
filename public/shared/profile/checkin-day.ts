/** The day of the trainee's weekly update. Saved with the choice, apart from the rest of the form. */
import type { TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { lastChoice, RESTS } from '../../rows/last-choice.ts'
import { weekdays } from '../../ui/dates.ts'
import { selectField } from '../../ui/field.ts'
import { toast } from '../../ui/toast.ts'

interface Page {
  /** To whom the trainee sends it, as in "עדכון קצר אליך". */
  to: string
  requireChange(email: string): boolean
  isStored(email: string, day: number | null): void
}

/** Said once by a page. */
export function checkinDayField({ to, requireChange, isStored }: Page) {
  const choice = lastChoice(async function setCheckinDay(email, day: number | null) {
    if (!requireChange(email)) return
    const change = sb.from('clients').update({ checkin_day: day }).eq('email', email)
    if (!succeeded(await change.returning('email'), 'אין הרשאה למתאמן הזה')) return
    isStored(email, day)
    toast(day === null ? 'התזכורת האוטומטית כובתה' : `✓ תזכורת כל יום ${weekdays[day]}`)
  }, RESTS)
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
