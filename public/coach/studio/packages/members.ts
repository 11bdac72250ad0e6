/**
 * The punch cards of all members. Those who train with another coach have no trainee card here, and once their class was
 * cancelled, no class shows them either.
 */
import { html, nothing } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { foldCard } from '../../../ui/fold.ts'
import { listRow } from '../../../ui/list-row.ts'
import { correctBalance } from '../balance.ts'
import { membersByName, personOf, studioPersonName } from '../people.ts'

export function membersView(): unknown {
  const members = membersByName()
  if (!members.length) return nothing
  return foldCard({
    id: 'studio-members',
    icon: '🎫',
    title: 'כרטיסיות החברים',
    summary: counted(members.length, 'חבר אחד', 'חברים'),
    body: () => html`<ul class="list">${members.map(row)}</ul>`,
  })
}

const row = (email: string) =>
  listRow({
    title: html`<bdi>${studioPersonName(email)}</bdi>`,
    note: counted(personOf(email).sessions_remaining ?? 0, 'נשאר אימון אחד', 'אימונים נשארו'),
    actions: html`<button class="button" aria-label=${`תיקון יתרה: ${studioPersonName(email)}`} @click=${press(() => correctBalance(email))}>תיקון יתרה</button>`,
  })
