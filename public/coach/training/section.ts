/** The trainee's training plan. */
import { html } from 'lit-html'
import type { Answer, Tables } from '../../../backend/client/client.ts'
import { openDays, readPlan } from '../../../domain/training/plan.ts'
import { sb } from '../../backend.ts'
import { draw, slot } from '../../ui/draw.ts'
import { loadFailed } from '../../ui/loading.ts'
import type { Section } from '../../ui/sections.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import type { Card } from '../card/card.ts'
import { loadCoachExNoteKeys } from '../exercises/notes.ts'
import { ensureLibs } from '../start/libraries.ts'
import { renderTrainingEditor } from './editor.ts'
import { drawPlan, hasUnsavedTraining, takePlan, training } from './plan.ts'

export const trainingSection: Section<Card> = {
  id: 'training',
  jump: 'אימון',
  view: () => html`
    <section id="training" class="training editor open" @change=${drawPlan}>
      ${slot('training-editor')}
      ${slot('training-save', true)}
    </section>`,
  async load(card) {
    takePlan(null)
    await Promise.all([readAgain(card), loadCoachExNoteKeys(card)])
  },
}
watchUnsaved({ isUnsaved: () => !!training.card?.isOpen() && hasUnsavedTraining() })

type StoredPlan = Pick<Tables['training_plans']['row'], 'plan'>

/** Takes over the trainee's plan as the card read it. After a failed read nothing may be saved. */
function openTraining(card: Card, { data, error }: Answer<StoredPlan | null>): void {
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
  const [answer] = await Promise.all([
    sb.from('training_plans').select('plan').eq('client_email', card.email).maybeOne(),
    ensureLibs(), // the editor looks up exercises in the library
  ])
  if (!card.isOpen()) return
  openTraining(card, answer)
  show(card)
}
