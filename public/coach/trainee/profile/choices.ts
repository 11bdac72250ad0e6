/** The profile form's fields that save at once: the day of the weekly update, and the deputy for this trainee. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { checkinDayField } from '../../../shared/profile/checkin-day.ts'
import { remindButton } from '../../../shared/profile/remind.ts'
import { treatingDeputyField } from '../../../shared/profile/treating-deputy.ts'
import type { Card } from '../../card.ts'
import { changeDeputiesOf, deputiesOf } from '../../deputies.ts'
import { mayChange, requireChange } from '../../edit-rights.ts'
import { readSharesOf } from '../../money.ts'
import { changeTrainee, panel } from '../../state.ts'
import { offerToCancel } from '../../team/deputies/meetings.ts'

const weekday = checkinDayField({
  to: 'אליך',
  requireChange,
  isStored: (email, day) => changeTrainee(email, { checkin_day: day }),
})

/** In a locked form, the reminder button couldn't be pressed, so there it is below the form. */
export const checkinDay = (card: Card): TemplateResult => html`
  <div class="checkin-day">
    ${weekday(card.email, card.trainee.checkin_day)}${mayChange(card.email) ? remindButton(card) : nothing}
  </div>`

const deputy = treatingDeputyField({
  requireChange,
  isStored(email, deputy) {
    changeDeputiesOf(email, deputy ? [deputy] : [])
    void readSharesOf(email)
    void offerToCancel(email)
  },
})

const deputies = () => panel.myDeputies.filter(({ active }) => active)

export const hasDeputies = (card: Card): boolean => !card.isDeputy && deputies().length > 0

export const treatingDeputy = (card: Card): TemplateResult =>
  deputy(card.email, deputies(), deputiesOf(card.email)[0] ?? null)

export function deputyName(card: Card): string {
  const [email] = deputiesOf(card.email)
  return deputies().find(({ deputy_email }) => deputy_email === email)?.note || email || '— אין —'
}
