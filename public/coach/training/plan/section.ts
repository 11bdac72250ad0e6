/** The training plan on a trainee's card: a line that says how large the plan is, and opens as its editor. */
import { nothing } from 'lit-html'
import { renderArchiveList } from '../../../shared/training-editor/archive.ts'
import { planEditor, planHead } from '../../../shared/training-editor/editor.ts'
import { followStoredPlan, readTraining } from '../../../shared/training-editor/plan.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { loadNotedExercises } from '../exercises/notes.ts'
import { planBuilders } from './builder.ts'
import { mayTakeDays, planOf } from './plan.ts'

export const trainingSection: Section<Card> = {
  id: 'training',
  jump: 'אימון',
  view(card) {
    const plan = planOf(card)
    const { isRead, now, page } = plan
    return fold({
      ...planHead(plan),
      // Open if there is no plan yet, or a draft to continue with.
      startsOpen: isRead ? page.mayEdit() && (!!plan.draft || !now.active.length) : null,
      body: () =>
        planEditor(plan, () => [renderArchiveList(plan), mayTakeDays(card) ? planBuilders(card) : nothing]),
    })
  },
  load(card) {
    void loadNotedExercises(card)
    const plan = planOf(card)
    return plan.isRead ? followStoredPlan(plan) : readTraining(plan)
  },
  follows: true,
  waitsForData: true,
}
