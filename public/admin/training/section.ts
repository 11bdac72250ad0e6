/** The training plan section of a trainee's card. */
import { planEditor, planHead } from '../../shared/training-editor/editor.ts'
import { readTraining } from '../../shared/training-editor/plan.ts'
import { fold } from '../../ui/fold.ts'
import { loadFailed, skeleton } from '../../ui/loading.ts'
import type { Section } from '../../ui/sections.ts'
import type { Card } from '../trainees/opening.ts'
import { builtPlans, planBuilders } from './builder.ts'
import { exerciseLibrary, libraryFailed, loadExerciseLibrary } from './library.ts'
import { planOf } from './plan.ts'

export const trainingSection: Section<Card> = {
  id: 'training',
  view(card) {
    const plan = planOf(card)
    return fold({
      ...planHead(plan),
      body: () => editor(card),
    })
  },
  async load(card) {
    await Promise.all([readTraining(planOf(card)), loadExerciseLibrary(card)])
    builtPlans.collect(card)
  },
}

/** Waits for the library: without it, a renamed exercise would keep the video and cues of its old name. */
function editor(card: Card): unknown {
  if (exerciseLibrary(card)) return planEditor(planOf(card), () => planBuilders(card))
  return libraryFailed(card)
    ? loadFailed(() => loadExerciseLibrary(card), 'מאגר התרגילים לא נטען')
    : skeleton(4)
}
