/** Pain that trainees wrote about in their exercise journals, in the lobby's place `pain-alerts`. */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { dayMonth } from '../../ui/dates.ts'
import { draw } from '../../ui/draw.ts'
import { selectClient } from '../card/select-client.ts'
import { panel, traineeOf } from '../state.ts'

const DAYS = 21

type Pain = Pick<
  Tables['exercise_notes']['row'],
  'client_email' | 'exercise_key' | 'exercise_name' | 'note' | 'created_at'
>

/** What can't be read leaves the card as it is. */
export async function renderPainAlerts(): Promise<void> {
  const { data } = await sb
    .from('exercise_notes')
    .select('client_email,exercise_key,exercise_name,note,created_at')
    .eq('kind', 'pain')
    .gte('created_at', new Date(Date.now() - DAYS * 86_400_000).toISOString())
    .neq('client_email', panel.coachEmail) // a coach who trains keeps a journal of his own
    .order('created_at', 'desc')
    .limit(15)
  if (data) draw('pain-alerts', data.length ? view(data) : null)
}

const view = (notes: Pain[]): TemplateResult => html`
  <section class="card">
    <h2>🩹 התראות כאב/פציעה מהיומן (${notes.length})</h2>
    <ul class="list">${notes.map((pain) => html`<li>${row(pain)}</li>`)}</ul>
  </section>`

function row({ client_email, exercise_key, exercise_name, note, created_at }: Pain): TemplateResult {
  const trainee = traineeOf(client_email)
  const words = html`
    <span class="text">
      <span><b>${trainee?.name?.trim() || client_email.split('@')[0]}</b> · ${exercise_name || exercise_key}</span>
      <span class="quiet lines" dir="auto">${note}</span>
    </span>
    <small class="quiet">${dayMonth(created_at)}</small>`
  // A member of the studio who is not in the coach's list has no card here.
  return trainee
    ? html`<button class="item" @click=${() => selectClient(client_email)}>${words}</button>`
    : html`<div class="item">${words}</div>`
}
