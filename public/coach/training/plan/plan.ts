/** The training plans on trainees' cards, one for each opening of a card. */
import { nameOf } from '../../../../domain/address.ts'
import { counted } from '../../../../domain/numbers.ts'
import type { OpenPlan } from '../../../../domain/training/archive.ts'
import { enrichPlanForSave, withOwnVideos } from '../../../../domain/training/exercise-media.ts'
import { type Day, openDays, readDays } from '../../../../domain/training/plan.ts'
import { exerciseSource, libraryForSave } from '../../../shared/libraries/exercises.ts'
import { type Saved, type StoredPlan, storedPlan, tellSaved } from '../../../shared/plans/stored.ts'
import { archiveTool } from '../../../shared/training-editor/archive.ts'
import { copyTool } from '../../../shared/training-editor/clipboards.ts'
import { withFittingWeights } from '../../../shared/training-editor/copied-weights.ts'
import { openDemoPicker } from '../../../shared/training-editor/demo.ts'
import {
  changePlan,
  type EditedPlan,
  newPlan,
  type PlanPage,
  readTraining,
} from '../../../shared/training-editor/plan.ts'
import { watchPlan } from '../../../shared/training-editor/saving.ts'
import { jumpTo } from '../../../ui/fold.ts'
import type { MenuItem } from '../../../ui/menu.ts'
import { recordOf } from '../../../ui/sections.ts'
import { type Card, cardIsOpen, openCard, openCardOf } from '../../card.ts'
import { mayEdit, requireEdit } from '../../edit-rights.ts'
import { me, panel } from '../../state.ts'
import { proposeChange } from '../../team/proposals/propose.ts'
import { openTemplates, saveAsTemplate, type TemplateEditor } from '../../templates.ts'
import { chargesOf, resultIsStored } from '../../unsaved-charges.ts'
import { noteTone, openExerciseNotes } from '../exercises/notes.ts'
import { pickExerciseVideo } from '../exercises/upload.ts'
import { workouts } from '../log/log.ts'

/**
 * Each card gets its own edited plan, made at the first request for it. Callers must go through
 * `planOf` to share its state.
 */
export const planOf = recordOf((card: Card): EditedPlan => newPlan(pageOf(card)))

function pageOf(card: Card): PlanPage {
  // Made once for the page and also handed to `save`, so what the document has seen and what is
  // saved through it belong together.
  const document = storedPlan('training_plans', { email: card.email, name: nameOf(card.trainee) })
  return {
    document,
    trainee: { email: card.email, workouts: () => workouts.answer(card) },
    isOpen: card.isOpen,
    mayEdit,
    requireEdit,
    library: exerciseSource(me),
    chooseVideo: openDemoPicker,
    addVideo: pickExerciseVideo,
    notes: {
      toneOf: (name) => noteTone(card, name),
      open: (name) => openExerciseNotes(card, name),
    },
    tools: planTools,
    // No draft name while charges for the plan are waiting to be stored. Otherwise the name holds
    // both the trainee and the coach, so two coaches in one browser don't get each other's drafts.
    draftName: () => (chargesOf(card, 'plan') ? null : `zv_plan_draft_${card.email}_${panel.coachEmail}`),
    save: (plan, silent) => save(card, plan, silent, document),
  }
}

/** Applying a template doesn't save the plan: the coach checks and saves it. */
function planTools(plan: EditedPlan): MenuItem[] {
  const editor: TemplateEditor = {
    kind: 'training',
    // Read when the template window asks for it, so a template is saved from the plan as it is at
    // that moment.
    current: () => plan.now.active,
    async replace(days) {
      // Fitting the weights may take a while, so the result is prepared first and the card checked
      // afterwards. If it was closed meanwhile, the days are dropped. Only the active days are
      // replaced; the archive stays.
      const active = [...(await withFittingWeights(plan, openDays(readDays(days))))]
      if (!plan.page.isOpen()) return
      changePlan(plan, (now) => ({ ...now, active }))
      jumpTo('training')
    },
  }
  const templates = { icon: '📚', label: 'תבניות', run: () => openTemplates(editor) }
  // An empty plan has nothing to copy, archive or save as a template, so only applying a template
  // is offered.
  if (!plan.now.active.length) return [templates]
  const save = { icon: '💾', label: 'שמור כתבנית', run: () => saveAsTemplate(editor) }
  return [copyTool(plan), archiveTool(plan), save, templates]
}

/** Saves the plan. A deputy's plan is sent to the trainee's coach as a proposal. */
async function save(
  card: Card,
  { active, archive }: OpenPlan,
  silent: boolean,
  document: StoredPlan<'training_plans'>,
): Promise<Saved<'training_plans'>> {
  // One library for both steps, so they can't disagree about an exercise. The own videos are
  // filled in first, and the enriching then works on days that already have them.
  const library = libraryForSave(me)
  const days = enrichPlanForSave(withOwnVideos(active, library), library)
  const plan = { active: days, archive }
  // The proposal carries the same enriched plan as a direct save, together with what the deputy
  // had seen of the stored one. This path returns early, so nothing is written to the document
  // itself.
  if (card.isDeputy) {
    const proposal = {
      kind: 'training_plan',
      payload: plan,
      plan_seen: document.seen(),
      summary: counted(days.length, 'יום אימון אחד', 'ימי אימון'),
    } as const
    const isSent = await proposeChange(card, { ...proposal, charges: chargesOf(card, 'plan'), silent })
    // The charges are settled only once the proposal has been sent. After a failure they stay with
    // the card and go along with the next attempt.
    if (isSent) resultIsStored(card, 'plan')
    return { how: isSent ? 'saved' : 'failed' }
  }
  // Plan and charges go in one call. As with a proposal, the charges are settled only if the
  // answer is 'saved'; any other outcome leaves them waiting. `silent` suppresses the message, but
  // the caller still gets the outcome.
  const saved = await document.save({ plan, charges: chargesOf(card, 'plan') })
  if (saved.how === 'saved') resultIsStored(card, 'plan')
  if (!silent) tellSaved(saved, 'תוכנית נשמרה ✓')
  return saved
}

// Asked anew each time, so it follows the coach from card to card. Null means there is no card
// open and no plan to watch.
watchPlan(() => (cardIsOpen() ? planOf(openCard()) : null))

/** Whether a new plan may replace the current one, which must have loaded. */
export const mayTakeDays = (card: Card): boolean => mayEdit() && planOf(card).isRead

/** Puts the days into the editor, and returns the card. Null if it is closed or the plan hasn't loaded. */
export async function handOverDays(card: Card, days: Day[]): Promise<Card | null> {
  // Finds the trainee's card as it is open now, which may be a later opening than the one the
  // build started from. The rest of the function must use `open`, or the days would go into a
  // record that is no longer shown.
  const open = openCardOf(card)
  if (!open) return null
  await readTraining(planOf(open)) // the card may have just been reopened
  // The card can be closed while its plan is being read, and reading can fail, so both are checked
  // after the wait. Without a loaded plan, the days would replace something the coach has never
  // seen.
  if (!open.isOpen() || !mayTakeDays(open)) return null
  // The archive is kept, and nothing is saved here: the new days wait in the editor as a change.
  changePlan(planOf(open), (now) => ({ ...now, active: days }))
  return open
}
