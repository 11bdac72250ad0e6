/** Freezes the trainee's subscription. The frozen days are added to its end. */
import { html } from 'lit-html'
import { addDays, currentDay, isFrozen } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { writeToTrainee } from '../../talk/chat/write.ts'
import { loadClients } from '../../trainees.ts'
import { frozenElsewhere } from '../profile/form.ts'
import { askDays, forDays } from './days.ts'
import { mayFreeze, storeFreeze } from './freeze.ts'

/** Starts open if the trainee is frozen, because a freeze is easily forgotten. */
export const freezeSection: Section<Card> = {
  id: 'freeze',
  view(card) {
    const { frozen_until } = card.trainee
    const frozen = isFrozen(frozen_until)
    return fold({
      id: 'freeze',
      icon: '❄️',
      title: frozen ? html`<b class="tone cold">המנוי מוקפא עד ${date(frozen_until!)}</b>` : 'הקפאת מנוי',
      summary: '',
      startsOpen: frozen,
      body: () =>
        frozen
          ? html`<button class="button" @click=${press(() => unfreezeClient(card))}>בטל הקפאה — הפשר עכשיו</button>`
          : html`<button class="button" @click=${press(() => freezeClient(card))}>❄️ הקפא לתקופה</button>`,
    })
  },
}

async function freezeClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  const days = await askDays()
  if (!days || !(await mayFreeze(card.email))) return
  const until = addDays(currentDay(), days)
  if (!(await setFreeze(card, until))) return
  await writeToTrainee(
    card.email,
    `❄️ המנוי שלך הוקפא ${forDays(days)} (עד ${date(until)}). תקופת הליווי הוארכה בהתאם — נתראה בחזרה! 💪`,
  )
  await loadClients()
  toast(`המנוי הוקפא ${forDays(days)} ❄️`)
}

/** The emails of trainees whose freeze the coach is ending, until it is known to have ended. */
const unfreezing = new Set<string>()

async function unfreezeClient(card: Card): Promise<void> {
  const { email } = card
  if (!requireChange(email)) return
  const before = await sb.from('clients').select('frozen_until').eq('email', email).maybeOne()
  if (!accepted(before)) return
  if (isFrozen(before.data?.frozen_until)) unfreezing.add(email)
  if (!(await setFreeze(card, null))) return
  // The trainee may have ended the freeze already. Then there is no news to send.
  if (!unfreezing.delete(email)) return loadClients()
  await writeToTrainee(email, '☀️ המנוי הופשר — חזרנו לפעילות מלאה! מוכנים להמשיך 💪')
  await loadClients()
  toast('המנוי הופשר ☀️')
}

/** Returns true if the change was stored. Otherwise the trainee must not be told about it. */
async function setFreeze(card: Card, until: string | null): Promise<boolean> {
  const answer = await storeFreeze(card.email, until)
  if (!accepted(answer)) return false
  frozenElsewhere(card, answer.data[0]!)
  return true
}
