/** The day of the trainee's weekly update. Saved with the choice, apart from the rest of the form. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { lastChoice } from '../../../session/last-choice.ts'
import { weekdays } from '../../../ui/dates.ts'
import { selectField } from '../../../ui/field.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { remindButton } from '../../daily/checkins/remind.ts'
import { mayChange, requireChange, succeeded } from '../../edit-rights.ts'
import { changeTrainee } from '../../state.ts'

/** A form that is locked takes no press: there the button stands below it. */
export const checkinDay = (card: Card): TemplateResult => html`
  <div class="checkin-day">${weekday(card)}${mayChange(card.email) ? remindButton(card) : nothing}</div>`

const weekday = (card: Card): TemplateResult =>
  selectField({
    label: '⚖️ יום עדכון שבועי',
    name: 'e-checkin-day',
    value: choice.shown(card.email, card.trainee.checkin_day),
    choices: [
      [null, 'בלי תזכורת אוטומטית'],
      ...weekdays.map((name, day) => [day, `כל יום ${name}`] as const),
    ],
    hint: 'ביום שנבחר המתאמן מקבל התראה לשקילה, תמונות ועדכון קצר אליך',
    change: (day) => choice.choose(card.email, day),
  })

const choice = lastChoice(async function setCheckinDay(email, day: number | null) {
  if (!requireChange(email)) return
  const change = sb.from('clients').update({ checkin_day: day }).eq('email', email)
  if (!succeeded(await change.returning('email'))) return
  changeTrainee(email, { checkin_day: day })
  toast(day === null ? 'התזכורת האוטומטית כובתה' : `✓ תזכורת כל יום ${weekdays[day]}`)
})
