/** A plan is saved when somebody says so: what is half done on the screen is not what the trainee should train by. */
import { changed } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import { keepNow } from './draft.ts'
import { changePlan, type EditedPlan, isUnsaved, keepDraft, takeStored } from './plan.ts'

/**
 * True when the plan was stored, or proposed. Null: another one was stored meanwhile, and was not replaced; there
 * is nothing more to say. `silent`: the caller says how it went.
 */
export async function saveTraining(plan: EditedPlan, silent = false): Promise<boolean | null> {
  const { page, now } = plan
  if (!plan.isRead || !page.requireEdit()) return false
  const answer = await page.save(now, silent)
  if (answer.how === 'theirs') openTheirs(plan, answer.stored.plan)
  if (answer.how === 'theirs' || answer.how === 'undecided') return null
  // What the page completed is for storage: on the screen the plan stays as it was written.
  if (answer.how === 'saved') {
    Object.assign(plan, { stored: now, draft: null })
    keepDraft(plan)
  }
  changed()
  return answer.how === 'saved'
}

/** What was written here is gone from the screen, not from the world. */
function openTheirs(plan: EditedPlan, stored: unknown): void {
  const mine = plan.now
  takeStored(plan, stored)
  keepDraft(plan)
  changed()
  const back = () => changePlan(plan, () => mine)
  toast('נפתחה התוכנית השמורה', 'info', {
    action: { label: 'החזר את הגרסה שלי', run: back, stands: plan.page.isOpen },
  })
}

/** Said once by a page: which plan is on its screen. Whoever leaves that screen then asks about it. */
export function watchPlan(shown: () => EditedPlan | null): void {
  watchUnsaved({
    isUnsaved() {
      const plan = shown()
      return !!plan && isUnsaved(plan)
    },
  })
  document.addEventListener('visibilitychange', () => document.hidden && keepNow())
}
