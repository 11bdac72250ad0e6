/** Saves a plan, only when the user asks for it: a trainee should never train by a half-finished plan. */
import { withDayNames } from '../../../domain/training/plan.ts'
import { changed } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import { waitForLibrary } from '../libraries/late.ts'
import { saveDraftNow } from './draft.ts'
import { changePlan, type EditedPlan, isUnsaved, keepDraft, showStoredPlan } from './plan.ts'

/**
 * Returns true if the plan was stored or proposed, and false if that failed. Returns null if somebody else has stored
 * another version, and the user was asked but didn't replace it: the caller then shows no message. `silent`: the caller
 * reports the result.
 */
export async function saveTraining(plan: EditedPlan, silent = false): Promise<boolean | null> {
  const { page } = plan
  if (!plan.isRead || !page.requireEdit()) return false
  // On an iPhone, a tap on the button doesn't leave the field, and a name is only finished then.
  const field = document.activeElement as HTMLElement | null
  if (field?.matches('.exercise input.name')) field.blur()
  // Pages store the plan with the exercises' videos and cues.
  if (!page.library.isWhole()) await waitForLibrary(page.library)
  const { now } = plan
  const answer = await page.save({ ...now, active: withDayNames(now.active) }, silent)
  plan.error = answer.how === 'failed' ? answer.error : undefined
  if (answer.how === 'theirs') openTheirs(plan, answer.stored.plan)
  if (answer.how === 'theirs' || answer.how === 'undecided') return null
  // The page may have stored the plan with videos and cues added. The editor keeps it as the user wrote it.
  if (answer.how === 'saved') {
    Object.assign(plan, { stored: now, draft: null })
    keepDraft(plan)
  }
  changed()
  return answer.how === 'saved'
}

/** Replaces the user's version with the stored one, and offers to undo that. */
function openTheirs(plan: EditedPlan, stored: unknown): void {
  const mine = plan.now
  showStoredPlan(plan, stored)
  keepDraft(plan)
  changed()
  const back = () => changePlan(plan, () => mine)
  toast('נפתחה התוכנית השמורה', 'info', {
    action: { label: 'החזר את הגרסה שלי', run: back, stillApplies: plan.page.isOpen },
  })
}

/** Asks about unsaved changes before the user leaves the plan that `shown` returns. A page calls this once. */
export function watchPlan(shown: () => EditedPlan | null): void {
  watchUnsaved({
    isUnsaved() {
      const plan = shown()
      return !!plan && isUnsaved(plan)
    },
  })
  document.addEventListener('visibilitychange', () => document.hidden && saveDraftNow())
}
