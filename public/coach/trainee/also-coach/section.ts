/** A mark in the card's header: the trainee is a coach too, and hasn't opened the trainee app yet. */
import { html } from 'lit-html'
import type { Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'

export const alsoCoachSection: Section<Card> = {
  id: 'asked',
  view: ({ trainee }) =>
    trainee.is_asked
      ? html`<span class="chip warn">⏳ יש לו חשבון מאמן. התוכנית והיומנים שלו ייפתחו כאן אחרי שייכנס לאפליקציית המתאמנים</span>`
      : null,
}
