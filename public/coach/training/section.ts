/** The trainee's training plan. */
import { html } from 'lit-html'
import type { Answer, Tables } from '../../../backend/client/client.ts'
import { openDays, readPlan } from '../../../domain/training/plan.ts'
import { sb } from '../../backend.ts'
import { draw, slot } from '../../ui/draw.ts'
import { loadFailed } from '../../ui/loading.ts'
import type { Card } from '../card/card.ts'
import type { Section } from '../card/section.ts'
import { loadCoachExNoteKeys } from '../exercises/notes.ts'
import { renderTrainingEditor } from './editor.ts'
import { drawPlan, hasUnsavedTraining, takePlan, training } from './plan.ts'

export const trainingSection: Section = {
  id: 'training',
  jump: 'אימון',
  afterReading: true,
  view: () => html`
    <section id="training" class="training" @change=${drawPlan}>
      ${slot('training-editor')}
      ${slot('training-save', true)}
    </section>`,
  load(card) {
    show(card)
    void loadCoachExNoteKeys(card)
  },
  isUnsaved: () => hasUnsavedTraining(),
}

type StoredPlan = Pick<Tables['training_plans']['row'], 'plan'>

/** Takes over the trainee's plan as the card read it. After a failed read nothing may be saved. */
export function openTraining(card: Card, { data, error }: Answer<StoredPlan | null>): void {
  const { active, archive } = readPlan(data?.plan)
  if (error) takePlan(null)
  else takePlan(card, { active: openDays(active), archive })
}

function show(card: Card): void {
  if (training.card) renderTrainingEditor()
  else draw('training-editor', failed(card))
}

/** Not an empty editor: saving that would wipe the plan that could not be read. */
const failed = (card: Card) => html`
  <div class="card">
    <h2>תוכנית אימונים</h2>
    ${loadFailed(() => readAgain(card), 'התוכנית לא נטענה')}
  </div>`

async function readAgain(card: Card): Promise<void> {
  const answer = await sb.from('training_plans').select('plan').eq('client_email', card.email).maybeOne()
  if (!card.isOpen()) return
  openTraining(card, answer)
  show(card)
}
