/** The trainee's injuries. Trainees report them in their app, and coaches can add some. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { fold } from '../../../ui/fold.ts'
import { closeIcon } from '../../../ui/icons.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { changeTrainee } from '../../state.ts'

interface Injury {
  note: string
  by?: string
}

export const injuriesSection: Section<Card> = {
  id: 'injuries',
  view(card) {
    const injuries = injuriesOf(card.trainee.injuries)
    return fold({
      id: 'injuries',
      icon: '🩹',
      title: `פציעות ${injuries.length ? `(${injuries.length})` : '— אין'}`,
      summary: html`<span class="tone bad">${injuries.map(({ note }) => note).join(' · ')}</span>`,
      tools: card.isDeputy
        ? nothing
        : html`<button class="button small" @click=${press(() => addInjury(card))}>+ הוסף</button>`,
      body: () =>
        injuries.length
          ? html`<ul class="list">${injuries.map((injury) => row(card, injury))}</ul>`
          : html`<p class="quiet">לא נרשמו פציעות</p>`,
    })
  },
}

const row = (card: Card, injury: Injury): TemplateResult => html`
  <li class="row">
    <span class="grow">
      • <bdi>${injury.note}</bdi> <small class="quiet whole">(${injury.by === 'client' ? 'דיווח הלקוח' : 'מאמן'})</small>
    </span>
    ${
      card.isDeputy
        ? nothing
        : html`<button class="button bare icon" aria-label=${`הסר: ${injury.note}`} @click=${press(() => removeInjury(card, injury))}>${closeIcon}</button>`
    }
  </li>`

/** The trainee's app writes this list too, so it may hold anything. */
const injuriesOf = (stored: unknown): Injury[] =>
  Array.isArray(stored) ? stored.filter((injury) => typeof injury?.note === 'string') : []

/** Injuries that were typed but not stored, by the trainee's email. The dialog offers them again on the next try. */
const typedFor = new Map<string, string>()

async function addInjury(card: Card): Promise<void> {
  const { email } = card
  if (!requireChange(email)) return
  const question = 'תיאור הפציעה (למשל: כאב בכתף שמאל):'
  const note = (await askText(question, { yes: 'הוסף', value: typedFor.get(email) }))?.trim()
  typedFor.delete(email)
  if (!note) return
  const answer = await once(sb.rpc('add_injury', { p_client: email, p_note: note }))
  if (!showInjuries(card, answer, 'פציעה נוספה')) typedFor.set(email, note)
}

async function removeInjury(card: Card, injury: Injury): Promise<void> {
  if (!requireChange(card.email)) return
  showInjuries(card, await sb.rpc('remove_injury', { p_client: card.email, p_injury: injury }), 'הוסר')
}

/** Shows the stored list from the answer, which includes other people's changes. Returns false if nothing was stored. */
function showInjuries(card: Card, answer: Answer<unknown[]>, done: string): boolean {
  if (!accepted(answer)) return false
  changeTrainee(card.email, { injuries: answer.data[0] })
  toast(done)
  return true
}
