/** Pausing the trainee's subscription: what he does not use now is added to its end. */
import { html } from 'lit-html'
import { addDays, isFrozen, todayStr } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireChange, succeeded } from '../../edit-rights.ts'
import { loadClients } from '../../list/trainees/trainees.ts'
import { writeToTrainee } from '../../talk/chat/write.ts'
import { frozenElsewhere } from '../profile/form.ts'
import { askDays } from './days.ts'
import { mayFreeze, storeFreeze } from './freeze.ts'

/** A paused trainee is easily forgotten: as long as he is frozen, the way back stands open. */
export const freezeSection: Section<Card> = {
  id: 'freeze',
  view(card) {
    const { frozen_until } = card.trainee
    const frozen = isFrozen(frozen_until)
    return fold({
      id: 'freeze',
      icon: '❄️',
      title: frozen ? html`<b class="tone cold">המנוי מוקפא עד ${date(frozen_until!)}</b>` : 'הקפאת מנוי',
      asks: frozen,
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
  const until = addDays(todayStr(), days)
  if (!(await setFreeze(card, until))) return
  await writeToTrainee(
    card.email,
    `❄️ המנוי שלך הוקפא ל-${days} ימים (עד ${date(until)}). תקופת הליווי הוארכה בהתאם — נתראה בחזרה! 💪`,
  )
  await loadClients()
  toast(`המנוי הוקפא ל-${days} ימים ❄️`)
}

async function unfreezeClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  const before = await sb.from('clients').select('frozen_until').eq('email', card.email).maybeOne()
  if (!succeeded(before) || !(await setFreeze(card, null))) return
  // The trainee may have ended it himself since the card was drawn: then there is nothing to tell him.
  if (!isFrozen(before.data?.frozen_until)) return loadClients()
  await writeToTrainee(card.email, '☀️ המנוי הופשר — חזרנו לפעילות מלאה! מוכנים להמשיך 💪')
  await loadClients()
  toast('המנוי הופשר ☀️')
}

/** True when it was stored: only then is there something to tell. */
async function setFreeze(card: Card, until: string | null): Promise<boolean> {
  const answer = await storeFreeze(card.email, until)
  if (!succeeded(answer)) return false
  frozenElsewhere(card, answer.data[0]!)
  return true
}
