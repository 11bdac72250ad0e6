/** Freezes the trainee's subscription. The frozen days are added to its end. */
import { html } from 'lit-html'
import { addDays, currentDay, isFrozen } from '../../../../domain/calendar.ts'
import { hasPeriod } from '../../../../domain/coaching-period.ts'
import { once } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { money } from '../../money.ts'
import { frozenElsewhere } from '../../profile-form.ts'
import { loadClients } from '../../trainees.ts'
import { noticeTo } from '../../write-to-trainee.ts'
import { askDays, forDays, mayFreeze, storeFreeze } from './freeze.ts'

/** Starts open if the trainee is frozen, because a freeze is easily forgotten. */
export const freezeSection: Section<Card> = {
  id: 'freeze',
  view(card) {
    const { frozen_until } = card.trainee
    const frozen = isFrozen(frozen_until)
    // A deputy gets no section while the trainee isn't frozen, and only a line of text while they
    // are, so neither button is drawn for a deputy.
    if (!frozen && card.isDeputy) return null
    return fold({
      id: 'freeze',
      icon: '❄️',
      title: frozen ? html`<b class="tone cold">המנוי מוקפא עד ${date(frozen_until!)}</b>` : 'הקפאת מנוי',
      summary: '',
      startsOpen: frozen,
      body: () =>
        card.isDeputy
          ? html`<p class="quiet">רק המאמן הבכיר יכול להפשיר את המנוי</p>`
          : frozen
            ? html`<button class="button" @click=${press(() => unfreezeClient(card))}>בטל הקפאה — הפשר עכשיו</button>`
            : html`<button class="button" @click=${press(() => freezeClient(card))}>❄️ הקפא לתקופה</button>`,
    })
  },
}

/**
 * Asks for the days first and checks the block afterwards, so a coach who cancels the first dialog
 * never sees the second one. Nothing is stored until both have passed.
 */
async function freezeClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  const movesEnd = hasPeriod(card.trainee)
  const days = await askDays(movesEnd)
  if (!days || !(await mayFreeze(card.email))) return
  // Counted from today: 7 days typed on 1 March give 8 March, the date that the trainee's message
  // names too.
  const until = addDays(currentDay(), days)
  const told = `❄️ המנוי שלך הוקפא ${forDays(days)} (עד ${date(until)}). ${movesEnd ? 'תקופת הליווי הוארכה בהתאם — ' : ''}נתראה בחזרה! 💪`
  await setFreeze(card, until, told, `המנוי הוקפא ${forDays(days)} ❄️`)
}

/**
 * Passes null as the day, which ends the freeze. mayFreeze isn't asked, because the block only
 * concerns new freezes.
 */
async function unfreezeClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  await setFreeze(card, null, '☀️ המנוי הופשר — חזרנו לפעילות מלאה! מוכנים להמשיך 💪', 'המנוי הופשר ☀️')
}

/** Freezes the trainee or ends the freeze, and tells them. `done`: what the coach reads then. */
async function setFreeze(card: Card, until: string | null, told: string, done: string): Promise<void> {
  const { email } = card
  // The freeze comes first in the list, so data[0] holds its rows and data[0][0] is the trainee's
  // row as stored.
  const answer = await once([storeFreeze(email, until), noticeTo(email, told)])
  if (accepted(answer)) {
    // Must run before loadClients: the shift of the end is measured between the card's old row and
    // this one, and a reloaded card could already hold the new end.
    frozenElsewhere(card, answer.data[0][0]!)
    void money.load(card) // the package ends later
    toast(done)
  }
  // Runs after a failure too, so that the list shows what is stored.
  await loadClients()
}
