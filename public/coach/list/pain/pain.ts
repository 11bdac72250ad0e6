/** Lists trainees' recent notes about pain, from their exercise journals. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { shortDay } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import type { Section } from '../../../ui/sections.ts'
import { openCard } from '../../card.ts'
import { selectClient } from '../../select-client.ts'
import { panel, traineeOf } from '../../state.ts'
import './pain.css'

const DAYS = 21
const SHOWN_FIRST = 2

type Pain = Tables['exercise_notes']['row']

/** Belongs to the panel, not to one opening of the lobby, so the last known notes stay visible until they reload. */
const pains = reading((_panel: typeof panel) =>
  sb.rpc('recent_pains', { p_since: new Date(Date.now() - DAYS * 86_400_000).toISOString() }),
)

export const painSection: Section<object> = {
  id: 'pain',
  view() {
    if (pains.failure(panel))
      return html`<section id="pain">${pains.view(panel, 'התראות הכאב לא נטענו', view)}</section>`
    const notes = pains.of(panel)
    return notes?.length ? view(notes) : nothing
  },
  load: () => pains.load(panel),
  follows: true,
  waitsForData: true,
}

function view(notes: readonly Pain[]): TemplateResult {
  const { shown, more } = firstFew(pains, notes, SHOWN_FIRST)
  const look = shown.length > SHOWN_FIRST + 1 ? 'lines' : 'clip' // whole texts, once the coach wants to see more
  return html`
    <section id="pain">
      <h2>🩹 התראות כאב/פציעה מהיומן (${notes.length})</h2>
      <ul class="list">${shown.map((pain) => html`<li>${row(pain, look)}</li>`)}</ul>
      ${more}
    </section>`
}

function row(pain: Pain, look: string): TemplateResult {
  const { client_email, exercise_key, exercise_name, note, created_at } = pain
  const trainee = traineeOf(client_email)
  const words = html`
    <span class="text">
      <span class="clip"><b>${trainee?.name?.trim() || localPart(client_email)}</b> · ${exercise_name || exercise_key}</span>
      <small class=${look} dir="auto">${note}</small>
    </span>
    <small class="quiet">${shortDay(created_at)}</small>`
  // A studio member who isn't on the coach's list has no card here.
  return trainee
    ? html`<button class="item" @click=${() => openPain(client_email, exercise_key)}>${words}</button>`
    : html`<div class="item">${words}</div>`
}

/** Opens the trainee's card with their notes on this exercise, even if it is no longer in the plan. */
async function openPain(email: string, exercise: string): Promise<void> {
  await selectClient(email)
  if (panel.activeEmail !== email) return // the coach stayed with unsaved changes
  const { openExerciseNotes } = await import('../../training/exercises/notes.ts')
  openExerciseNotes(openCard(), exercise)
}
